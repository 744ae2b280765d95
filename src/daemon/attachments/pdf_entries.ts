import type { getResolvedPDFJS } from 'unpdf';
import { type JsonRecord, listOf, recordOf, recordsOf, textOf } from '../../shared/api/json_record';

export type PdfLibrary = Awaited<ReturnType<typeof getResolvedPDFJS>>;
type PdfDocument = Awaited<ReturnType<PdfLibrary['getDocument']>['promise']>;
export type PdfPage = Awaited<ReturnType<PdfDocument['getPage']>>;
type Viewport = ReturnType<PdfPage['getViewport']>;
type TextItem = Awaited<ReturnType<PdfPage['getTextContent']>>['items'][number];

/** The flags of what a reader isn't shown. */
const HIDDEN = 2 | 32;
/** To look for the nearest words of more would keep everybody waiting. */
const MOST_COMPARED = 20_000_000;

/** What people have entered, ticked and noted in a document, by the index of the page. */
export async function findAnnotations(
  document: PdfDocument,
  { AnnotationType }: PdfLibrary,
): Promise<Map<number, JsonRecord[]>> {
  const { LINK, POPUP, ...kinds } = AnnotationType;
  const found = await document.getAnnotationsByType(new Set(Object.values(kinds)), new Set()).catch(() => []);
  const pages = new Map<number, JsonRecord[]>();
  for (const annotation of recordsOf(found)) {
    const index = Number(annotation.pageIndex);
    if (Number(annotation.annotationFlags) & HIDDEN) continue;
    const page = pages.get(index) ?? [];
    page.push(annotation);
    pages.set(index, page);
  }
  return pages;
}

const contentsOf = (annotation: JsonRecord): string => textOf(recordOf(annotation.contentsObj), 'str').trim();

/** What stands in a field; nothing for those of other kinds. */
function entryOf(field: JsonRecord): string {
  const { fieldType, fieldValue, password, pushButton, checkBox, exportValue, buttonValue } = field;
  if (field.subtype === 'FreeText') return contentsOf(field);
  if (password || pushButton) return '';
  const isTicked = fieldValue === (checkBox ? exportValue : buttonValue) && typeof fieldValue === 'string';
  if (fieldType === 'Btn') return isTicked ? '[x]' : '[ ]';
  const values = Array.isArray(fieldValue) ? fieldValue : [fieldValue];
  const shown = values.map((value) => {
    const option = recordsOf(field.options).find((each) => each.exportValue === value);
    return option ? textOf(option, 'displayValue') : typeof value === 'string' ? value : '';
  });
  return shown.join(', ').replace(/\r\n?/g, '\n').trim();
}

function noteOf(annotation: JsonRecord): string {
  if (annotation.subtype === 'Widget' || annotation.subtype === 'FreeText') return '';
  const [text, author] = [contentsOf(annotation), textOf(recordOf(annotation.titleObj), 'str')];
  return text && `[Note${author && ` by ${author}`}: ${text}]`;
}

/** In points from the upper left corner of the page, as it is shown. */
interface Box {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

interface Entry extends Box {
  text: string;
}

interface Word extends Entry {
  before: string;
  after: string;
  end: string;
  /** What was entered below its line, where nothing else stands. */
  below: Entry[];
}

function boxOf(viewport: Viewport, rect: unknown): Box {
  const [x1 = 0, y1 = 0, x2 = 0, y2 = 0] = listOf(rect).map(Number);
  const corners = [viewport.convertToViewportPoint(x1, y1), viewport.convertToViewportPoint(x2, y2)];
  const [across, down] = [corners.map(([x]) => x), corners.map(([, y]) => y)];
  return {
    left: Math.min(...across),
    top: Math.min(...down),
    right: Math.max(...across),
    bottom: Math.max(...down),
  };
}

function wordOf(viewport: Viewport, item: TextItem): Word {
  const [text, end] = 'str' in item ? [item.str, item.hasEOL ? '\n' : ''] : ['', ''];
  const { transform = [], width = 0, height = 0 } = 'str' in item ? item : {};
  const { left, bottom } = boxOf(viewport, [transform[4], transform[5], transform[4], transform[5]]);
  const box = { left, bottom, right: left + width, top: bottom - height };
  return { ...box, text, end, before: '', after: '', below: [] };
}

const middleOf = ({ top, bottom }: Box): number => (top + bottom) / 2;

/**
 * Puts an entry behind the words to its left, else before those to its right, else below the line above it. A tick belongs to
 * the nearest words.
 */
function putIn(words: readonly Word[], entry: Entry): boolean {
  const center = (entry.left + entry.right) / 2;
  let left: Word | undefined;
  let right: Word | undefined;
  let above: Word | undefined;
  for (const word of words) {
    const middle = middleOf(word);
    if (word.text.trim() === '' || middle > entry.bottom) continue;
    if (middle < entry.top) {
      if (!above || middle >= middleOf(above)) above = word;
    } else if (word.left <= center) {
      if (!left || word.left >= left.left) left = word;
    } else if (!right || word.left < right.left) right = word;
  }
  const isTick = /^\[.\]$/.test(entry.text);
  const isOfRight = isTick && left && right && right.left - entry.right < entry.left - left.right;
  if (left && !isOfRight) left.after += ` ${entry.text}`;
  else if (right) right.before += `${entry.text} `;
  else above?.below.push(entry);
  return Boolean(left || right || above);
}

/** Entries as they stand on the page: those beside each other in one line. */
const inLines = (entries: readonly Entry[]): string =>
  entries
    .map(({ text, top }, index) => {
      const last = entries[index - 1];
      return (last ? (top < middleOf(last) ? '\t' : '\n') : '') + text;
    })
    .join('');

/** The text of a page, with what was entered there in its lines and the notes at its end. */
export function joinText(
  page: PdfPage,
  items: readonly TextItem[],
  annotations: readonly JsonRecord[],
): string {
  if (annotations.length === 0)
    return items
      .map((item) => ('str' in item ? item.str + (item.hasEOL ? '\n' : '') : ''))
      .join('')
      .trim();
  const viewport = page.getViewport({ scale: 1 });
  const words = items.map((item) => wordOf(viewport, item));
  const entries = annotations
    .map((annotation) => ({ text: entryOf(annotation), ...boxOf(viewport, annotation.rect) }))
    .filter(({ text }) => text !== '')
    .sort((one, other) => one.top - other.top || one.left - other.left);
  const rest = entries.filter((entry, index) => index * words.length > MOST_COMPARED || !putIn(words, entry));
  let text = '';
  let below: Entry[] = [];
  for (const word of words) {
    text += word.before + word.text + word.after + word.end;
    below.push(...word.below);
    if (word.end === '' || below.length === 0) continue;
    text += `${inLines(below)}\n`;
    below = [];
  }
  return [text.trim(), inLines([...below, ...rest]), ...annotations.map(noteOf)].filter(Boolean).join('\n');
}
