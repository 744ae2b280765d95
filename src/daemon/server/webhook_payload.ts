import { isUtf8 } from 'node:buffer';
import { randomUUID } from 'node:crypto';
import { type FormData, Response } from 'undici';
import { decodeText } from '../../shared/text_decoding';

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

/** Takes what programs send that Node's own reader refuses: names without quotes, or a text before the form. */
function parseForm(body: Buffer, contentType: string): Promise<FormData> {
  const [, boundary = ''] = /boundary="?([^";]*[^";\s])/i.exec(contentType) ?? [];
  // A photo has the letters of a short boundary by chance, which the reader would take for its end.
  const ownBoundary = randomUUID();
  const form = `\r\n${body.toString('latin1')}`.replaceAll(`\r\n--${boundary}`, `\r\n--${ownBoundary}`);
  const headers = { 'content-type': `multipart/form-data; boundary=${ownBoundary}` };
  return new Response(Buffer.from(form, 'latin1'), { headers }).formData();
}

async function readMultipart(body: Buffer, contentType: string): Promise<object> {
  const fields = [...(await parseForm(body, contentType))].map(async ([name, value]) => {
    if (typeof value === 'string') return [name, value] as const;
    const text = decodeText(new Uint8Array(await value.arrayBuffer()))?.text;
    return [name, { file: value.name, text }] as const;
  });
  return listRepeated(await Promise.all(fields));
}

/** Null for a photo or an archive, which would fill a conversation with rubbish. */
const readText = (body: Buffer): string | null =>
  isUtf8(body) || !body.includes(0) ? body.toString('utf8') : (decodeText(body)?.text ?? null);

/** Whatever comes: JSON, the fields of a form or of the address, or a text, which some programs call a form as well. */
export async function readPayload(body: Buffer, contentType = '', query = ''): Promise<unknown> {
  const text = readText(body);
  if (text === '') return listRepeated(new URLSearchParams(query));
  const whole = text ?? { file: contentType, size: body.length };
  try {
    return parseExactly(text ?? '');
  } catch {
    if (/^multipart\/form-data/i.test(contentType))
      return readMultipart(body, contentType).catch(() => whole);
    const isForm =
      contentType.startsWith('application/x-www-form-urlencoded') && /^[^\s=]+=\S*$/.test(text ?? '');
    return isForm ? listRepeated(new URLSearchParams(text ?? '')) : whole;
  }
}
