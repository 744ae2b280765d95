/*
 * Brings a tool call in the chat up to date with the execution it started. News arrive either as a
 * result envelope, merged straight into a given part, or as a task event, for which
 * `applyExecutionTaskToMessages` first looks up the part. Both mergers drop news that are
 * overtaken, keep earlier values where the news are silent, and then settle the state shown.
 * Nothing is changed in place.
 */
import {
  type ChatMessage,
  type MessagePart,
  makeMessagePart,
  type ToolCallPart,
} from '../records/chat_message';
import { changeEach } from '../records/message_parts';
import { isToolCall } from '../records/message_reading';
import {
  type ExecutionResultEnvelope,
  type ExecutionTaskRecord,
  isActiveStatus,
  isFinishedStatus,
} from './execution_records';

/**
 * Any list with entries replaces the earlier one, even a shorter one; only an empty list leaves it
 * standing.
 */
const longer = <Item>(next: readonly Item[], earlier?: readonly Item[]) => (next.length > 0 ? next : earlier);

/** News that were overtaken by the execution's end, as the answer of the call that started it may be. */
const isOld = (part: ToolCallPart, status: string): boolean =>
  isActiveStatus(status) && isFinishedStatus(part.executionStatus ?? '');

/** A tool call with what an event tells about the execution that it started. */
function mergeExecutionTaskIntoPart(part: ToolCallPart, task: ExecutionTaskRecord): ToolCallPart {
  // A 'running' that arrives after 'completed' changes nothing, not even the times.
  if (isOld(part, task.status)) return part;
  const isFailed = task.status === 'failed' || task.error !== null;
  const { startedAtUnixMs: startedAt, updatedAtUnixMs: updatedAt } = task;
  // Texts that are empty when absent fall back with `||`, nullable ones with `??`. The first known
  // `startedAtMs` stays, whereas the execution's own start follows the latest event. Progress is
  // cleared by a terminal event that brings none, else the last one stays.
  const merged: ToolCallPart = {
    ...part,
    truncated: task.truncated || part.truncated,
    startedAtMs: part.startedAtMs ?? startedAt ?? undefined,
    execId: task.execId,
    executionMode: task.mode ?? part.executionMode ?? null,
    executionStatus: task.status || (part.executionStatus ?? null),
    executionProgressText: task.progressText ?? (task.terminal ? null : (part.executionProgressText ?? null)),
    executionStartedAtUnixMs: startedAt ?? part.executionStartedAtUnixMs ?? null,
    executionUpdatedAtUnixMs: updatedAt ?? part.executionUpdatedAtUnixMs ?? null,
    executionPreview: task.preview ?? part.executionPreview ?? null,
    executionResultHandle: task.resultHandle || (part.executionResultHandle ?? ''),
    executionArtifacts: longer(task.artifacts, part.executionArtifacts),
    executionValidation: task.validation ?? part.executionValidation ?? null,
  };
  if (task.taskId) merged.executionTaskId = task.taskId;
  if (isFailed) merged.errorText = task.error ?? part.errorText;
  // Only a terminal event settles success or failure; an error in an event that is still active
  // sets the text but leaves the call running.
  if (task.terminal) {
    merged.state = isFailed ? 'error' : 'success';
    merged.isError = isFailed;
    if (startedAt !== null && updatedAt !== null) {
      // The longer time wins: with 500 ms known and times 1000 and 4000 it becomes 3000, while a
      // known 5000 would stay.
      merged.durationMs = Math.max(part.durationMs ?? 0, updatedAt - startedAt);
    }
  } else if (isActiveStatus(task.status)) {
    merged.state = 'running';
  }
  return makeMessagePart(merged);
}

/** A tool call with the result that reports on its execution. */
export function mergeExecutionResultIntoPart(
  part: ToolCallPart,
  result: ExecutionResultEnvelope,
  hasFailed: boolean,
  durationMs?: number,
): ToolCallPart {
  const { status, execId } = result;
  if (isOld(part, status)) return part;
  const isFailed = hasFailed || result.error !== null || status === 'failed';
  const isActive = isActiveStatus(status);
  // A status that is not empty and not active counts as finished, even if no list names it; an
  // empty one leaves the state alone.
  const isFinished = isFinishedStatus(status) || (status !== '' && !isActive);
  const merged: ToolCallPart = {
    ...part,
    truncated: result.truncated || part.truncated,
    durationMs: durationMs ?? part.durationMs,
    executionMode: result.mode,
    executionStatus: status || (part.executionStatus ?? null),
    executionPreview: result.preview ?? part.executionPreview ?? null,
    executionArtifacts: longer(result.artifacts, part.executionArtifacts),
    executionValidation: result.validation ?? part.executionValidation ?? null,
  };
  // Stored under both names, so that a later event can find the call by its execution or by its
  // task.
  if (execId) {
    merged.execId = execId;
    merged.executionTaskId = execId;
  }
  // Failure goes first: a call that has failed shows the error even if its status still says
  // 'running'.
  if (isFailed) {
    merged.state = 'error';
    merged.isError = true;
    merged.errorText = result.error ?? part.errorText;
  } else if (isFinished) {
    merged.state = 'success';
    merged.isError = false;
  } else if (isActive) {
    merged.state = 'running';
  }
  return makeMessagePart(merged);
}

/**
 * A missing or empty id on either side is no difference, so incomplete records still match.
 */
const differ = (left?: string | null, right?: string | null) => Boolean(left && right && left !== right);

/**
 * Merges an event into the calls that carry its execution, else into the first call that it may belong to.
 * Answers the very same list when there is none.
 */
export function applyExecutionTaskToMessages(
  messages: readonly ChatMessage[],
  task: ExecutionTaskRecord,
): readonly ChatMessage[] {
  const isInScope = ({ sessionId }: ChatMessage) => !differ(sessionId, task.sessionId);
  const merge = (part: MessagePart) =>
    isToolCall(part) && part.execId === task.execId ? mergeExecutionTaskIntoPart(part, task) : part;
  // Passes over all messages in scope, as several calls may carry the same execution. Untouched
  // messages keep their identity, which the comparison below relies on.
  const merged = changeEach(messages, (message) => {
    const parts = isInScope(message) ? changeEach(message.parts, merge) : message.parts;
    return parts === message.parts ? message : { ...message, parts };
  });
  if (merged !== messages) return merged;

  // Both guards stop absent ids from matching each other: `taskId` may be undefined in the event,
  // and `callId` is empty when unknown.
  const isOfTask = (part: MessagePart): part is ToolCallPart =>
    isToolCall(part) &&
    ((part.executionTaskId !== undefined && [task.execId, task.taskId].includes(part.executionTaskId)) ||
      (task.callId !== '' && part.callId === task.callId));
  for (const [index, message] of messages.entries()) {
    // A message of another turn is skipped, unless its id is built from the event's turn: for turn
    // `t5` that is `msg-t5`.
    const isOfOtherTurn = differ(message.turnId, task.turnId) && message.id !== `msg-${task.turnId}`;
    if (!isInScope(message) || isOfOtherTurn) continue;
    const part = message.parts.find(isOfTask);
    if (!part) continue;
    const parts = message.parts.with(message.parts.indexOf(part), mergeExecutionTaskIntoPart(part, task));
    return messages.with(index, { ...message, parts });
  }
  return messages;
}
