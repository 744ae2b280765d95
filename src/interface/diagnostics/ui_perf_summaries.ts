/*
 * Turns arguments, results and click targets into short texts for the performance log.
 * summarizeLoggedArgs picks between a readable summary that then passes through redactSecrets and,
 * for the methods in SECRET_METHODS, a mere outline of the argument. Arguments after the first are
 * ignored.
 */
import { isRecord } from '../../shared/api/json_record';
import { plainText } from '../../shared/plain_text';
import { redactSecrets } from '../stores/secret_redaction';

const ARGUMENT_LENGTH = 120;
/**
 * The order here, not the one in the argument, sets the order of the summary: limit follows
 * sessionId even when it was passed first.
 */
const ARGUMENT_NAMES = [
  'spaceId',
  'teamId',
  'sessionId',
  'projectId',
  'category',
  'tool',
  'memberId',
  'mode',
  'limit',
  'beforeCursor',
  'id',
  'name',
];
const COUNTED_LISTS = {
  messages: 'msgs',
  runs: 'runs',
  nodes: 'nodes',
  projects: 'projects',
  items: 'items',
  points: 'points',
};

/** Their whole argument is a secret or may hold one. */
const SECRET_METHODS: ReadonlySet<string> = new Set([
  'writeClipboardText',
  'enrollCloudDaemon',
  'vaultPushRemote',
  'vaultSaveLocal',
  // The address of a proxy may hold its password.
  'openInAppBrowserTab',
  'newInAppBrowserTab',
  'reopenInAppBrowserTabWithProxy',
]);

const isTypedArray = (value: unknown): value is Uint8Array =>
  ArrayBuffer.isView(value) && !(value instanceof DataView);

/** Leaves out what a summary cuts off anyway: an uploaded file would otherwise become a text of its size. */
function withoutTail(_name: string, value: unknown): unknown {
  // The replacer sees a value before it is written out, so at most 120 characters or items of it
  // become JSON.
  if (typeof value === 'string' || Array.isArray(value)) return value.slice(0, ARGUMENT_LENGTH);
  return isTypedArray(value) ? { ...value.subarray(0, ARGUMENT_LENGTH) } : value;
}

function jsonText(value: unknown): string | undefined {
  // JSON.stringify throws on a bigint or a cycle; summarizeBridgeArgs then falls back to
  // plainText.
  try {
    return JSON.stringify(value, withoutTail);
  } catch {
    return undefined;
  }
}

/**
 * The dots count towards the limit, so a text that was cut is exactly 120 characters long.
 */
const cut = (text: string) =>
  text.length > ARGUMENT_LENGTH ? `${text.slice(0, ARGUMENT_LENGTH - 3)}...` : text;

/** The first argument: the ids and names in it, else its beginning. */
export function summarizeBridgeArgs(values: readonly unknown[]): string {
  if (values.length === 0) return '';
  const [first] = values;
  if (isRecord(first)) {
    const parts = ARGUMENT_NAMES.filter((name) => first[name] !== undefined && first[name] !== null).map(
      (name) => `${name}=${plainText(first[name]).slice(0, 30)}`,
    );
    if (parts.length > 0) return cut(parts.join('&'));
  }
  const text = jsonText(first);
  return text === undefined ? plainText(first).slice(0, ARGUMENT_LENGTH) : cut(text);
}

/** A call's arguments as the log may keep them. */
export function summarizeLoggedArgs(method: string, values: readonly unknown[]): string {
  if (!SECRET_METHODS.has(method)) return redactSecrets(summarizeBridgeArgs(values));
  const [first] = values;
  // Of a string the log keeps its length and none of its characters.
  return typeof first === 'string' ? `string(${first.length})` : summarizeBridgeResult(first);
}

export function summarizeBridgeResult(result: unknown): string {
  if (result === undefined) return 'void';
  if (result === null) return 'null';
  if (Array.isArray(result)) return `Array(${result.length})`;
  if (!isRecord(result)) return plainText(result).slice(0, 40);
  // The first list found wins, so a result with three messages and a runId reads as "3 msgs", not
  // as its id.
  for (const [name, unit] of Object.entries(COUNTED_LISTS)) {
    const list = result[name];
    if (Array.isArray(list)) return `${list.length} ${unit}`;
  }
  for (const name of ['runId', 'sessionId']) {
    if (typeof result[name] === 'string') return `${name}:${result[name]}`;
  }
  return `keys:${Object.keys(result).slice(0, 5).join(',')}`;
}

const CLICK_TARGETS = "button, [role='tab'], [role='button'], a, [data-testid], li, h1, h2, h3, span";

export function describeClickTarget(target: Element | null): string {
  // Climbs to the nearest listed ancestor, so a click on an icon inside a button is described by
  // the button's text; without a match the target itself serves.
  const described = target?.closest(CLICK_TARGETS) ?? target;
  return (described?.textContent ?? '').replace(/\s+/g, ' ').trim().slice(0, 50);
}
