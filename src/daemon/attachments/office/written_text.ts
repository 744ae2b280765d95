import { TEXT_ATTACHMENT_MAX_BYTES } from '../../../shared/api/attachment_budget';
import { isOn, readXml, valueIn, type XmlReader } from './read_xml';

type Attributes = Parameters<NonNullable<XmlReader['open']>>[1];

/** What was deleted or moved away, isn't text, or is there a second time for older programs. */
const LEFT_OUT = new Set(['del', 'moveFrom', 'instrText', 'tabs', 'tabLst', 'Fallback']);
const NOTES = new Set(['footnote', 'endnote', 'comment']);
const SIGNS = new Map([
  ['tab', '\t'],
  ['br', '\n'],
  ['cr', '\n'],
  ['noBreakHyphen', '-'],
  ['blip', '[Picture]'],
  ['imagedata', '[Picture]'],
  ['chart', '[Chart]'],
]);

const inOneLine = (text = ''): string => text.replace(/\s+/g, ' ').trim();

/** The paragraphs and tables of a Word or PowerPoint file, whose parts are read one after the other. */
export class WrittenText {
  /** The parts that hold the words of diagrams, by their relations. */
  readonly diagrams: string[] = [];
  /** The last one is that of the innermost cell or note. */
  private readonly texts = [''];
  private readonly rows: string[][] = [];
  /** They stand in parts of their own, which come first. */
  private readonly notes = new Map<string, string>();
  private note = '';
  private leftOut = 0;
  private isText = false;
  private isHidden = false;

  get text(): string {
    return this.texts.join('');
  }

  hasEnough(): boolean {
    return this.text.length > TEXT_ATTACHMENT_MAX_BYTES;
  }

  read(part: Uint8Array | undefined): void {
    readXml(part, {
      open: (name, attributes) => this.open(name, attributes),
      text: (text) => {
        if (this.isText && !this.isHidden && this.leftOut === 0) this.add(text);
      },
      close: (name) => this.close(name),
      hasEnough: () => this.hasEnough(),
    });
  }

  add(text: string): void {
    this.texts.push((this.texts.pop() ?? '') + text);
  }

  private open(name: string, attributes: Attributes): void {
    const isNumber = name === 'fld' && attributes.type === 'slidenum';
    if (this.leftOut > 0 || isNumber || LEFT_OUT.has(name)) this.leftOut += 1;
    else if (name === 't') this.isText = true;
    else if (name === 'r') this.isHidden = false;
    else if (name === 'vanish') this.isHidden = isOn(valueIn(attributes, 'val') ?? 'on');
    else if (name === 'tr') this.rows.push([]);
    else if (name === 'comment') this.texts.push(`${valueIn(attributes, 'author')}: `);
    else if (name === 'tc' || NOTES.has(name)) this.texts.push('');
    else if (name === 'relIds') this.diagrams.push(valueIn(attributes, 'dm') ?? '');
    else if (name.endsWith('Reference'))
      this.add(this.notes.get(name.replace('Reference', '') + valueIn(attributes, 'id')) ?? '');
    else this.add(SIGNS.get(name) ?? '');
    if (NOTES.has(name)) this.note = name + valueIn(attributes, 'id');
  }

  private close(name: string): void {
    if (this.leftOut > 0) this.leftOut -= 1;
    else if (name === 't') this.isText = false;
    else if (name === 'p') this.add('\n');
    else if (name === 'tc') this.rows.at(-1)?.push(inOneLine(this.texts.pop()));
    else if (name === 'tr') this.add(`${this.rows.pop()?.join(' | ')}\n`);
    else if (NOTES.has(name)) this.notes.set(this.note, `[Note: ${inOneLine(this.texts.pop())}]`);
  }
}
