import { isRecord } from '../../../shared/api/json_record';
import { textOrNull } from '../../../shared/api/json_value';
import { applyExecutionTaskToMessages } from '../executions/execution_parts';
import { parseExecutionTaskEvent } from '../executions/execution_records';
import { buildTaskResultMessage, hasNotice, readTaskResult } from '../executions/task_result_notice';
import type { ChatMessage } from '../records/chat_message';
import { isoTimeOr, type Scene } from './scene';

/** Brings an execution's news to its tool call; the end of one whose call is not in sight becomes a notice. */
export function applyTaskEvent({ messages, event, sessionId }: Scene): readonly ChatMessage[] {
  const { eventType, turnId, ordinal } = event;
  const payload = isRecord(event.metadata) ? event.metadata : event;
  const task = parseExecutionTaskEvent({ ...event, ...payload, eventType, sessionId, turnId });
  const merged = task ? applyExecutionTaskToMessages(messages, task) : messages;
  if (merged !== messages || eventType === 'task.updated' || eventType === 'execution.updated') return merged;

  const id = textOrNull(payload.eventId) ?? `task_result_${turnId}_${ordinal}`;
  // An event has all its fields, most of them without a value.
  const told = Object.entries(payload).filter(([, value]) => value !== null);
  const result = readTaskResult(
    { kind: 'event', source: 'execution', eventType, systemKind: 'execution', ...Object.fromEntries(told) },
    id,
  );
  if (!result) return messages;
  const notice = buildTaskResultMessage(turnId || 'live', ordinal, { id, turnId }, result);
  if (messages.some((message) => message.id === notice.id) || (task && hasNotice(messages, task)))
    return messages;
  return [...messages, { ...notice, ...(task && { task }), createdAt: isoTimeOr(event.timestampUnixMs) }];
}
