import type { NewMessage } from '../sessions/session_records';
import type { StoredTask } from '../tasks/task_store';

/** The end of a background task as events tell it, and history keeps it. */
export function describeTaskResult(task: StoredTask) {
  const artifacts = (task.result?.artifacts ?? []).flatMap(({ uri }) => uri ?? []);
  return { ...task, eventId: `result_${task.execId}`, artifacts };
}

/** The message from which clients learn how a call ended that had only started a task. */
export function taskResultMessage(task: StoredTask): NewMessage {
  const result = describeTaskResult(task);
  const event = { kind: 'event', source: 'execution', eventType: 'task.result', systemKind: 'execution' };
  return {
    id: result.eventId,
    turnId: task.turnId ?? '',
    role: 'system',
    content: '',
    status: 'completed',
    createdAtUnixMs: task.updatedAtUnixMs,
    metadataJson: JSON.stringify({ ...result, ...event }),
  };
}
