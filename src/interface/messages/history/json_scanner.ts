/** A text found in a JSON text, and the place behind its closing quote. */
interface ScannedText {
  value: string;
  end: number;
}

const BOOLEAN_REACH = 24;

/** The first boolean of that name in a JSON text, found without parsing it. */
export function scanJsonBooleanField(json: string, key: string): boolean | null {
  const start = json.indexOf(`"${key}"`);
  if (start < 0) return null;
  const valueStart = start + key.length + 2;
  const [, value] = /^\s*:\s*(true|false)/.exec(json.slice(valueStart, valueStart + BOOLEAN_REACH)) ?? [];
  return value === undefined ? null : value === 'true';
}

/** The first field of that name at or after a position, when its value is a text; found without parsing. */
export function scanJsonStringField(json: string, key: string, from = 0): ScannedText | undefined {
  const start = json.indexOf(`"${key}"`, from);
  if (start < 0) return undefined;
  const opening = /\s*:\s*"/y;
  opening.lastIndex = start + key.length + 2;
  if (!opening.test(json)) return undefined;
  const valueStart = opening.lastIndex;
  const closing = findClosingQuote(json, valueStart);
  return closing < 0 ? undefined : { value: unescapeJson(json.slice(valueStart, closing)), end: closing + 1 };
}

function findClosingQuote(json: string, from: number): number {
  let quote = json.indexOf('"', from);
  while (quote >= 0 && isEscaped(json, quote, from)) quote = json.indexOf('"', quote + 1);
  return quote;
}

function isEscaped(json: string, position: number, from: number): boolean {
  let backslashes = 0;
  while (position - backslashes > from && json[position - backslashes - 1] === '\\') backslashes += 1;
  return backslashes % 2 === 1;
}

const escapes: Readonly<Partial<Record<string, string>>> = { n: '\n', t: '\t', r: '\r', b: '\b', f: '\f' };

function unescapeJson(text: string): string {
  if (!text.includes('\\')) return text;
  return text.replace(/\\(?:u([0-9a-fA-F]{4})|(.))/gs, (_, code?: string, letter = '') =>
    code ? String.fromCharCode(Number.parseInt(code, 16)) : (escapes[letter] ?? letter),
  );
}
