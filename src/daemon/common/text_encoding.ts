import { type DecodedText, decodeAs } from '../../shared/text_decoding';

const MARK = '\ufeff';

const tables = new Map<string, ReadonlyMap<string, readonly number[]>>();

/** The bytes of each sign that takes one or two of them. */
function tableOf(encoding: string): ReadonlyMap<string, readonly number[]> {
  const known = tables.get(encoding);
  if (known) return known;
  const table = new Map<string, readonly number[]>();
  const add = (...bytes: number[]) => {
    const sign = decodeAs(encoding, Uint8Array.from(bytes))?.text;
    if (sign && !table.has(sign)) table.set(sign, bytes);
    return sign !== undefined;
  };
  for (let lead = 0; lead < 256; lead += 1) {
    if (add(lead)) continue;
    for (let trail = 0x40; trail < 256; trail += 1) add(lead, trail);
  }
  tables.set(encoding, table);
  return table;
}

/** A text with the byte order mark that the one before had. */
export const keepMark = (text: string, before: DecodedText): string =>
  before.text.startsWith(MARK) && !text.startsWith(MARK) ? MARK + text : text;

/** A text with the line ends of Windows, where all of the one before has them; but whoever changes nothing else means to. */
export function keepLineEnds(text: string, { text: before }: DecodedText): string {
  const [plain, plainBefore] = [text, before].map((each) => each.replaceAll('\r\n', '\n'));
  const isOfWindows = before.includes('\n') && !/(?<!\r)\n/.test(before);
  return isOfWindows && plain !== plainBefore ? text.replace(/\r?\n/g, '\r\n') : text;
}

/** Null when the encoding lacks some sign of the text. */
export function encodeText(text: string, encoding: string): Uint8Array | null {
  if (encoding === 'utf-8') return Buffer.from(text);
  if (encoding === 'utf-16le') return Buffer.from(text, 'utf16le');
  if (encoding === 'utf-16be') return Buffer.from(text, 'utf16le').swap16();
  const table = tableOf(encoding);
  const signs = Array.from(text, (sign) => table.get(sign));
  return signs.every((sign) => sign !== undefined) ? Uint8Array.from(signs.flat()) : null;
}
