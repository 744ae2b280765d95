/** How systems of a region write texts that aren't in Unicode, by the beginnings of their language tags. */
const REGIONS: readonly (readonly [encoding: string, tags: RegExp])[] = [
  ['big5', /^zh-(hant|tw|hk|mo)/i],
  ['gb18030', /^zh/i],
  ['shift_jis', /^ja/i],
  ['euc-kr', /^ko/i],
  ['windows-1251', /^(ru|uk|be|bg|mk|sr(?!-latn)|kk|ky|mn|tg)\b/i],
  ['windows-1250', /^(pl|cs|sk|hu|sl|hr|bs|ro|sq|sr)\b/i],
  ['windows-1253', /^el\b/i],
  ['windows-1254', /^(tr|az)\b/i],
  ['windows-1255', /^(he|iw)\b/i],
  ['windows-1256', /^(ar|fa|ur)\b/i],
  ['windows-1257', /^(et|lv|lt)\b/i],
  ['windows-1258', /^vi\b/i],
  ['windows-874', /^th\b/i],
];
const WESTERN = 'windows-1252';
/** Single signs among the letters of plain English; so many together are another region's words. */
const LATIN = /^windows-125[02478]$/;
const OTHER_WORDS = /(?!(.)\1{3})[^\0-\x7f]{4}/;
/** Control characters, which no text has in any encoding. */
const CONTROLS = /(?!\s)\p{Cc}/u;

/** Whether most of its special signs are Unicode: a text that was cut off, or has a damage, would be spoiled as another one. */
function isDamagedUnicode(bytes: Uint8Array): boolean {
  const text = new TextDecoder().decode(bytes);
  let [special, damaged] = [0, 0];
  // A list of the signs of a large file would take the daemon more than a second.
  for (let index = 0; index < text.length; index += 1) {
    const code = text.charCodeAt(index);
    if (code > 0x7f) special += 1;
    if (code === 0xfffd) damaged += 1;
  }
  return damaged * 4 < special;
}

export interface DecodedText {
  /** With a byte order mark where the file has one. */
  text: string;
  encoding: string;
}

export function decodeAs(encoding: string, bytes: Uint8Array): DecodedText | null {
  try {
    const decoder = new TextDecoder(encoding, { fatal: true, ignoreBOM: true });
    // Node takes windows-1252 for Latin-1 when it is given all at once.
    return { text: decoder.decode(bytes, { stream: true }) + decoder.decode(), encoding };
  } catch {
    return null;
  }
}

const systemTag = (): string => new Intl.PluralRules().resolvedOptions().locale;

/** The text of a file, in Unicode or as the system's region writes it; null when it holds something else. */
export function decodeText(bytes: Uint8Array, languageTag = systemTag()): DecodedText | null {
  const [first, second] = bytes;
  if (first === 0xff && second === 0xfe) return decodeAs('utf-16le', bytes);
  if (first === 0xfe && second === 0xff) return decodeAs('utf-16be', bytes);
  if (bytes.includes(0)) return null;
  const [encoding] = REGIONS.find(([, tags]) => tags.test(languageTag)) ?? [WESTERN];
  const unicode = decodeAs('utf-8', bytes);
  const decoded = unicode ?? decodeAs(encoding, bytes);
  if (unicode || !decoded || isDamagedUnicode(bytes)) return unicode;
  const isForeign = LATIN.test(encoding) && OTHER_WORDS.test(decoded.text);
  return isForeign || CONTROLS.test(decoded.text) ? null : decoded;
}
