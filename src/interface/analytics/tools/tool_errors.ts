/**
 * Condenses the error of a tool call into a headline, the command that failed and a tag for the
 * cause. The three are read independently from the same trimmed text, so one can be found where
 * another is missing. The headline prefers a message found in JSON and otherwise takes the text
 * without stack lines; after a time-out it ends with a piece of the captured output. Patterns are
 * tried in a fixed order, and the first that fits decides.
 */
const HEADLINE_LENGTH = 220;
/**
 * Limits both the excerpt of the output and the preview of the command.
 */
const EXCERPT_LENGTH = 96;
const SHORT_TEXT_LENGTH = 140;

const STDOUT_MARKER = '[Last stdout before timeout]:';
const STDERR_MARKER = '[Last stderr before timeout]';
/**
 * Unescaped, the brackets would make the marker a set of single characters.
 */
const escapePattern = (text: string): string => text.replace(/[[\]]/g, '\\$&');
/**
 * The first group is the output alone. It ends before the stderr marker or, without one, at the
 * end of the text.
 */
const stdoutBlock = new RegExp(
  `\\n?${escapePattern(STDOUT_MARKER)}[ \\t]*\\n?([\\s\\S]*?)(?=\\n?${escapePattern(STDERR_MARKER)}|$)`,
  'i',
);
/**
 * Reaches to the end of the text, so whatever follows the marker is dropped from the headline as
 * well.
 */
const stderrBlock = new RegExp(`\\n?${escapePattern(STDERR_MARKER)}:[\\s\\S]*$`, 'i');

interface ToolErrorSummary {
  headline: string;
  commandPreview: string | null;
  rootCauseTag: string | null;
  /** The full text holds more than the headline shows. */
  hasMore: boolean;
  fullText: string;
}

interface RootCauseTexts {
  refusedBySafety: string;
  timeout(duration: string): string;
  forbiddenCommand(command: string): string;
}

const collapse = (text: string): string => text.replace(/\s+/g, ' ').trim();
/**
 * Adds no ellipsis, and can return less than the length when the cut falls behind a space.
 */
const cut = (text: string, length: number): string =>
  text.length <= length ? text : text.slice(0, length).trimEnd();

const codes = [
  'CONFLICT',
  'NOT_FOUND',
  'INVALID_ARGUMENT',
  'UNAUTHENTICATED',
  'FORBIDDEN',
  'UPSTREAM_INCOMPLETE',
  'SEARCH_TIMEOUT',
];
/**
 * The code counts only in square brackets and in capitals.
 */
const codePattern = new RegExp(`\\[(${codes.join('|')})\\]`);

/** A word or two on why the call failed; nothing when the text doesn't tell. */
function errorRootCauseTag(text: string, texts: RootCauseTexts): string | null {
  // The order sets the priority: "[NOT_FOUND] … exit code 1" gives NOT_FOUND, as the exit code
  // says least and comes last.
  if (/blocked_generation|safety guidelines|403\b.*forbidden/i.test(text)) return texts.refusedBySafety;
  const [, duration] = /timed out after\s+([\d.]+s)/i.exec(text) ?? [];
  if (duration) return texts.timeout(duration);
  const [, command] = /Prohibited command\s+'([^']+)'/i.exec(text) ?? [];
  if (command) return texts.forbiddenCommand(command);
  const [, code] = codePattern.exec(text) ?? [];
  if (code) return code;
  const [, exitCode] = /exit code\s+(-?\d+)/i.exec(text) ?? [];
  return exitCode ? `Exit ${exitCode}` : null;
}

/**
 * The value is still escaped as it stood in the JSON. Quotes around it let the parser decode it; a
 * raw line break makes the parser throw, and then only the common escapes are replaced.
 */
function readJsonText(value: string): string {
  try {
    return String(JSON.parse(`"${value}"`));
  } catch {
    return value.replaceAll('\\n', '\n').replaceAll('\\"', '"').replaceAll('\\\\', '\\');
  }
}

/** The "message" of a JSON text; of several the one that names a refusal, else the longest. */
function pickMessage(text: string): string | null {
  // An escaped quote doesn't end the value, so Blocked: \"x\" is read whole and becomes Blocked:
  // "x".
  const messages = [...text.matchAll(/"message"\s*:\s*"((?:\\[\s\S]|[^"\\])*)"/g)]
    .map(([, value = '']) => readJsonText(value).trim())
    .filter(Boolean);
  const refusal = messages.find((message) => /safety guidelines|blocked/i.test(message));
  if (refusal) return refusal;
  // Only when no message is found is one level of escaped quotes removed and the search repeated.
  // Each round shortens the text, so the recursion ends.
  if (messages.length > 0)
    return messages.reduce((longest, message) => (message.length > longest.length ? message : longest));
  // The JSON can stand inside another JSON text.
  return text.includes('\\"') ? pickMessage(text.replaceAll('\\"', '"')) : null;
}

const isStackLine = (line: string): boolean =>
  /^at\s+\S|^node:internal\//.test(line.trim()) || line.includes('node:internal/process/execution');

function writeHeadline(text: string): string {
  const hasTimedOut = /timed out after/i.test(text);
  // Cut on its own, so that long output can't fill the headline.
  const output = hasTimedOut ? cut(collapse(stdoutBlock.exec(text)?.[1] ?? ''), EXCERPT_LENGTH) : '';
  const excerpt = output ? ` ${STDOUT_MARKER} ${output}` : '';
  const message = pickMessage(text);
  if (message !== null) return message + excerpt;
  // The leading command and directory are removed, as the preview already shows the command.
  const lines = text
    .replace(/^command=[\s\S]*?cwd=\S*[ \t]*\n?/, '')
    .split('\n')
    .filter((line) => !isStackLine(line))
    .join('\n');
  // Both blocks go before the excerpt is added, or the output would appear twice.
  return hasTimedOut ? lines.replace(stdoutBlock, '').replace(stderrBlock, '') + excerpt : lines;
}

function previewCommand(text: string): string | null {
  const [, named] = /command=([\s\S]*?)\s+cwd=/.exec(text) ?? [];
  if (named?.trim()) return cut(collapse(named), EXCERPT_LENGTH);
  const [, failed] = /Command failed:\s*([\s\S]+)/i.exec(text) ?? [];
  if (!failed) return null;
  // The command ends where a stack, captured output, or an answer with its status begins.
  const [command = ''] = failed.split(/\n\s+at\s|node:internal\/|\[Last |(?:\s\d{3}\s*)?\{/);
  return cut(collapse(command), EXCERPT_LENGTH) || null;
}

/** One line on a failure that can be a page long. */
export function summarizeToolError(
  error: string | null | undefined,
  texts: RootCauseTexts,
): ToolErrorSummary {
  // Null, undefined and blank errors all end up as the empty string.
  const fullText = error?.trim() ?? '';
  if (fullText === '')
    return { headline: '—', commandPreview: null, rootCauseTag: null, hasMore: false, fullText };
  // White space is collapsed before the cut, so indentation doesn't use up the 220 characters. A
  // text of nothing but stack lines leaves the dash.
  const headline = cut(collapse(writeHeadline(fullText)), HEADLINE_LENGTH) || '—';
  // Length alone doesn't tell whether there is more: "a\nb" and its headline "a b" are equally
  // long, so a line break counts too. So does a single line above 140 characters, even if the
  // headline holds it in full.
  return {
    headline,
    commandPreview: previewCommand(fullText),
    rootCauseTag: errorRootCauseTag(fullText, texts),
    hasMore:
      fullText.length > headline.length || fullText.includes('\n') || fullText.length > SHORT_TEXT_LENGTH,
    fullText,
  };
}
