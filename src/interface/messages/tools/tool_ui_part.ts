import { type JsonRecord, parseRecord } from '../../../shared/api/json_record';
import { readExecutionMode, readText } from '../executions/execution_records';
import { isInvokeName, unwrapToolInvoke } from '../names/tool_names';
import type { ChatMessage, ToolCallPart, ToolPart } from '../records/chat_message';
import { isToolCall } from '../records/message_reading';

export type ToolUiState =
  'input-streaming' | 'input-available' | 'output-available' | 'output-error' | 'canceled';

/** A tool call or result as the tool cards take it. What has no value is absent. */
export interface ToolUiPart
  extends Pick<
    ToolCallPart,
    | 'durationMs'
    | 'startedAtMs'
    | 'truncated'
    | 'errorText'
    | 'servingCapability'
    | 'execId'
    | 'executionTaskId'
    | 'executionMode'
    | 'executionStatus'
    | 'executionProgressText'
    | 'executionPreview'
    | 'executionResultHandle'
    | 'executionArtifacts'
    | 'executionValidation'
  > {
  /** The tool's name. */
  type: string;
  state: ToolUiState;
  id: string;
  toolCallId: string;
  sessionId?: string;
  partKind: ToolPart['type'];
  input?: unknown;
  output?: string;
  verdict?: string;
  /** The user refused the call, so it never ran. */
  isDenied?: true;
}

/** The message's side of a tool part. */
type ToolPartMessage = Pick<ChatMessage, 'status' | 'sessionId' | 'verdict'>;

interface CacheEntry {
  isStreaming: boolean;
  toolPart: ToolUiPart;
}

/** A changed part is a new record, so an entry only depends on what its message adds. */
const cache = new WeakMap<ToolPart, CacheEntry>();

/** Answers the same record for the same part, so that its card has no reason to be drawn anew. */
export function toToolUiPart(
  part: ToolPart,
  message: ToolPartMessage,
  itemSessionId?: string | null,
): ToolUiPart {
  const isStreaming = message.status === 'streaming';
  const sessionId = message.sessionId || itemSessionId || undefined;
  const { verdict } = message;
  const cached = cache.get(part);
  if (
    cached?.isStreaming === isStreaming &&
    cached.toolPart.sessionId === sessionId &&
    cached.toolPart.verdict === verdict
  ) {
    return cached.toolPart;
  }
  const toolPart = withoutAbsent({ ...describe(part, isStreaming), sessionId, verdict });
  cache.set(part, { isStreaming, toolPart });
  return toolPart;
}

function withoutAbsent(toolPart: ToolUiPart): ToolUiPart {
  for (const [name, value] of Object.entries(toolPart)) {
    if (value === undefined) Reflect.deleteProperty(toolPart, name);
  }
  return toolPart;
}

function describe(part: ToolPart, isStreaming: boolean): ToolUiPart {
  const { resultText } = part;
  const known: Partial<ToolCallPart> = isToolCall(part) ? part : {};
  const { executionArtifacts } = known;
  const result =
    resultText === '{}' || BARE_REFUSAL.test(resultText ?? '') ? undefined : meaningful(resultText);
  const errorText = part.isError ? (meaningful(part.errorText) ?? result) : undefined;
  const call = readCall(part.name, known.argumentsJson);
  return {
    ...call,
    state: stateOf(part, isStreaming),
    isDenied: isDenied(part) || undefined,
    id: part.id,
    toolCallId: part.callId || part.id,
    partKind: part.type,
    durationMs: known.durationMs,
    startedAtMs: known.startedAtMs,
    output: result === errorText ? undefined : result,
    errorText,
    servingCapability: known.servingCapability,
    executionTaskId: known.executionTaskId,
    executionProgressText: known.executionProgressText || undefined,
    executionResultHandle: known.executionResultHandle || undefined,
    executionArtifacts: executionArtifacts && executionArtifacts.length > 0 ? executionArtifacts : undefined,
    executionValidation: known.executionValidation ?? undefined,
    ...readExecution({ ...known, truncated: part.truncated }, call.type, result),
  };
}

/** Tools write "nothing" in many ways. */
const meaningful = (text?: string): string | undefined =>
  text === '' || text === 'null' || text === 'undefined' ? undefined : text;

/** Stored calls have only their result to tell it. */
const REFUSAL = /\buser denied\b|\bdenied by (?:the )?user\b/i;

/** The row itself tells as much, in the user's language. */
const BARE_REFUSAL = /^the user denied this call(?: \(denied\))?\.?$/i;

const isDenied = ({ state, isError, resultText = '', errorText = '' }: ToolPart): boolean =>
  state === 'denied' || (isError === true && (REFUSAL.test(resultText) || REFUSAL.test(errorText)));

function stateOf(part: ToolPart, isStreaming: boolean): ToolUiState {
  const { state, isError, resultText } = part;
  if (state === 'canceled' || isDenied(part)) return 'canceled';
  if (state === 'error' || isError) return 'output-error';
  if (state === 'pending_approval') return 'input-available';
  if (state === 'running' || state === 'streaming') return 'input-streaming';
  const isOver = state === 'done' || state === 'success' || resultText !== undefined || !isStreaming;
  return isOver ? 'output-available' : 'input-streaming';
}

function readCall(name: string, argumentsJson?: string): Pick<ToolUiPart, 'type' | 'input'> {
  const { type, input } = unwrapToolInvoke(name || 'tool', parseInput(argumentsJson));
  return { type, input: input || undefined };
}

function parseInput(argumentsJson?: string): unknown {
  if (!argumentsJson) return undefined;
  try {
    return JSON.parse(argumentsJson);
  } catch {
    return { raw: argumentsJson };
  }
}

/** The execution's members, from the part or from the result that reports on it. */
function readExecution(part: Partial<ToolCallPart>, type: string, result?: string): Partial<ToolUiPart> {
  // Followed live, a part knows its execution already, but not which tool the generic one has called.
  const isAsked = !part.execId || isInvokeName(type);
  const isReport = isAsked && result?.trimStart().startsWith('{');
  const report: JsonRecord = (isReport && result && parseRecord(result)) || {};
  const tool = readText(report, 'tool');
  const isNamed = tool && isInvokeName(type) && !isInvokeName(tool);
  const execId = part.execId || readText(report, 'execId') || undefined;
  const known = {
    ...(execId && isNamed && { type: tool }),
    execId,
    executionMode: part.executionMode ?? undefined,
    executionStatus: part.executionStatus || undefined,
    executionPreview: part.executionPreview || undefined,
    truncated: part.truncated,
  };
  if (part.execId || !execId) return known;
  return {
    ...known,
    executionMode: known.executionMode ?? readExecutionMode(report.mode) ?? undefined,
    executionStatus: known.executionStatus ?? (readText(report, 'status') || undefined),
    executionPreview:
      known.executionPreview ??
      (typeof report.preview === 'string' ? report.preview || undefined : undefined),
    truncated: known.truncated ?? (typeof report.truncated === 'boolean' ? report.truncated : undefined),
  };
}
