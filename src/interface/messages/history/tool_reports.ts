/*
 * Completes the tool calls of a stored answer from what its metadata says about them. The readers
 * turn raw entries into a common `ToolReport`, `buildScannedCalls` joins calls found among the
 * model's messages with their results and reports, and the merge functions put either into the
 * answer's parts by call id. A merge returns the list of parts and changes nothing in place, so a
 * caller must carry the result into the next merge. States are settled against the turn's end,
 * since a call can't go on running in a finished turn.
 */
import { isRecord, type JsonRecord, textOf } from '../../../shared/api/json_record';
import { finiteOrNull, textOrJson, textOrNull } from '../../../shared/api/json_value';
import {
  type MessagePart,
  type MessagePartState,
  makeMessagePart,
  type ToolCallPart,
} from '../records/chat_message';
import { isOpen } from '../records/message_parts';
import { isToolCall } from '../records/message_reading';
import type { ScannedModelTools } from './model_message_scanner';
import { truncateToolText } from './tool_results';

/** How the turn of a stored message stands. */
export interface TurnEnd {
  isTerminal: boolean;
  isCanceledOrFailed: boolean;
}

/** A report on one tool call in a message's metadata, beside the call itself. */
export interface ToolReport {
  callId: string;
  name: string;
  isFailed: boolean;
  isRunning: boolean;
  hasSucceeded: boolean;
  argumentsJson?: string;
  resultText?: string;
  errorText?: string;
  durationMs?: number;
}

/**
 * The order of the checks decides. A failure wins over everything; a call still marked as running
 * in a finished turn becomes `canceled` if the turn was canceled or failed, else `done`. A call
 * that succeeded in a canceled turn gets `done`, not `success`.
 */
function resolveHistoryToolState(
  call: { isFailed: boolean; isRunning: boolean; hasSucceeded: boolean },
  { isTerminal, isCanceledOrFailed }: TurnEnd,
): MessagePartState {
  if (call.isFailed) return 'error';
  if (call.isRunning && !isTerminal) return 'running';
  if (call.isRunning) return isCanceledOrFailed ? 'canceled' : 'done';
  return call.hasSucceeded && !(isTerminal && isCanceledOrFailed) ? 'success' : 'done';
}

/**
 * An empty object counts as no output, so that it can't replace a real result in a merge through
 * `??`.
 */
const readOutput = (output: unknown): string | undefined =>
  isRecord(output) && Object.keys(output).length === 0 ? undefined : (textOrJson(output) ?? undefined);

/** Reads an entry of `toolDiagnostics`. */
export function readToolDiagnostic(diagnostic: JsonRecord): ToolReport {
  const { success, status, completed } = diagnostic;
  const errorText = textOf(diagnostic, 'error').trim();
  const path = textOf(diagnostic, 'path');
  // Any error text marks a failure, even beside `success: true`, and a failure rules out running.
  // An entry that gives no sign at all is neither failed, running nor succeeded, and resolves to
  // `done`.
  const isFailed = success === false || status === 'fail' || errorText !== '';
  const isRunning = !isFailed && (status === 'running' || completed === false);
  return {
    callId: textOrNull(diagnostic.toolCallId) ?? '',
    name: textOrNull(diagnostic.toolName) ?? '',
    isFailed,
    isRunning,
    hasSucceeded: !isFailed && !isRunning && (success === true || status === 'success' || completed === true),
    argumentsJson: textOrJson(diagnostic.arguments) ?? (path ? JSON.stringify({ path }) : undefined),
    resultText: readOutput(diagnostic.output),
    errorText: errorText || undefined,
    durationMs: finiteOrNull(diagnostic.durationMs) ?? undefined,
  };
}

/** Reads an entry of `draftParts`: what the turn had put out when it was stored. */
export function readDraftTool(draft: JsonRecord): ToolReport {
  // Only an explicit `false` counts here: a draft that lacks both `success` and `completed` is
  // taken as succeeded.
  const isFailed = draft.success === false;
  const isRunning = draft.completed === false;
  return {
    callId: textOrNull(draft.callId) ?? '',
    name: textOrNull(draft.name) || 'tool',
    isFailed,
    isRunning,
    hasSucceeded: !isFailed && !isRunning,
    argumentsJson: textOrJson(draft.arguments) ?? undefined,
    resultText: readOutput(draft.output),
    errorText: isFailed ? textOf(draft, 'error').trim() || undefined : undefined,
  };
}

/** The calls that were found among the model's messages, with what the diagnostics say about them. */
export function buildScannedCalls(
  { calls, results }: ScannedModelTools,
  diagnostics: readonly ToolReport[],
  messageKey: string,
  turn: TurnEnd,
): ToolCallPart[] {
  return calls.map(({ callId, name, argumentsJson }, index) => {
    // Old diagnostics name no call: they stand in the calls' order.
    const unnamed = diagnostics[index]?.callId ? undefined : diagnostics[index];
    // A report with the same call id goes first; the one at the call's own position serves only if
    // it has no id. With two unnamed reports, the second call gets the second.
    const report = diagnostics.find((diagnostic) => diagnostic.callId === callId) ?? unnamed;
    const content = results.get(callId);
    const result = content === undefined ? undefined : truncateToolText(content, callId);
    // In a finished turn a call is stuck if its report still says running, or if it has neither
    // report nor result. It is passed on as running, which resolves to `canceled` or `done`, and
    // not as succeeded.
    const isStuck = turn.isTerminal && (report?.isRunning || (!report && !result));
    const state = resolveHistoryToolState(
      {
        isFailed: report?.isFailed === true,
        isRunning: report?.isRunning || isStuck || false,
        hasSucceeded: !isStuck && (!turn.isTerminal || result !== undefined || report?.hasSucceeded === true),
      },
      turn,
    );
    return makeMessagePart({
      id: `p_tool_${messageKey}_${callId}`,
      type: 'tool-call',
      callId,
      name,
      argumentsJson,
      state,
      isError: report?.isFailed === true,
      resultText: result?.text,
      truncated: result?.truncated,
      errorText: report?.isFailed ? report.errorText : undefined,
      durationMs: report?.durationMs,
    });
  });
}

/** A stored answer whose tool calls are being completed from its metadata. */
export interface StoredAnswer extends TurnEnd {
  parts: readonly MessagePart[];
  /** The answer knows its parts and their order: the metadata may change them, not add any. */
  hasOrderedParts: boolean;
}

function mergeCall(
  { parts, hasOrderedParts }: StoredAnswer,
  callId: string,
  change: (part: ToolCallPart) => Partial<ToolCallPart>,
  addition: () => ToolCallPart,
): readonly MessagePart[] {
  const part = parts.filter(isToolCall).find((call) => call.callId === callId);
  // `with` copies the array, so the caller's list stays as it was and the part keeps its position.
  if (part) return parts.with(parts.indexOf(part), makeMessagePart({ ...part, ...change(part) }));
  return hasOrderedParts ? parts : [...parts, addition()];
}

export function mergeScannedCall(answer: StoredAnswer, call: ToolCallPart): readonly MessagePart[] {
  const stateFor = (part: ToolCallPart) => {
    if (call.state === 'error') return call.state;
    if (!answer.isTerminal)
      return call.state === 'running' || call.state === 'canceled' ? call.state : part.state;
    // After the turn's end only a part that is open, or `canceled` against a call that isn't,
    // gives way, and only to a state that is itself settled.
    const isOutdated = isOpen(part) || (part.state === 'canceled' && call.state !== 'canceled');
    return isOutdated && !isOpen(call) ? call.state : part.state;
  };
  // The `truncated` flag follows the text it describes: it comes from the call only if the call
  // brings the result.
  const change = (part: ToolCallPart) => ({
    state: stateFor(part),
    isError: call.isError || part.isError,
    resultText: call.resultText ?? part.resultText,
    truncated: call.resultText === undefined ? part.truncated : call.truncated,
    errorText: call.errorText ?? part.errorText,
    durationMs: call.durationMs ?? part.durationMs,
  });
  return mergeCall(answer, call.callId, change, () => call);
}

export function mergeToolDiagnostic(
  answer: StoredAnswer,
  report: ToolReport,
  messageId: string,
): readonly MessagePart[] {
  const state = resolveHistoryToolState(report, answer);
  // An existing part takes only the duration, state and error flag; the report's arguments, output
  // and error text are used just for a call that has to be added. In a running turn the report
  // replaces the state only if it says failed or running.
  const change = (part: ToolCallPart) => {
    const isOutdated = answer.isTerminal
      ? isOpen(part) || (part.state === 'canceled' && !report.isRunning)
      : report.isRunning;
    return {
      durationMs: report.durationMs ?? part.durationMs,
      state: report.isFailed || isOutdated ? state : part.state,
      isError: report.isFailed || part.isError,
    };
  };
  return mergeCall(answer, report.callId, change, () =>
    buildCall(report, state, `${messageId}_${report.callId}`),
  );
}

export function mergeDraftTool(
  answer: StoredAnswer,
  report: ToolReport,
  messageId: string,
): readonly MessagePart[] {
  const state = resolveHistoryToolState(report, answer);
  const change = (part: ToolCallPart) => {
    const isOutdated =
      !answer.isTerminal || isOpen(part) || (part.state === 'canceled' && report.hasSucceeded);
    // State and error flag are taken together, so an accepted draft can also clear an earlier
    // error flag. Whatever the decision, arguments already on the part win, while the draft's
    // output and error text, if it has any, replace the part's.
    const isTaken = report.isFailed || isOutdated;
    return {
      state: isTaken ? state : part.state,
      isError: isTaken ? report.isFailed : part.isError,
      argumentsJson: part.argumentsJson || report.argumentsJson,
      resultText: report.resultText ?? part.resultText,
      errorText: report.errorText ?? part.errorText,
    };
  };
  return mergeCall(answer, report.callId, change, () =>
    buildCall(report, state, `${messageId}_draft_${report.callId}`),
  );
}

function buildCall(report: ToolReport, state: MessagePartState, id: string): ToolCallPart {
  const { callId, name, argumentsJson, resultText, isFailed, errorText, durationMs } = report;
  return makeMessagePart({
    id,
    type: 'tool-call',
    callId,
    name,
    argumentsJson,
    resultText,
    state,
    isError: isFailed,
    errorText: isFailed ? errorText : undefined,
    durationMs,
  });
}
