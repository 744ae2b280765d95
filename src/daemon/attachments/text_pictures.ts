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
const LONGEST_ADDRESS = 8000;
const PICTURE_ADDRESS = /data:image\/[\w.+-]+(?:;[\w.=+-]+)*,[\w+/=%.~-]+/g;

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

function readNotebook(text: string): string {
  const notebook = parseRecord(text);
  if (!notebook) return text;
  for (const cell of recordsOf(notebook.cells)) {
    for (const output of recordsOf(cell.outputs))
      if (isRecord(output.data)) output.data = readForms(output.data);
    const pasted = recordOf(cell.attachments);
    for (const [name, forms] of Object.entries(pasted)) pasted[name] = readForms(recordOf(forms));
  }
  return JSON.stringify(notebook, null, text.includes('\n') ? 1 : 0);
}

/** The text of a file for a model that only reads it. */
export const withoutPictures = (name: string, text: string): string =>
  (/\.ipynb$/i.test(name) ? readNotebook(text) : text).replace(PICTURE_ADDRESS, (address) =>
    address.length > LONGEST_ADDRESS ? PICTURE : address,
  );
