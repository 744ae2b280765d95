import { TEXT_ATTACHMENT_MAX_BYTES } from '../../../shared/api/attachment_budget';
import { sum } from '../../../shared/sum';
import { FormField } from './form_field';
import { Numbered, type ParagraphNumbers } from './paragraph_numbers';
import { RaisedRuns } from './raised_runs';
import { markRaised, showRaised } from './raised_signs';
import { isOn, readXml, valueIn, type XmlReader } from './read_xml';
import { readSign } from './symbol_signs';
import { WrittenFormula } from './written_formula';
import { WrittenTable } from './written_table';

type Attributes = Parameters<NonNullable<XmlReader['open']>>[1];

/** What was deleted or moved away, isn't text, or is there a second time for older programs. */
const LEFT_OUT = new Set(['del', 'moveFrom', 'instrText', 'tabs', 'tabLst', 'Fallback']);
const NOTES = new Set(['footnote', 'endnote', 'comment']);
const SIGNS = new Map([
  ['tab', '\t'],
  ['br', '\n'],
  ['cr', '\n'],
  ['blip', '[Picture]'],
  ['imagedata', '[Picture]'],
  ['chart', '[Chart]'],
]);

const inOneLine = (text: string): string => text.replace(/\s+/g, ' ').trim();

/** The paragraphs and tables of a Word or PowerPoint file, whose parts are read one after the other. */
export class WrittenText {
  /** The parts that hold the words of diagrams, by their relations. */
  readonly diagrams: string[] = [];
  /** Counts the paragraphs of the parts that are read from now on. */
  numbers: ParagraphNumbers | null = null;
  runs = new RaisedRuns();
  /** The last one is that of the innermost paragraph, cell or note. */
  private readonly texts = [''];
  private readonly tables: WrittenTable[] = [];
  /** What the open paragraphs say of their numbers. */
  private readonly paragraphs: Numbered[] = [];
  private hasProperties = false;
  private field: FormField | null = null;
  /** The text of a paragraph that runs on into the next one. */
  private beginning = '';
  /** They stand in parts of their own, which come first. */
  private readonly notes = new Map<string, string>();
  private note = '';
  private leftOut = 0;
  private isText = false;
  private isHidden = false;
  private formula: WrittenFormula | null = null;

  get text(): string {
    return this.texts.join('');
  }

  hasEnough(): boolean {
    const open = sum(this.tables.map(({ length }) => length));
    return this.text.length + open + (this.formula?.length ?? 0) > TEXT_ATTACHMENT_MAX_BYTES;
  }

  read(part: Uint8Array | undefined): void {
    readXml(part, {
      open: (name, attributes) => this.open(name, attributes),
      text: (text) => {
        if (this.isText && this.leftOut === 0) this.addShown(text);
      },
      close: (name) => this.close(name),
      hasEnough: () => this.hasEnough(),
    });
    this.endBeginning();
  }

  add(text: string): void {
    if (this.formula) this.formula.add(text);
    else this.texts.push((this.texts.pop() ?? '') + text);
  }

  private addShown(text: string): void {
    if (!this.isHidden) this.add(!this.formula && this.runs.isRaised(text) ? markRaised(text) : text);
  }

  private open(name: string, attributes: Attributes): void {
    const value = valueIn(attributes, 'val');
    if (this.leftOut === 0) {
      if (this.hasProperties) this.paragraphs.at(-1)?.note(name, value);
      this.field?.note(name, value);
    }
    const isNumber = name === 'fld' && attributes.type === 'slidenum';
    // With a change of properties stands what they were before.
    const isLeftOut = isNumber || LEFT_OUT.has(name) || name.endsWith('PrChange');
    if (this.leftOut === 0 && !isLeftOut) {
      this.formula?.begin(name, value);
      this.runs.note(name, value);
    }
    if (this.leftOut > 0 || isLeftOut) this.leftOut += 1;
    else if (name === 't') this.isText = true;
    else if (name === 'r') this.isHidden = false;
    else if (name === 'vanish') this.isHidden = isOn(value ?? 'on');
    else if (name === 'noBreakHyphen') this.addShown('-');
    else if (name === 'oMath') this.formula = new WrittenFormula();
    else if (name === 'sym')
      this.addShown(readSign(valueIn(attributes, 'font'), valueIn(attributes, 'char')));
    else if (name === 'ffData') this.field = new FormField();
    else if (name === 'pPr') this.hasProperties = true;
    else if (name === 'p') this.beginParagraph();
    else if (name === 'tbl') this.beginTable();
    else if (name === 'gridSpan') this.tables.at(-1)?.joinColumns(Number(value));
    else if (name === 'comment') this.texts.push(`${valueIn(attributes, 'author')}: `);
    else if (name === 'tc' || NOTES.has(name)) this.texts.push('');
    else if (name === 'relIds') this.diagrams.push(valueIn(attributes, 'dm') ?? '');
    else if (name.endsWith('Reference'))
      this.add(this.notes.get(name.replace('Reference', '') + valueIn(attributes, 'id')) ?? '');
    else this.add(SIGNS.get(name) ?? '');
    if (NOTES.has(name)) this.note = name + valueIn(attributes, 'id');
  }

  private close(name: string): void {
    if (this.leftOut > 0) {
      this.leftOut -= 1;
      return;
    }
    if (name !== 'oMath') this.formula?.end();
    if (name === 't') this.isText = false;
    else if (name === 'oMath') this.endFormula();
    else if (name === 'ffData') this.endField();
    else if (name === 'pPr') this.hasProperties = false;
    else if (name === 'p') this.endParagraph();
    else if (name === 'tc') this.tables.at(-1)?.addCell(this.endText());
    else if (name === 'tr') this.tables.at(-1)?.endRow();
    else if (name === 'tbl') this.add(this.tables.pop()?.end() ?? '');
    else if (NOTES.has(name)) this.notes.set(this.note, `[Note: ${this.endText()}]`);
  }

  private endFormula(): void {
    const text = inOneLine(this.formula?.text ?? '');
    this.formula = null;
    // Two dollar signs side by side would mean something else.
    const isBehindOther = this.texts.at(-1)?.endsWith('$');
    if (text !== '') this.add(`${isBehindOther ? ' ' : ''}$${text}$`);
  }

  private endField(): void {
    this.addShown(this.field?.show() ?? '');
    this.field = null;
  }

  private beginParagraph(): void {
    this.paragraphs.push(new Numbered());
    this.texts.push(this.beginning);
    this.beginning = '';
  }

  private endParagraph(): void {
    const text = showRaised(this.texts.pop() ?? '');
    const paragraph = this.paragraphs.pop();
    if (!paragraph || paragraph.runsOn) {
      this.beginning = text;
      return;
    }
    const isCounted = text !== '' || !paragraph.isHidden;
    const number = isCounted ? this.numbers?.next(paragraph) : '';
    this.add(`${number ?? ''}${text}\n`);
  }

  /** Where no paragraph follows that would go on with it. */
  private endBeginning(): void {
    if (this.beginning !== '') this.add(`${this.beginning}\n`);
    this.beginning = '';
  }

  private beginTable(): void {
    this.endBeginning();
    this.tables.push(new WrittenTable());
  }

  /** The text of a cell or note. */
  private endText(): string {
    this.endBeginning();
    return inOneLine(this.texts.pop() ?? '');
  }
}
