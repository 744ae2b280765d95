import { decodeText } from '../../shared/text_decoding';
import { parseForm } from '../wire/read_form';

const TOKENS = /"(?:[^"\\]+|\\.)*"|-?\d[\w.+-]*/g;

/** Whole numbers with more digits than a computer holds are texts: an order is found by all of them. */
function parseExactly(json: string): unknown {
  // The pattern finds its way only through valid JSON.
  JSON.parse(json);
  const isRounded = (token: string) => /^-?\d{16,}$/.test(token) && String(Number(token)) !== token;
  return JSON.parse(json.replace(TOKENS, (token) => (isRounded(token) ? `"${token}"` : token)));
}

/** What comes more than once, as boxes of a form that are ticked, is a list. */
function listRepeated(fields: Iterable<readonly [string, unknown]>): object {
  const values = new Map<string, unknown[]>();
  for (const [name, value] of fields) {
    const known = values.get(name);
    if (known) known.push(value);
    else values.set(name, [value]);
  }
  return Object.fromEntries([...values].map(([name, all]) => [name, all.length > 1 ? all : all[0]]));
}

async function readMultipart(body: Buffer, contentType: string): Promise<object> {
  const fields = [...(await parseForm(body, contentType))].map(async ([name, value]) => {
    if (typeof value === 'string') return [name, value] as const;
    const text = decodeText(new Uint8Array(await value.arrayBuffer()))?.text;
    return [name, { file: value.name, text }] as const;
  });
  return listRepeated(await Promise.all(fields));
}

/** Whatever comes: JSON, the fields of a form or of the address, or a text, which some programs call a form as well. */
export async function readPayload(body: Buffer, contentType = '', query = ''): Promise<unknown> {
  const text = body.toString('utf8');
  if (text === '') return listRepeated(new URLSearchParams(query));
  try {
    return parseExactly(text);
  } catch {
    if (/^multipart\/form-data/i.test(contentType)) return readMultipart(body, contentType).catch(() => text);
    const isForm = contentType.startsWith('application/x-www-form-urlencoded') && /^[^\s=]+=\S*$/.test(text);
    return isForm ? listRepeated(new URLSearchParams(text)) : text;
  }
}
