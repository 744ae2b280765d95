/*
 * Turns loosely shaped data about executions into two fixed records: the envelope that a tool
 * answers with, and the event that reports on a task. An event may contain an envelope, whose
 * values then mostly go before those of the event. The small readers report a missing value as
 * null or as an empty text, and the parsers build their chains of fallbacks on that. What is not
 * recognised becomes null instead of an exception.
 */
import { isRecord, type JsonRecord, parseRecord, recordOf, textOf } from '../../../shared/api/json_record';
import { finiteOrNull } from '../../../shared/api/json_value';
import type { ExecutionMode, ExecutionValidation } from '../records/chat_message';

/** A tool's answer for an execution that may go on in the background. */
export interface ExecutionResultEnvelope {
  /** Empty when the execution has none. */
  execId: string;
  tool: string;
  mode: ExecutionMode;
  /** In lower case; may be empty. */
  status: string;
  data: unknown;
  /**
   * The text that was sent, else one made from `data`.
   */
  preview: string | null;
  truncated: boolean;
  lineCount: number | null;
  byteCount: number | null;
  artifacts: readonly string[];
  validation: ExecutionValidation | null;
  error: string | null;
  /**
   * The whole error when it came as a record; null when it was a text.
   */
  errorDetails: JsonRecord | null;
}

/** An event about an execution. Texts without a value are empty. */
export interface ExecutionTaskRecord {
  /**
   * Never empty: an event without any id is not parsed, and the task's id serves when no other is
   * found.
   */
  execId: string;
  taskId?: string;
  /** The tool call that started it. */
  callId: string;
  sessionId: string;
  /** The turn that started it. */
  turnId: string;
  mode: ExecutionMode | null;
  /** In lower case. */
  status: string;
  progressText: string | null;
  startedAtUnixMs: number | null;
  updatedAtUnixMs: number | null;
  preview: string | null;
  truncated: boolean;
  lineCount: number | null;
  byteCount: number | null;
  /** The address of the full result. */
  resultHandle: string;
  artifacts: readonly string[];
  validation: ExecutionValidation | null;
  error: string | null;
  errorDetails: JsonRecord | null;
  /**
   * Also true for an event whose type reports a result, whatever its status says.
   */
  terminal: boolean;
}

const passWords: ReadonlySet<string> = new Set(['passed', 'pass', 'ok', 'success', 'valid']);
const failWords: ReadonlySet<string> = new Set(['failed', 'fail', 'error', 'invalid']);
/**
 * 'unknown' ends an execution as well. A status in neither this set nor the next is neither
 * finished nor active.
 */
const finishedStatuses: ReadonlySet<string> = new Set(['completed', 'failed', 'unknown']);
const activeStatuses: ReadonlySet<string> = new Set([
  'queued',
  'starting',
  'running',
  'awaiting_input',
  'validating',
]);

export const isActiveStatus = (status: string): boolean => activeStatuses.has(status);
export const isFinishedStatus = (status: string): boolean => finishedStatuses.has(status);

/**
 * Blank texts come out empty, so callers can go on to the next source with `||`.
 */
export const readText = (record: JsonRecord, ...names: string[]): string => textOf(record, ...names).trim();

/**
 * Null instead of an empty text lets `??` and `firstOf` move on.
 */
const readTextOrNull = (record: JsonRecord, ...names: string[]): string | null =>
  readText(record, ...names) || null;

export function readExecutionMode(value: unknown): ExecutionMode | null {
  // ' Async ' is read as 'async'; other words give null, which makes the envelope's parser refuse
  // the value.
  const word = typeof value === 'string' ? value.trim().toLowerCase() : '';
  return word === 'sync' || word === 'async' || word === 'interactive' ? word : null;
}

/** The addresses of artifacts in lists of texts and of records with a `uri`, each once. */
export function readArtifacts(...lists: unknown[]): string[] {
  // What is no list counts as empty, and addresses of other schemes are dropped. The scheme may be
  // in any case, but duplicates are found by exact text, in the order of first appearance.
  const addresses = lists
    .flatMap((list): unknown[] => (Array.isArray(list) ? list : []))
    .map((entry) => (typeof entry === 'string' ? entry.trim() : readText(recordOf(entry), 'uri')))
    .filter((address) => /^(?:task|exec|execution):\/\//i.test(address));
  return [...new Set(addresses)];
}

/** The message of an error, which is a record or a text. */
export function readError({ error }: JsonRecord): { error: string | null; errorDetails: JsonRecord | null } {
  // A text is wrapped into a record again so that it is trimmed like a message. An error record
  // without a message gives a null `error` but keeps its details.
  return isRecord(error)
    ? { error: readTextOrNull(error, 'message'), errorDetails: error }
    : { error: readTextOrNull({ error }, 'error'), errorDetails: null };
}

export function parseExecutionValidation(value: unknown): ExecutionValidation | null {
  if (typeof value === 'boolean') return { status: value ? 'passed' : 'failed', message: null };
  if (typeof value === 'string') {
    const text = value.trim();
    if (text === '') return null;
    const status = statusOfWord(text.toLowerCase());
    // ' OK ' passes; a sentence such as 'waiting for tests' is no verdict, so it becomes the
    // message of a pending validation.
    return status ? { status, message: null } : { status: 'pending', message: text };
  }
  if (!isRecord(value)) return null;

  const word = readText(value, 'status', 'result', 'state').toLowerCase();
  const message = readTextOrNull(value, 'message', 'error', 'reason', 'detail');
  const { passed, checks } = value;
  // `passed: true` alone doesn't count as a validation and gives null; it takes a word, a message
  // or at least one check beside it. `passed: false` is enough by itself.
  const says = word !== '' || passed === false || message !== null;
  if (!says && !(Array.isArray(checks) && checks.length > 0)) return null;
  // A known word outranks the flag: 'ok' with `passed: false` has passed. With an unknown word the
  // flag decides, and without a flag the validation is pending.
  const status =
    statusOfWord(word) ?? (typeof passed !== 'boolean' ? 'pending' : passed ? 'passed' : 'failed');
  return { status, message };
}

function statusOfWord(word: string): 'passed' | 'failed' | undefined {
  if (passWords.has(word)) return 'passed';
  return failWords.has(word) ? 'failed' : undefined;
}

/** Takes a value, or a text that may hold one as JSON. */
export function parseExecutionResultEnvelope(value: unknown): ExecutionResultEnvelope | null {
  const envelope = typeof value === 'string' ? parseJsonObject(value) : value;
  if (!isRecord(envelope)) return null;
  const mode = readExecutionMode(envelope.mode);
  // The mode is required, and one of these names must be present, even with a null value. This
  // tells an envelope from other JSON that a tool may print: a mode of 'async' with a status is
  // one, the mode alone is not.
  const hasContent = ['data', 'preview', 'status', 'execId', 'validation'].some((name) => name in envelope);
  if (mode === null || !hasContent) return null;
  return {
    execId: readText(envelope, 'execId'),
    tool: readText(envelope, 'tool', 'toolName'),
    mode,
    status: readText(envelope, 'status', 'taskStatus', 'executionStatus').toLowerCase(),
    data: envelope.data,
    preview: typeof envelope.preview === 'string' ? envelope.preview : previewOf(envelope.data),
    truncated: envelope.truncated === true,
    lineCount: finiteOrNull(envelope.lineCount),
    byteCount: finiteOrNull(envelope.byteCount),
    artifacts: readArtifacts(envelope.artifacts),
    validation: parseExecutionValidation(envelope.validation),
    ...readError(envelope),
  };
}

/** Most results are plain text, so look at their ends before parsing them. */
export function parseJsonObject(text: string): JsonRecord | undefined {
  const trimmed = text.trim();
  return trimmed.startsWith('{') && trimmed.endsWith('}') ? parseRecord(trimmed) : undefined;
}

function previewOf(data: unknown): string | null {
  // A text is kept with its white space unless it is blank. From a record, both outputs are
  // joined: 'a\n' and 'b\n' give 'a\nb', and leading indentation stays.
  if (typeof data === 'string') return data.trim() === '' ? null : data;
  const { stdout, stderr } = recordOf(data);
  const outputs = [stdout, stderr].map((output) => (typeof output === 'string' ? output.trimEnd() : ''));
  return outputs.filter(Boolean).join('\n') || null;
}

/** Reads an execution's event, in whichever of its nested records the daemon put the facts. */
export function parseExecutionTaskEvent(value: unknown): ExecutionTaskRecord | null {
  if (!isRecord(value)) return null;
  // The first of these that is a record counts; the others are not looked at.
  const inner = [value.event, value.value, value.metadata].find(isRecord) ?? {};
  const parsedPayload = typeof value.payloadJson === 'string' ? parseRecord(value.payloadJson) : undefined;
  // Parsed `payloadJson` goes first, then the nested record, and the event itself when that is
  // empty.
  const payload = parsedPayload ?? (Object.keys(inner).length > 0 ? inner : value);
  // From the innermost to the outermost, so that `firstOf` prefers the more specific record.
  const sources = [payload, inner, value];
  const envelope = firstOf(sources, parseExecutionResultEnvelope);

  const type = readText(payload, 'eventType') || readText(value, 'eventType', 'type');
  const isResult = type === 'task.result' || type === 'execution.completed';
  // An envelope makes the event an update whatever its type. An event without a type must name
  // both an id and a status, which keeps unrelated records out.
  const isUpdate =
    type === 'task.updated' ||
    type === 'execution.updated' ||
    envelope !== null ||
    (type === '' && readText(payload, 'execId', 'taskId') !== '' && readText(payload, 'status') !== '');
  if (!isResult && !isUpdate) return null;

  const taskId = readText(payload, 'taskId');
  // `||` is needed, as an envelope without an id has an empty one.
  const execId = envelope?.execId || firstOf(sources, readExecId) || taskId;
  if (!execId) return null;

  const result = recordOf(payload.result);
  const status =
    envelope?.status || readText(payload, 'executionStatus', 'taskStatus', 'status').toLowerCase();
  const { error, errorDetails } = readError(payload);
  // Session and turn are also sought in the outer record, where they may stand beside the payload.
  // Progress may be a text or a record with one of several names. Line and byte counts come from
  // the envelope alone.
  return {
    execId,
    ...(taskId && { taskId }),
    callId: firstOf(sources, readCallId) ?? '',
    sessionId: readText(payload, 'sessionId', 'threadId') || readText(value, 'sessionId', 'threadId'),
    turnId:
      readText(payload, 'originTurnId', 'turnId', 'runId') ||
      readText(value, 'originTurnId', 'turnId', 'runId'),
    mode: envelope?.mode ?? readExecutionMode(payload.mode) ?? readExecutionMode(payload.executionMode),
    status,
    progressText:
      readTextOrNull(payload, 'progress') ??
      readTextOrNull(recordOf(payload.progress), 'message', 'text', 'label', 'stage', 'phase'),
    startedAtUnixMs: finiteOrNull(payload.startedAtUnixMs),
    updatedAtUnixMs: finiteOrNull(payload.updatedAtUnixMs),
    preview: envelope?.preview ?? readTextOrNull(payload, 'preview') ?? readTextOrNull(result, 'preview'),
    truncated: envelope?.truncated === true || result.truncated === true,
    lineCount: envelope?.lineCount ?? null,
    byteCount: envelope?.byteCount ?? null,
    resultHandle:
      readText(result, 'resultHandle', 'resultUri') || readText(payload, 'resultHandle', 'resultUri'),
    artifacts: readArtifacts(envelope?.artifacts, payload.artifacts, result.artifacts),
    validation:
      envelope?.validation ??
      parseExecutionValidation(payload.validation) ??
      parseExecutionValidation(result.validation),
    error: envelope?.error ?? error,
    errorDetails: envelope?.errorDetails ?? errorDetails,
    terminal: isResult || isFinishedStatus(status),
  };
}

function firstOf<Result>(
  sources: readonly JsonRecord[],
  read: (source: JsonRecord) => Result | null,
): Result | null {
  for (const source of sources) {
    const result = read(source);
    // Only null moves on to the next source, so a reader must not answer with an empty text for a
    // missing value.
    if (result !== null) return result;
  }
  return null;
}

/** The daemon also tells from where a task was started. */
const contextOf = (record: JsonRecord): JsonRecord =>
  [recordOf(record.origin).context, record.context].find(isRecord) ?? {};

export function readCallId(record: JsonRecord): string | null {
  // The record's own id goes before that of the context it was started from.
  return (
    readTextOrNull(record, 'callId', 'toolCallId') ??
    readTextOrNull(contextOf(record), 'callId', 'toolCallId')
  );
}

export function readExecId(record: JsonRecord): string | null {
  const context = contextOf(record);
  // Everything on the record itself, its references included, is tried before the context, where
  // the same order repeats.
  return (
    readTextOrNull(record, 'execId') ??
    readReference(record.executionRef) ??
    readReference(record.taskRef) ??
    readTextOrNull(context, 'execId') ??
    readReference(context.executionRef) ??
    readReference(context.taskRef)
  );
}

function readReference(reference: unknown): string | null {
  const record = recordOf(reference);
  // A reference without a kind is accepted: an `id` of '7' alone gives '7', but with the kind
  // 'file' it gives null.
  const isExecution = !('kind' in record) || record.kind === 'execution-task' || record.kind === 'execution';
  return isExecution ? readTextOrNull(record, 'execId', 'id', 'taskId') : null;
}
