import { isRecord, type JsonRecord, recordOf } from '../../shared/api/json_record';

const HIDDEN = '[REDACTED]';

// Pieces of the patterns below. Texts are prose, logs, code and JSON, also JSON inside the strings of other JSON,
// where a quote has backslashes before it.
const names =
  '(?:(?:api|access|private|secret)[_-]?key|(?:access|refresh)[_-]?token|secret|password|passwd|credential)';
const headers = '(?:authorization|x-api-key|x-goog-api-key)';
const quote = String.raw`\\*["']`;
const separator = String.raw`\s*[:=]\s*`;
const tokenCharacter = '[a-z0-9._~+/=-]';
/** Up to the quote that closes it: one with as many backslashes as the first. A text cut short has none. */
const quotedText = String.raw`(?<escape>\\*)(?<quote>["'])(?:[^\\"']|(?:\\\k<escape>){2}|\\\k<escape>\k<escape>\k<quote>|(?!\k<escape>\k<quote>)[\\"'])*(?:\k<escape>\k<quote>|$)`;
const bareText = String.raw`(?:(?!${quote})[^\s,;)])+`;

const rule = (kept: string, hidden: string, flags = 'gi') => new RegExp(`(?<kept>${kept})${hidden}`, flags);

/** Each rule keeps its first part and hides the second, in the text that the rules before it have left. */
const rules: readonly RegExp[] = [
  // A scheme such as "Bearer" goes with its credential.
  rule(
    `${headers}(?:${quote})?${separator}(?:${quote})?`,
    String.raw`(?:[a-z-]+[ \t]+)?${tokenCharacter}{6,}`,
  ),
  rule(`token(?:${quote})?${separator}(?:${quote})?`, `${tokenCharacter}{8,}`),

  rule(`${names}(?:${quote})?${separator}`, quotedText),
  // After a quoted name stands JSON: objects, lists and booleans describe a parameter and hold no secret.
  rule(`${names}${quote}${separator}`, String.raw`-?\d[\d.e+-]*`),
  rule(String.raw`^[ \t]*(?:export[ \t]+)?\w*${names}=`, String.raw`\S+`, 'gim'),
  rule(String.raw`${names}\s*(?:=\s*|:\s*(?![{[]))`, bareText),
  // Options of a command, in one line or as a list of arguments.
  rule(
    String.raw`(?<![\w-])--?[\w-]*(?:${names}|token)(?:[ \t]+|${quote}\s*,\s*)`,
    `(?:${quotedText}|(?!-)${bareText})`,
  ),

  rule(`cookie${quote}${separator}`, String.raw`(?:${quotedText}|\[[^\]]*\]?)`),
  // What is longer than any sentence is hidden as well: a line may be full of cookies, and each would read all of it.
  rule(`cookie${separator}`, String.raw`(?=.{0,999}[=\d]|.{1000}).+`),
  rule('[?&](?:key|api[_-]key|access[_-]token|token|secret|password)=', String.raw`(?:(?!${quote})[^&\s])+`),
];

const secretName = new RegExp(`(?:${names}s?|${headers}|auth|token|cookies?)$`, 'i');

const SCHEME = new RegExp(
  String.raw`\b(?<scheme>bearer|basic)(?<blank>\s)\s*(?<credential>${tokenCharacter}{8,})`,
  'gi',
);

/** Basic training and bearer bonds are no credentials: those are a name and a password, encoded, or a random text. */
function isCredential(scheme: string, text: string): boolean {
  if (scheme.toLowerCase() === 'bearer') return /\d|[a-z][A-Z]/.test(text);
  try {
    return /^[!-~]+:/.test(atob(text.slice(0, text.length - (text.length % 4))));
  } catch {
    return false;
  }
}

/** The text with everything hidden in it that looks like a credential. */
export function redactSecrets(text: string): string {
  return rules
    .reduce((redacted, pattern) => redacted.replace(pattern, `$<kept>${HIDDEN}`), text)
    .replace(SCHEME, (whole, scheme: string, blank: string, credential: string) =>
      isCredential(scheme, credential) ? scheme + blank + HIDDEN : whole,
    );
}

export const isSecretName = (name: string): boolean => secretName.test(name);

/** The same for a value whose name stands apart from it. */
export function redactNamedValue(name: string, value: string): string {
  return isSecretName(name) ? HIDDEN : redactSecrets(value);
}

/** Arguments for people to read. Their texts may be files and code, so only names tell what is secret. */
export function redactArguments(input: JsonRecord): JsonRecord {
  const redact = (name: string, value: unknown): unknown => {
    if (isRecord(value) || typeof value === 'boolean' || !value) return value;
    if (isSecretName(name)) return HIDDEN;
    return typeof value === 'string' && /^\s*[{[]/.test(value) ? redactSecrets(value) : value;
  };
  return recordOf(JSON.parse(JSON.stringify(input, redact)));
}
