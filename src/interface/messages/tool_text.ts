/*
 * Turns what tools take and return into text for display, and draws single facts out of it, such
 * as the sites a search found or the name of a skill. A tool's value goes through textOfValue,
 * which tries an execution envelope first, then a command's streams, then indented JSON;
 * formatToolValue then cuts the text to size. The rest are small helpers for arguments, addresses
 * and ids that can be called in any order, as nothing is kept between calls.
 */
import { isRecord, type JsonRecord, parseRecord } from '../../shared/api/json_record';
import { beginningOf, limitText } from '../../shared/limited_text';
import { inLocale } from '../texts/bilingual_text';
import { showControls } from '../texts/visible_controls';
import {
  type ExecutionResultEnvelope,
  parseExecutionResultEnvelope,
  parseJsonObject,
} from './executions/execution_records';
import { readTerminalText } from './terminal_text';

const MAX_LENGTH = 8192;
const MAX_LINES = 120;

export interface FormattedValue {
  text: string;
  /** Whether a limit cut the text. */
  truncated: boolean;
}

const commandWithoutOutput = { zh: '(命令执行完成，无标准输出)', en: '(Command finished without output)' };

/** A tool's input or output as its card shows it: the beginning of it, when it is long. */
export function formatToolValue(value: unknown, failed = false): FormattedValue {
  const whole = textOfValue(value, failed);
  // The first cut spares showControls the rest of a long text, and leaves one character over the
  // limit so that the cut still shows in the lengths compared below. The second cut is needed
  // because showControls runs after the first.
  const start = showControls(limitText(whole, MAX_LENGTH + 1));
  const cut = limitText(start, MAX_LENGTH);
  const lines = cut.split('\n');
  const text = lines.length > MAX_LINES ? lines.slice(0, MAX_LINES).join('\n') : cut;
  return { text, truncated: text.length < start.length || whole.length > MAX_LENGTH };
}

function textOfValue(value: unknown, failed: boolean): string {
  // The words null and undefined count as nothing, while 0 and false go on and are shown as text.
  if (value === undefined || value === null || value === 'null' || value === 'undefined') return '';
  const record = typeof value === 'string' ? parseJsonObject(value) : value;
  if (!isRecord(record)) return typeof value === 'string' ? readTerminalText(value) : toIndentedJson(value);
  // The envelope is tried before the command members, so a record that passes as both is shown as
  // an envelope.
  const envelope = parseExecutionResultEnvelope(record);
  if (envelope) return executionEnvelopeText(envelope);
  const isCommand = ['stdout', 'stderr', 'exit_code'].some((member) => member in record);
  return isCommand ? commandText(record, failed) : toIndentedJson(record);
}

function toIndentedJson(value: unknown): string {
  if (typeof value !== 'object') return String(value);
  // JSON.stringify throws on a cycle or a BigInt member; the plain String form then stands in for
  // it.
  try {
    return JSON.stringify(
      value,
      (_, member) => (typeof member === 'string' ? readTerminalText(member) : member),
      2,
    );
  } catch {
    return String(value);
  }
}

/** A call's arguments to read. Texts of several lines stand as they are: in JSON nobody could read them. */
export function argumentsText(input: JsonRecord): string {
  const entries = Object.entries(input);
  if (entries.length === 0) return '';
  const isLong = (value: unknown): value is string => typeof value === 'string' && value.includes('\n');
  // With a text of several lines among them, { path: 'a', text: 'x\ny' } becomes the lines "path:
  // a", "text:", "x" and "y". Otherwise the whole input stays JSON.
  if (!entries.some(([, value]) => isLong(value))) return JSON.stringify(input, null, 2);
  return entries
    .map(([name, value]) => {
      if (isLong(value)) return `${name}:\n${value.trimEnd()}`;
      return `${name}: ${typeof value === 'string' ? value : JSON.stringify(value)}`;
    })
    .join('\n');
}

/** An execution's result to read: its preview, else its error, else its data. */
export function executionEnvelopeText({ preview, data, error }: ExecutionResultEnvelope): string {
  if (preview) return readTerminalText(preview);
  // An empty record counts as no data, so the error gets its turn, but 0 and false are data and
  // are shown.
  const hasData = isRecord(data) ? Object.keys(data).length > 0 : data !== undefined && data !== null;
  if (!hasData) return readTerminalText(error ?? '');
  return typeof data === 'string' ? readTerminalText(data) : toIndentedJson(data);
}

function commandText({ stdout, stderr, exit_code }: JsonRecord, failed: boolean): string {
  const lines = [stdout, stderr]
    .map((stream) => (typeof stream === 'string' ? readTerminalText(stream).trimEnd() : ''))
    .filter(Boolean);
  // An exit code that is no number counts as 0. For a call that didn't fail, code 2 is added as
  // "[exit_code: 2]" below the output, or stands alone as "exit_code: 2" without any. A failed
  // call shows its streams alone, which may leave the text empty.
  const code = typeof exit_code === 'number' ? exit_code : 0;
  if (!failed) {
    if (lines.length === 0) return code === 0 ? inLocale(commandWithoutOutput) : `exit_code: ${code}`;
    if (code !== 0) lines.push(`[exit_code: ${code}]`);
  }
  return lines.join('\n');
}

/** Whether an output says nothing that the error beside it doesn't say. */
export function isSameToolText(output: string, error: string): boolean {
  const normalize = (text: string) => text.trim().replace(/\s+/g, ' ');
  const wanted = normalize(error);
  if (wanted === '' || output.trim() === '') return false;
  return normalize(output) === wanted || normalize(unquote(output.trim())) === wanted;
}

function unquote(text: string): string {
  // The s flag lets a quoted text run over several lines. What can't be parsed gives an empty
  // text, which never equals the error, since an empty error has been ruled out before.
  if (!/^".*"$/s.test(text)) return '';
  try {
    return String(JSON.parse(text));
  } catch {
    return '';
  }
}

export interface SearchSource {
  url: string;
  title: string;
}

/** The sites that a web search found, each once. */
export function extractSearchSources(output: unknown): SearchSource[] {
  const { results } = (typeof output === 'string' ? parseRecord(output) : isRecord(output) && output) || {};
  const sources = new Map<string, SearchSource>();
  for (const { url, title } of Array.isArray(results) ? results.filter(isRecord) : []) {
    const address = typeof url === 'string' && URL.canParse(url) ? new URL(url) : null;
    // The host is the key, so two pages of one host give one source with the address and title of
    // the first. The map keeps the order of the results.
    if (!address || !/^https?:$/.test(address.protocol) || sources.has(address.hostname)) continue;
    sources.set(address.hostname, { url: String(url), title: typeof title === 'string' ? title : '' });
  }
  return [...sources.values()];
}

/** A value on one line, cut when it is longer than that. */
export function truncateValue(value: unknown, maxLength = 60): string {
  const text = beginningOf(isRecord(value) ? JSON.stringify(value) : String(value ?? ''))
    .replace(/[\r\n\t]+/g, ' ')
    .trim();
  // The ellipsis comes on top of maxLength.
  return text.length > maxLength ? `${limitText(text, maxLength)}…` : text;
}

export const isUuid = (text: string): boolean => /^[\da-f]{8}-(?:[\da-f]{4}-){3}[\da-f]{12}$/i.test(text);

function shortenUuid(text: string): string {
  const trimmed = text.trim();
  return isUuid(trimmed) ? `${trimmed.slice(0, 8)}…${trimmed.slice(-4)}` : trimmed;
}

export const stripUriScheme = (address?: string | null): string =>
  (address ?? '').replace(/^[a-z][a-z0-9+.-]*:\/\//i, '');

export const lastSegment = (path: string, separator: string | RegExp = '/'): string =>
  path.split(separator).findLast(Boolean) ?? '';

/** The last segment of the record's `uri`. */
export function uriTail({ uri }: JsonRecord): string {
  if (typeof uri !== 'string') return '';
  const path = stripUriScheme(uri);
  return shortenUuid(truncateValue(lastSegment(path) || path));
}

/** The folder of a skill's file, which is the skill's name. */
export function skillNameFromPath(path: unknown): string | null {
  if (typeof path !== 'string') return null;
  // Backslashes are turned first, so C:\skills\pdf\SKILL.md gives pdf. The lookahead keeps
  // SKILL.mdx out, and a file directly in the skills folder has no name to give.
  const [, name = ''] =
    /(?<=^|[\s"'`/])([^\s"'`/]+)\/SKILL\.md(?!\w)/i.exec(path.replaceAll('\\', '/')) ?? [];
  return ['', '.', '..', 'skills'].includes(name.toLowerCase()) ? null : name;
}
