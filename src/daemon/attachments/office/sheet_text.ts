import { format, getFormatDateInfo, getFormatFromId } from 'numfmt';
import { TEXT_ATTACHMENT_MAX_BYTES } from '../../../shared/api/attachment_budget';
import type { OfficePackage } from './office_package';
import { isOn, readXml, valueIn, type XmlReader } from './read_xml';

/** Where more cells are empty, the next one is named instead. */
const MOST_EMPTY = 30;
/** Days between the two beginnings of time that tables know. */
const DAYS_TO_1904 = 1462;

interface Workbook {
  texts: readonly string[];
  /** How numbers are shown, by the styles of cells. */
  formats: readonly string[];
  beginsIn1904: boolean;
  /** Excel has yet to calculate it: until then all results are left out, or 0. */
  isUncalculated: boolean;
}

/** A line break and the like may stand in a text as its number. */
const readEscapes = (text: string): string =>
  text.replace(/_x([\da-f]{4})_/gi, (_, code) => String.fromCharCode(Number.parseInt(code, 16)));

/** The texts that cells name by their numbers, without what says how they are pronounced. */
function readTexts(part: Uint8Array | undefined): string[] {
  const texts: string[] = [];
  let text = '';
  let isText = false;
  let isSound = false;
  readXml(part, {
    open(name) {
      if (name === 'si') text = '';
      if (name === 'rPh') isSound = true;
      isText = name === 't' && !isSound;
    },
    text(piece) {
      if (isText) text += piece;
    },
    close(name) {
      isText = false;
      if (name === 'rPh') isSound = false;
      if (name === 'si') texts.push(readEscapes(text));
    },
  });
  return texts;
}

/** Excel knows no longer ones, and to read such takes ever more time. */
const LONGEST_FORMAT = 255;

/** Without the languages that some name, mostly beside a currency: all numbers of a file are shown in one. */
const readFormat = (code: string): string =>
  code.length > LONGEST_FORMAT
    ? 'General'
    : code.replace(/\[\$([^\]-]*)-[^\]]*\]/g, (_, currency) => currency && `[$${currency}]`);

function readFormats(part: Uint8Array | undefined): string[] {
  const own = new Map<string, string>();
  const formats: string[] = [];
  let isOfCells = false;
  readXml(part, {
    open(name, attributes) {
      const id = attributes.numFmtId ?? '0';
      if (name === 'numFmt') own.set(id, readFormat(attributes.formatCode ?? ''));
      if (name === 'cellXfs') isOfCells = true;
      if (name === 'xf' && isOfCells) formats.push(own.get(id) ?? getFormatFromId(Number(id)));
    },
    close(name) {
      if (name === 'cellXfs') isOfCells = false;
    },
  });
  return formats;
}

/** A number as it is shown, but dates in the form that is the same everywhere. */
function showNumber(value: string, code: string, { beginsIn1904 }: Workbook): string {
  const number = Number(value);
  // Beyond that stands what is left over from calculating.
  if (code === 'General') return String(Number(number.toPrecision(15)));
  const { type, year, day, seconds } = getFormatDateInfo(code);
  // Of “mm:ss” it says that there is a month.
  if (type !== 'date' && !(type === 'datetime' && (year || day)))
    return format(code, number, { locale: 'en', throws: false, invalid: value });
  const time = type === 'date' ? '' : seconds ? ' hh:mm:ss' : ' hh:mm';
  return format(`yyyy-mm-dd${time}`, number + (beginsIn1904 ? DAYS_TO_1904 : 0));
}

/** The number of a column by its letters. */
function columnOf(place: string): number {
  let column = 0;
  for (const letter of /^[A-Z]{1,3}/i.exec(place)?.[0].toUpperCase() ?? '')
    column = column * 26 + letter.charCodeAt(0) - 64;
  return column;
}

interface Place {
  column: number;
  row: number;
}

/** Reads the cells of one sheet: a line for each row, which begins with its number. Hidden ones are left out. */
class Sheet implements XmlReader {
  lines = '';
  hasHidden = false;
  private readonly hiddenColumns: [first: number, last: number][] = [];
  private row = 0;
  private column = 0;
  private place = '';
  /** The last column in the line. */
  private written = 0;
  private line = '';
  private isHiddenRow = false;
  private type = '';
  private style = 0;
  private value = '';
  private formula = '';
  /** Whether the cell's formula stands in another one. */
  private isFilled = false;
  /** The last cells of formulas that fill several, by the columns of their first ones. */
  private readonly fills = new Map<number, Place>();
  private fill: Place | undefined;
  private within = '';
  private isSound = false;

  constructor(private readonly workbook: Workbook) {}

  open(name: string, attributes: Readonly<Record<string, string>>): void {
    this.within = name;
    if (name === 'rPh') this.isSound = true;
    if (name === 'col' && isOn(attributes.hidden))
      this.hiddenColumns.push([Number(attributes.min), Number(attributes.max)]);
    if (name === 'row') {
      this.row = Number(attributes.r ?? this.row + 1);
      this.isHiddenRow = isOn(attributes.hidden);
      [this.column, this.written, this.line] = [0, 0, ''];
      this.fill = undefined;
    }
    if (name === 'c') {
      this.place = attributes.r ?? '';
      this.column = columnOf(this.place) || this.column + 1;
      [this.type, this.style] = [attributes.t ?? 'n', Number(attributes.s ?? 0)];
      [this.value, this.formula] = ['', ''];
      this.fill = [this.fills.get(this.column), this.fill].find(
        (end) => end && this.column <= end.column && this.row <= end.row,
      );
      this.isFilled = this.fill !== undefined;
    }
    if (name === 'f') {
      this.isFilled = attributes.t === 'shared';
      const end = attributes.t === 'array' && /:([A-Z]+)(\d+)$/i.exec(attributes.ref ?? '');
      if (end) {
        this.fill = { column: columnOf(end[1] ?? ''), row: Number(end[2]) };
        this.fills.set(this.column, this.fill);
      }
    }
  }

  text(text: string): void {
    if (this.within === 'v' || (this.within === 't' && !this.isSound)) this.value += text;
    if (this.within === 'f') this.formula += text;
  }

  close(name: string): void {
    this.within = '';
    if (name === 'rPh') this.isSound = false;
    if (name === 'c' && !this.hasEnough()) this.addCell(this.show().replace(/\s+/g, ' ').trim());
    if (name === 'row' && this.line !== '') this.lines += `${this.row}${this.line}\n`;
  }

  hasEnough(): boolean {
    return this.lines.length + this.line.length > TEXT_ATTACHMENT_MAX_BYTES;
  }

  private show(): string {
    const { type, value, formula, workbook } = this;
    // Some programs leave it to the next one to calculate. Others have found an empty text.
    const isMissing = value === '' && (type !== 'str' || workbook.isUncalculated);
    const isStandIn = Number(value) === 0 && type === 'n' && workbook.isUncalculated;
    if (isMissing || isStandIn) {
      if (formula !== '') return `=${formula}`;
      if (this.isFilled && workbook.isUncalculated) return '[Formula]';
    }
    if (value === '') return '';
    if (type === 's') return workbook.texts[Number(value)] ?? '';
    if (type === 'b') return isOn(value) ? 'TRUE' : 'FALSE';
    if (type !== 'n') return readEscapes(value);
    return showNumber(value, workbook.formats[this.style] ?? 'General', workbook);
  }

  private addCell(text: string): void {
    if (text === '') return;
    const isHidden = this.hiddenColumns.some(([first, last]) => first <= this.column && this.column <= last);
    if (isHidden || this.isHiddenRow) {
      this.hasHidden = true;
      return;
    }
    const distance = this.column - this.written;
    this.line +=
      distance > MOST_EMPTY ? `\t[${this.place}] ${text}` : '\t'.repeat(Math.max(1, distance)) + text;
    this.written = this.column;
  }
}

/** The sheets of an Excel file, as they are shown. */
export function readSheets(office: OfficePackage, path: string): string {
  const relations = office.relationsOf(path);
  const findPart = (wanted: string) =>
    office.find([...relations.values()].find(({ kind }) => kind === wanted)?.path);
  const sheets: { name: string; part: Uint8Array | undefined; isHidden: boolean }[] = [];
  let [beginsIn1904, isUncalculated] = [false, false];
  readXml(office.find(path), {
    open(name, attributes) {
      if (name === 'workbookPr') beginsIn1904 = isOn(attributes.date1904);
      if (name === 'calcPr') isUncalculated = isOn(attributes.fullCalcOnLoad);
      if (name !== 'sheet') return;
      const part = office.find(relations.get(valueIn(attributes, 'id') ?? '')?.path);
      const isHidden = (attributes.state ?? 'visible') !== 'visible';
      sheets.push({ name: attributes.name ?? '', part, isHidden });
    },
  });
  const [texts, formats] = [readTexts(findPart('sharedStrings')), readFormats(findPart('styles'))];
  const names = sheets.map(({ name, isHidden }) => name + (isHidden ? ' (hidden, left out)' : ''));
  let text = `Sheets: ${names.join(', ')}\n`;
  for (const { name, part, isHidden } of sheets) {
    if (isHidden || text.length > TEXT_ATTACHMENT_MAX_BYTES) continue;
    const sheet = new Sheet({ texts, formats, beginsIn1904, isUncalculated });
    readXml(part, sheet);
    const end = sheet.hasHidden ? '[Hidden rows and columns are left out.]\n' : '';
    text += `\n${name}, with the numbers of the rows:\n${sheet.lines}${end}`;
  }
  return text;
}
