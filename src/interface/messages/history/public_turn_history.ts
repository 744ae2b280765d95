/*
 * Maps the daemon's stored messages to the timeline's in one pass, after two sweeps that collect
 * the ids of listed calls and the results of tool messages. With these a result can be shown
 * inside its call, whichever of the two is stored first, and its own message is left out. The end
 * of a task is applied to the messages built so far or else added as a notice, so there the order
 * of the records matters.
 */
import { isRecord, parseRecord } from '../../../shared/api/json_record';
import { isNonBlankText, numberOrNull, textOrNull } from '../../../shared/api/json_value';
import { applyExecutionTaskToMessages } from '../executions/execution_parts';
import { parseExecutionTaskEvent } from '../executions/execution_records';
import { extractOriginSource } from '../executions/origin_source';
import { buildTaskResultMessage, hasNotice, parseTaskResultMessage } from '../executions/task_result_notice';
import { type ChatMessage, type MessageStatus, makeChatMessage } from '../records/chat_message';
import { toIsoTime } from '../records/iso_time';
import { type HistoryMessage, metadataTextOf } from './history_message';
import { buildRecordParts } from './record_parts';
import { isCheckpointMessage, listedCallsOf, readStoredRecord, type StoredRecord } from './stored_record';
import { cutToolText, type StoredToolResult, type ToolResultIndex } from './tool_results';

/** The id that a stored message has in the timeline. */
export function historyMessageId({ id, messageId }: HistoryMessage, idKey: string, index: number): string {
  // With `||` an empty id falls through like a missing one. `mapSessionHistoryToMessages` finds
  // its completions by ids from this function, so a change here must hold for both callers.
  return textOrNull(id) || textOrNull(messageId) || `hist_${idKey}_${index}`;
}

/**
 * The timeline's messages from the daemon's stored ones. What has no id is named by `idKey` and its place,
 * counted from `indexOffset`.
 */
export function mapPublicTurnHistory(
  records: readonly HistoryMessage[],
  idKey: string,
  indexOffset = 0,
): ChatMessage[] {
  const known = records.filter(isRecord);
  const listedCallIds = new Set(known.flatMap((record) => listedCallsOf(record).map(({ callId }) => callId)));
  const toolResults = indexToolResults(known);
  let messages: ChatMessage[] = [];
  // Set by the first record that is neither malformed nor a checkpoint. Without such a record an
  // empty outcome is expected and gives no warning.
  let hasInput = false;

  // Runs over the unfiltered list, so that skipped records still count in the places from which
  // ids are made.
  for (const [position, record] of records.entries()) {
    if (!isRecord(record) || isCheckpointMessage(record)) continue;
    hasInput = true;
    const index = indexOffset + position;
    const taskResult = parseTaskResultMessage(record);
    if (taskResult) {
      const task = parseExecutionTaskEvent(parseRecord(metadataTextOf(record)));
      const merged = task ? applyExecutionTaskToMessages(messages, task) : messages;
      // The same array coming back is taken to mean that no message took up the task. A changed
      // one is copied, because later rounds push to it.
      if (merged !== messages) messages = [...merged];
      else if (!task || !hasNotice(messages, task)) {
        const notice = buildTaskResultMessage(idKey, index, record, taskResult);
        messages.push({ ...notice, ...(task && { task }) });
      }
      continue;
    }
    const stored = readStoredRecord(record);
    const isFolded = stored.role === 'tool' && listedCallIds.has(textOrNull(record.toolCallId) ?? '');
    // The call's part can take the result from `toolResults`, so a message of its own would show
    // it twice.
    if (isFolded) continue;
    const id = historyMessageId(record, idKey, index);
    messages.push(buildMessage(stored, id, buildRecordParts(stored, id, toolResults)));
  }

  if (hasInput && messages.length === 0) {
    // Chinese, as support searches logs for this line.
    console.warn('[mapPublicTurnHistory] 输入非空但映射后输出为空，怀疑映射丢消息:', {
      inputLength: records.length,
      historyMessages: records,
    });
  }
  return messages;
}

function indexToolResults(records: readonly HistoryMessage[]): ToolResultIndex {
  const results = new Map<string, StoredToolResult>();
  for (const { role, toolCallId, content, isError } of records) {
    if (role !== 'tool' || typeof toolCallId !== 'string' || toolCallId === '') continue;
    // Content that is no text is kept as an empty result, which still marks the call as answered.
    const { text, truncated } = cutToolText(textOrNull(content) ?? '');
    // A later result with the same call id replaces the earlier one.
    results.set(toolCallId, { content: text, isError: isError === true, truncated });
  }
  return results;
}

function buildMessage(stored: StoredRecord, id: string, parts: ChatMessage['parts']): ChatMessage {
  const { message, role, memberId } = stored;
  const status = textOrNull(message.status);
  const inputMode = inputModeOf(stored);
  const origin = extractOriginSource(message);
  // The member fields hang together on `memberId`: without it they are null or undefined, with it
  // a blank name falls back to the id and a missing status to `unknown`. For the time, a blank
  // `createdAt` gives way to the Unix milliseconds.
  return makeChatMessage({
    id,
    role,
    parts,
    createdAt: textOrNull(message.createdAt)?.trim() || toIsoTime(message.createdAtUnixMs),
    status: statusOf(stored),
    agentRole: memberId === null ? undefined : 'subagent',
    memberId,
    memberName: memberId === null ? null : isNonBlankText(message.memberName) ? message.memberName : memberId,
    memberStatus: memberId === null ? null : (status ?? 'unknown'),
    instruction: textOrNull(message.instruction),
    completeness: message.completeness ?? null,
    taskIndex: message.taskIndex ?? null,
    servingProvider: textOrNull(message.servingProvider),
    servingModelId: textOrNull(message.servingModelId),
    inputMode,
    source: textOrNull(message.source) ?? (inputMode === 'steer' ? 'user' : undefined),
    turnId: textOrNull(message.turnId),
    originSourceType: origin?.type,
    originSourceId: origin?.id,
    seq: numberOrNull(message.seq) ?? undefined,
    steerId: textOrNull(message.steerId) ?? undefined,
  });
}

function inputModeOf({ message, hasSteerPrefix }: StoredRecord): ChatMessage['inputMode'] {
  const { inputMode } = message;
  // A stored mode wins over the prefix in the text, which counts when the mode is missing or
  // unknown.
  if (inputMode === 'start' || inputMode === 'steer' || inputMode === 'queue') return inputMode;
  return hasSteerPrefix ? 'steer' : undefined;
}

function statusOf(stored: StoredRecord): MessageStatus {
  const { message, memberId, isCanceledOrFailed, isStreaming } = stored;
  // A member's canceled message counts as complete, while the same status without a member is an
  // error below.
  if (memberId !== null)
    return message.status === 'failed' || message.isError === true ? 'error' : 'complete';
  // Asked before streaming, so a stopped turn is not shown as one that still grows.
  if (isCanceledOrFailed) return 'error';
  return isStreaming ? 'streaming' : 'complete';
}
