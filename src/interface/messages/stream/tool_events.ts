/*
 * Turns the events of a tool call into message parts: the wait for approval, the start and the
 * result. Each handler works out the call's id, has `changeHolderOfCall` pick the message, and
 * builds new parts instead of editing the old ones. The `callId` ties a call's own events
 * together. An `execId` ties a later call to an execution that an earlier one started, so that
 * news of it lands on the earlier part.
 */
import { type JsonRecord, parseRecord, textOf } from '../../../shared/api/json_record';
import { numberOrNull, textOrJson } from '../../../shared/api/json_value';
import { mergeExecutionResultIntoPart } from '../executions/execution_parts';
import { parseExecutionResultEnvelope, readExecutionMode } from '../executions/execution_records';
import {
  type ChatMessage,
  type MessagePart,
  makeMessagePart,
  type ToolCallPart,
} from '../records/chat_message';
import { changeEach, finalizeStreamingParts } from '../records/message_parts';
import { isOfCall, isToolCall } from '../records/message_reading';
import { suspendCall } from '../tools/waiting_call';
import { changeHolderOfCall, firstText, latestServing, type Scene, servingOf } from './scene';

/** An id for a call that the event doesn't name. */
const unnamedCallId = () => `tool_${Date.now()}`;

/** The turn waits for the user's word about a call. */
export function requestApproval(scene: Scene): readonly ChatMessage[] {
  const { event } = scene;
  const callId = event.callId || unnamedCallId();
  // The named fields follow the spread so that they win over the event's own. In this event
  // `toolResult` carries the hash of the arguments, not an output.
  return changeHolderOfCall(scene, callId, (message) => ({
    ...message,
    parts: suspendCall(message, {
      ...event,
      callId,
      argumentsHash: event.toolResult,
      createdAtUnixMs: event.timestampUnixMs,
    }),
    ...latestServing(event, message),
  }));
}

export function startTool(scene: Scene): readonly ChatMessage[] {
  const { event } = scene;
  const callId = firstText(event, 'callId', 'toolCallId', 'id') || unnamedCallId();
  return changeHolderOfCall(scene, callId, (message) => ({
    ...message,
    parts: startCall(message.parts, callId, event),
    ...latestServing(event, message),
  }));
}

/**
 * Three cases, tried in this order: a call already among the parts is set running, a call about a
 * known execution wakes the earlier part, and anything else is added as a new part.
 */
function startCall(
  parts: readonly MessagePart[],
  callId: string,
  event: Scene['event'],
): readonly MessagePart[] {
  // Whoever opens the conversation late hears all events of the turn at once.
  const startedAtMs = event.timestampUnixMs || Date.now();
  // A second start for the same call must not add a second part. The first start time is kept, so
  // the duration still counts from there.
  if (parts.some((part) => isToolCall(part) && part.callId === callId)) {
    const isOfThis = isOfCall(callId);
    return changeEach(parts, (part) => {
      if (!isOfThis(part)) return part;
      if (part.type === 'tool-call')
        return { ...part, state: 'running', startedAtMs: part.startedAtMs ?? startedAtMs };
      // A call that starts after waiting has been approved, and `finishCall` relies on this
      // decision when the tool's own output speaks of a denial.
      return part.type === 'tool-approval'
        ? { ...part, state: 'approved', approvalDecision: 'approved' }
        : part;
    });
  }
  // Arguments that can't be read as a record count as empty here, while the part keeps their text
  // as it came.
  const argumentsJson = event.argumentsJson || '{}';
  const callArguments: JsonRecord = parseRecord(argumentsJson) ?? {};
  const execId = textOf(callArguments, 'execId').trim();
  const executionMode = readExecutionMode(callArguments.mode) ?? undefined;
  // If a part already holds execution 'e1', a new call with 'e1' in its arguments sets that part
  // running again and adds none of its own.
  const earlier = execId ? parts.filter(isToolCall).find((part) => part.execId === execId) : undefined;
  if (earlier) {
    const resumed: ToolCallPart = {
      ...earlier,
      state: 'running',
      executionStatus: 'running',
      executionMode: executionMode ?? earlier.executionMode ?? null,
      executionProgressText: null,
    };
    return parts.with(parts.indexOf(earlier), resumed);
  }
  const call = makeMessagePart({
    id: `p_tc_${callId}`,
    type: 'tool-call',
    callId,
    name: firstText(event, 'toolName', 'toolCallName', 'name') || 'tool',
    argumentsJson,
    state: 'running',
    startedAtMs,
    ...servingOf(event),
    ...(execId && { execId, executionStatus: 'running' }),
    executionMode,
  });
  // Parts still streaming are finished first, since the call comes after them.
  return [...finalizeStreamingParts(parts), call];
}

export function finishTool(scene: Scene): readonly ChatMessage[] {
  const { event, rules } = scene;
  const callId = firstText(event, 'callId', 'toolCallId', 'id');
  return changeHolderOfCall(scene, callId, (message) => {
    // A result is loose when it names no call or one without a part here. Where the rules don't
    // show such results, `finishCall` may still place it by its `execId`.
    const isLoose = callId === '' || !message.parts.some(isOfCall(callId));
    const parts =
      isLoose && rules.showsLooseResults
        ? [...message.parts, looseResult(callId, event)]
        : finishCall(message.parts, callId, event);
    // Unchanged parts keep the message object itself, so nothing looks changed when the result
    // found no place.
    return parts === message.parts ? message : { ...message, parts };
  });
}

const looseResult = (callId: string, { toolName, toolResult, isError }: Scene['event']): MessagePart =>
  makeMessagePart({
    id: `p_tr_${callId || Date.now()}`,
    type: 'tool-result',
    callId: callId || undefined,
    name: toolName || 'tool',
    resultText: toolResult ?? '',
    isError: isError === true,
    state: isError ? 'error' : 'success',
  });

function finishCall(
  parts: readonly MessagePart[],
  callId: string,
  event: Scene['event'],
): readonly MessagePart[] {
  // An explicit `isError` outranks the other fields: with false, even the status 'fail' counts as
  // a success.
  const isFailed = event.isError ?? (event.status === 'fail' || event.success === false);
  const resultText =
    firstText(event, 'toolResult', 'content', 'output') || (textOrJson(event.output ?? event.content) ?? '');
  const result = parseExecutionResultEnvelope(resultText);
  const durationMs = numberOrNull(event.durationMs) ?? undefined;

  // A call may ask after an execution that an earlier one started; its answer belongs to that one.
  const isEarlierCall = (part: MessagePart): part is ToolCallPart =>
    isToolCall(part) && part.callId !== callId && part.execId === result?.execId;
  // If call c1 holds execution 'e1' and the result of c2 names 'e1', the part of c2 goes and c1
  // takes the result. The check for an `execId` is needed: without one, undefined would match the
  // other calls that have none.
  if (result?.execId && parts.some(isEarlierCall)) {
    return parts.flatMap((part) => {
      if (isToolCall(part) && part.callId === callId) return [];
      return isEarlierCall(part) ? mergeExecutionResultIntoPart(part, result, isFailed, durationMs) : part;
    });
  }
  const isOfThis = isOfCall(callId);
  return changeEach(parts, (part) => {
    if (!isOfThis(part)) return part;
    if (part.type === 'tool-approval') {
      // Once approved, a "Permission denied" of the tool's own is no refusal of the user's.
      const isRefusal = isFailed && resultText.includes('denied') && part.approvalDecision !== 'approved';
      return isRefusal ? { ...part, state: 'denied', approvalDecision: 'denied' } : part;
    }
    if (part.type !== 'tool-call') return part;
    // Without an execution envelope, a denied call stays denied when it fails. The event's
    // duration comes first; otherwise it is counted from the start and is at least 1 ms, and with
    // no known start it stays undefined.
    const finished: ToolCallPart = result
      ? mergeExecutionResultIntoPart(part, result, isFailed, durationMs)
      : {
          ...part,
          state: isFailed ? (part.state === 'denied' ? 'denied' : 'error') : 'success',
          isError: isFailed,
          durationMs:
            durationMs ??
            (part.startedAtMs === undefined ? undefined : Math.max(1, Date.now() - part.startedAtMs)),
        };
    const servingCapability = event.servingCapability ?? part.servingCapability ?? null;
    // The text is set after the merge, so the part carries the result as received, whatever the
    // merge wrote there.
    return makeMessagePart({ ...finished, resultText, servingCapability });
  });
}
