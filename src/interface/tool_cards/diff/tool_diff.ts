/*
 * Finds the change that an editing tool made, or is about to make, in arguments and output whose
 * shape differs from tool to tool. All records inside them are gathered into one list, arguments
 * before output, and the order of that list decides which diff, texts and path are taken. A ready
 * diff is preferred; otherwise a pair of texts is compared. A change that can't be laid out in
 * rows still gives a model, with the status parse-error, while no change at all gives undefined.
 */
import { isRecord, type JsonRecord, parseJson } from '../../../shared/api/json_record';
import { MAX_DIFF_LINES } from '../../../shared/line_comparison';
import {
  type ExecutionResultEnvelope,
  parseExecutionResultEnvelope,
} from '../../messages/executions/execution_records';
import { bareToolName } from '../../messages/names/tool_names';
import { diffLanguageFor } from './diff_languages';
import { type DiffRows, linesOf, MAX_DIFF_INPUT_CHARS } from './diff_rows';
import { buildLineDiff } from './line_diff';
import { isUnifiedDiff, parseUnifiedDiff } from './unified_diff';

export type DiffStatus = 'proposed' | 'success' | 'running' | 'failed' | 'parse-error';

/** The change that an editing tool made to a file. */
export interface ToolDiffModel extends DiffRows {
  /** Empty when the call names none. */
  path: string;
  language: string;
  /** Both texts, when the call held them rather than a diff. */
  oldText: string | null;
  newText: string | null;
  unifiedDiff: string;
  status: DiffStatus;
  errorText: string | null;
}

interface ToolDiffOptions {
  state?: string;
  errorText?: string | null;
  /** The output's, when the caller has parsed it. */
  envelope?: ExecutionResultEnvelope | null;
}

const editNames: ReadonlySet<string> = new Set([
  'file.patch',
  'file.edit',
  'edit_file',
  'str_replace',
  'modify',
  'edit',
  'file_edit',
]);

export function isEditToolName(toolName: string): boolean {
  const name = bareToolName(toolName);
  // The two patterns admit names that still carry something in front, such as acme.file.edit, or
  // in between, such as file.x/patch.
  return editNames.has(name) || /\.file\.(?:patch|edit)$/.test(name) || /file\..*[/:]patch$/.test(name);
}

const PATHS = ['path', 'file', 'filePath', 'file_path', 'filename', 'target'];
const OLD_TEXTS = ['old_text', 'oldText', 'old'];
const NEW_TEXTS = ['new_text', 'newText', 'new'];
const DIFFS = ['diff', 'patch', 'unifiedDiff'];

/**
 * Compared by identity to tell an unreadable change, so no other code may return this object for a
 * diff that was read.
 */
const noRows: DiffRows = { rows: [], additions: 0, deletions: 0 };

/** The change of a call, or nothing when it made none or doesn't tell. */
export function extractToolDiff(
  toolName: string,
  input: unknown,
  output: unknown,
  options: ToolDiffOptions = {},
): ToolDiffModel | undefined {
  if (!isEditToolName(toolName)) return undefined;
  const envelope = options.envelope ?? parseExecutionResultEnvelope(output);
  const sources = [input, output, envelope?.data, envelope?.preview];
  const records: JsonRecord[] = [];
  for (const source of sources) collectRecords(source, records);

  // A diff that was found but can't be read also ends the search; the texts are then not tried.
  const change = findDiff(sources, records) ?? findTexts(records);
  if (!change) return undefined;
  const { diff = noRows, ...texts } = change;
  const path = findPath(records);
  return {
    path,
    language: diffLanguageFor(path),
    ...texts,
    ...diff,
    status: diff === noRows ? 'parse-error' : diffStatus(options, envelope),
    errorText: options.errorText ?? envelope?.error ?? null,
  };
}

/**
 * The change that a call is about to make, and the arguments that have no part in it. The texts come first: they are what
 * gets written, while a diff beside them may say anything.
 */
export function extractProposedDiff(
  toolName: string,
  input: JsonRecord,
): { diff: ToolDiffModel; others: JsonRecord } | undefined {
  for (const members of [
    [PATHS, OLD_TEXTS, NEW_TEXTS],
    [PATHS, DIFFS],
  ]) {
    // Takes from each group the first name that holds a string. If one group has none, this way of
    // reading the call is given up.
    const names = members.map((known) => known.find((name) => typeof input[name] === 'string'));
    if (names.includes(undefined)) continue;
    // Splits the arguments in two, so that nothing is lost: for path, old, new and diff, the first
    // three are drawn and diff ends up among the others.
    const pick = (isDrawn: boolean): JsonRecord =>
      Object.fromEntries(Object.entries(input).filter(([name]) => names.includes(name) === isDrawn));
    // Only the drawn arguments are handed over, because extractToolDiff would prefer a diff that
    // stands beside the texts.
    const diff = extractToolDiff(toolName, pick(true), undefined);
    if (diff && diff.status !== 'parse-error')
      return { diff: { ...diff, status: 'proposed' }, others: pick(false) };
  }
  return undefined;
}

interface FoundChange extends Pick<ToolDiffModel, 'oldText' | 'newText' | 'unifiedDiff'> {
  /** Missing when it could not be read. */
  diff?: DiffRows;
}

function findDiff(sources: readonly unknown[], records: readonly JsonRecord[]): FoundChange | undefined {
  const named = records.map((record) => firstText(record, DIFFS));
  const isDiff = (source: unknown): source is string => typeof source === 'string' && isUnifiedDiff(source);
  // Text under a known name is taken as long as it isn't blank, whereas a whole argument or output
  // has to look like a unified diff.
  const unifiedDiff = named.find((text) => text?.trim()) ?? sources.find(isDiff);
  if (unifiedDiff === undefined) return undefined;
  return { oldText: null, newText: null, unifiedDiff, diff: parseUnifiedDiff(unifiedDiff) };
}

function findTexts(records: readonly JsonRecord[]): FoundChange | undefined {
  for (const record of records) {
    const oldText = firstText(record, OLD_TEXTS);
    const newText = firstText(record, NEW_TEXTS);
    // Both texts must come from the same record. An empty string counts as a text, so an old text
    // of '' with a new one of b is an addition.
    if (oldText === undefined || newText === undefined) continue;
    const isTooLong = (text: string) =>
      text.length > MAX_DIFF_INPUT_CHARS || linesOf(text).length > MAX_DIFF_LINES;
    // Keeps the texts but leaves out the rows, which leads to parse-error instead of to no change.
    if (isTooLong(oldText) || isTooLong(newText)) return { oldText, newText, unifiedDiff: '' };
    const built = buildLineDiff(findPath(records), oldText, newText);
    if (!built) return undefined;
    const { unifiedDiff, ...diff } = built;
    return { oldText, newText, unifiedDiff, diff };
  }
  return undefined;
}

/**
 * The order of the names decides, not that of the record's members. Values that aren't strings are
 * passed over, but an empty string is returned.
 */
function firstText(record: JsonRecord, names: readonly string[]): string | undefined {
  return names.map((name) => record[name]).find((value) => typeof value === 'string');
}

function findPath(records: readonly JsonRecord[]): string {
  const pathIn = (record: unknown): string =>
    isRecord(record) ? (firstText(record, PATHS)?.trim() ?? '') : '';
  for (const record of records) {
    // A record's own path comes before the one in its param, and input is looked at only when
    // param is no record.
    const path = pathIn(record) || pathIn(isRecord(record.param) ? record.param : record.input);
    if (path) return path;
  }
  return '';
}

/**
 * Together these bound the walk through an output of any size. The depth counts from 0, so seven
 * levels are visited.
 */
const MAX_DEPTH = 6;
const MAX_ELEMENTS = 50;
const MAX_RECORDS = 200;

/** Tools wrap their answers in many ways; the change may be anywhere inside. */
function collectRecords(value: unknown, records: JsonRecord[], depth = 0): void {
  if (depth > MAX_DEPTH || records.length > MAX_RECORDS) return;
  const source = typeof value === 'string' ? parseRecordOrList(value) : value;
  if (Array.isArray(source)) {
    for (const element of source.slice(0, MAX_ELEMENTS)) collectRecords(element, records, depth + 1);
  } else if (isRecord(source)) {
    // Added before its members are visited, so an outer record comes before those inside it.
    records.push(source);
    const { data, body, result, payload, output, param, input } = source;
    // The order here is the order of the search. arguments is read as a property because a module
    // can't have a variable of that name.
    const members = [data, body, result, payload, output, source.value, param, input, source.arguments];
    for (const member of members) collectRecords(member, records, depth + 1);
  }
}

/**
 * Parses only what begins like an object or a list; an answer such as ok, or a bare diff, adds no
 * record.
 */
const parseRecordOrList = (text: string): unknown => (/^\s*[{[]/.test(text) ? parseJson(text) : undefined);

function diffStatus(
  { state, errorText }: ToolDiffOptions,
  envelope: ExecutionResultEnvelope | null,
): DiffStatus {
  // The caller's state comes before the status in the output.
  const word = (state ?? envelope?.status ?? '').toLowerCase();
  // An error text makes the call failed whatever the word says; a word that is missing or unknown
  // counts as success.
  if (errorText || envelope?.error || ['output-error', 'failed', 'error'].includes(word)) return 'failed';
  return ['input-streaming', 'input-available', 'running', 'starting'].includes(word) ? 'running' : 'success';
}
