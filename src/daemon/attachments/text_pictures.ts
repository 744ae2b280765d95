import {
  isRecord,
  type JsonRecord,
  listOf,
  parseRecord,
  recordOf,
  recordsOf,
} from '../../shared/api/json_record';

/** Stands for a picture whose letters would take a model's room from all that comes behind it. */
const PICTURE = '[Picture]';
/** Shorter ones are the logo of a signature and the like, and people ask about the mail around them. */
const LONG_PICTURE = /data:image\/[\w.+;=-]+,[\w+/=%.~-]{8000,}/g;

/** A picture, or what a program draws it from. */
const PLOT_TYPE = /^image\/|^application\/vnd\.(?:plotly|vega|\w+_exec)/;

/** A page without the programs in it; of one that shows nothing else, only that there is a picture. */
function readPage(html: string): string {
  // Some tables have their rows in a script.
  if (!/<script\b| srcdoc=/i.test(html) || /<table\b/i.test(html)) return html;
  const page = html
    .replace(/<script\b[\s\S]*?(?:<\/script>|$)/gi, '')
    .replace(/( srcdoc=)(?:"[^"]*"|'[^']*')/gi, `$1"${PICTURE}"`);
  const hasWords = page.replace(/<[^>]*(?:>|$)/g, '').trim() !== '';
  return hasWords || page.trim() === '' ? page : PICTURE;
}

/** One output of a cell, which holds the same in several forms. */
function readForms(forms: JsonRecord): JsonRecord {
  const read: JsonRecord = {};
  for (const [type, value] of Object.entries(forms)) {
    if (type === 'application/javascript') continue;
    const html = type === 'text/html' ? listOf(value).join('') || String(value) : '';
    const page = PLOT_TYPE.test(type) ? PICTURE : readPage(html);
    if (page !== PICTURE || !Object.values(read).includes(PICTURE)) read[type] = page === html ? value : page;
  }
  return read;
}

/** Whether parts stand within each other as in no real notebook: indented, such a one would be a thousand times as long. */
const isDeep = (value: unknown, levels = 100): boolean =>
  typeof value === 'object' &&
  value !== null &&
  (levels === 0 || Object.values(value).some((part) => isDeep(part, levels - 1)));

function readNotebook(text: string): string {
  // Some begin with a byte order mark.
  const notebook = parseRecord(text.trim());
  if (!notebook || isDeep(notebook)) return text;
  // What buttons and bars are drawn from may stand before all cells.
  delete recordOf(notebook.metadata).widgets;
  // Old notebooks have their cells in sheets, and pictures right in the outputs.
  for (const cell of [notebook, ...recordsOf(notebook.worksheets)].flatMap(({ cells }) => recordsOf(cells))) {
    for (const output of recordsOf(cell.outputs)) {
      if (isRecord(output.data)) output.data = readForms(output.data);
      for (const type of ['png', 'jpeg', 'svg']) if (type in output) output[type] = PICTURE;
    }
    const pasted = recordOf(cell.attachments);
    for (const [name, forms] of Object.entries(pasted)) pasted[name] = readForms(recordOf(forms));
  }
  return JSON.stringify(notebook, null, text.includes('\n') ? 1 : 0);
}

/** The text of a file for a model that only reads it. */
export function withoutPictures(name: string, text: string): string {
  try {
    return (/\.ipynb$/i.test(name) ? readNotebook(text) : text).replace(LONG_PICTURE, PICTURE);
  } catch {
    // Nothing that a file holds may fail the question about it.
    return text;
  }
}
