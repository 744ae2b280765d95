import { TEXT_ATTACHMENT_MAX_BYTES } from '../../../shared/api/attachment_budget';
import type { DocumentText } from '../attachment_store';
import { OfficePackage, type Relation, TooLarge } from './office_package';
import { ParagraphNumbers } from './paragraph_numbers';
import { RaisedRuns } from './raised_runs';
import { readXml, valueIn } from './read_xml';
import { readSheets } from './sheet_text';
import { WrittenText } from './written_text';

type Relations = ReadonlyMap<string, Relation>;

const pathsOf = (relations: Relations, ...kinds: string[]): string[] =>
  [...relations.values()].flatMap(({ kind, path }) => (kinds.includes(kind) ? path : []));

/** Reads parts, and after them the words of the diagrams in them. */
function readParts(
  office: OfficePackage,
  written: WrittenText,
  relations: Relations,
  paths: readonly string[],
): void {
  for (const path of paths) written.read(office.find(path));
  for (const id of written.diagrams.splice(0)) written.read(office.find(relations.get(id)?.path));
}

/** What stands above or below each page, once. */
function readMargins(office: OfficePackage, paths: readonly string[]): string {
  const texts = paths.map((path) => {
    const written = new WrittenText();
    written.read(office.find(path));
    return `${written.text.trim()}\n`;
  });
  return [...new Set(texts)].join('');
}

function readLetter(office: OfficePackage, path: string): string {
  const relations = office.relationsOf(path);
  const written = new WrittenText();
  // They come first, as they stand where the text names them.
  const notes = pathsOf(relations, 'footnotes', 'endnotes', 'comments');
  written.add(readMargins(office, pathsOf(relations, 'header')));
  const [numbering, styles] = ['numbering', 'styles'].map((kind) => office.find(pathsOf(relations, kind)[0]));
  written.runs = new RaisedRuns(styles);
  for (const note of notes) written.read(office.find(note));
  written.numbers = new ParagraphNumbers(numbering, styles);
  readParts(office, written, relations, [path]);
  return written.text + readMargins(office, pathsOf(relations, 'footer'));
}

function readSlides(office: OfficePackage, path: string): string {
  const relations = office.relationsOf(path);
  const written = new WrittenText();
  const slides: string[] = [];
  readXml(office.find(path), {
    open(name, attributes) {
      if (name === 'sldId') slides.push(relations.get(valueIn(attributes, 'id') ?? '')?.path ?? '');
    },
  });
  for (const [index, slide] of slides.entries()) {
    if (written.hasEnough()) break;
    const beside = office.relationsOf(slide);
    written.add(`\nSlide ${index + 1}:\n`);
    readParts(office, written, beside, [slide]);
    const [notes] = pathsOf(beside, 'notesSlide');
    if (!notes) continue;
    written.add('Notes:\n');
    written.read(office.find(notes));
  }
  return written.text;
}

/** By the first element of a file's main part. */
const readers = new Map([
  ['document', readLetter],
  ['presentation', readSlides],
  ['workbook', readSheets],
]);

/** Nothing where there are only pictures. */
function readText(bytes: Uint8Array): string {
  const office = new OfficePackage(bytes);
  const [path = ''] = pathsOf(office.relationsOf(''), 'officeDocument');
  let root = '';
  readXml(office.find(path), {
    open(name) {
      root ||= name;
    },
    hasEnough: () => root !== '',
  });
  const read = readers.get(root);
  if (!read) throw new Error(`${root} is no document.`);
  const text = read(office, path)
    .replace(/\n{3,}/g, '\n\n')
    .trim();
  const words = text.replaceAll('[Picture]', '').replace(/^(Slide \d+|Notes):$|\s/gm, '');
  const isPicture = text !== '' && words === '';
  return isPicture ? '' : text || '[Nothing]';
}

/** The text of a Word, Excel or PowerPoint file, and no more of it than a text file may have. */
export function readOffice(file: Uint8Array): DocumentText {
  try {
    const text = readText(file);
    const bytes = Buffer.from(text);
    if (bytes.length <= TEXT_ATTACHMENT_MAX_BYTES) return { text, pages: 1 };
    // A letter that is cut in two is left out.
    const start = new TextDecoder().decode(bytes.subarray(0, TEXT_ATTACHMENT_MAX_BYTES), { stream: true });
    // So is a number, which would pass for another one.
    return { text: start.replace(/[\d.,]{1,30}$/, ''), pages: 1, isCut: true };
  } catch (error) {
    return { text: '', pages: 0, ...(error instanceof TooLarge && { isTooLarge: true }) };
  }
}
