/*
 * Offers the task and feedback requests of the bridge to the interface. Task lists go through a
 * shared table, so equal queries get one answer while it is read and for a second after; the other
 * requests don't use that table.
 */
import type { TaskList, TaskListQuery, ToolFeedback } from '../../shared/api/task_records';
import {
  listenerOperation,
  memberUnavailable,
  refusal,
  requestOperation,
  requireRequest,
} from './bridge_operation';
import { createSharedResults, requestCacheKey, withSingleFlightCache } from './shared_reads';

const taskLists = createSharedResults<TaskList>();

export async function listTasks(filter: TaskListQuery = {}): Promise<TaskList> {
  // The copy is shallow. A member set to `undefined` counts in the key: `{}` and `{ spaceId:
  // undefined }` are read separately.
  const query = { ...filter };
  return withSingleFlightCache(taskLists, requestCacheKey('listTasks', query), () =>
    requireRequest('listTasks', memberUnavailable)(query),
  );
}

export const getTask = requestOperation('getTask', memberUnavailable);
export const onTaskEvent = listenerOperation('onTaskEvent');

export async function listFeedback(limit?: number): Promise<ToolFeedback[]> {
  const list = requireRequest('listFeedback', refusal('Feedback listing is unavailable on this daemon.'));
  // A limit of 0 counts as none, and the request then goes out without an argument.
  return limit ? list({ limit }) : list();
}

export const resolveFeedback = requestOperation(
  'resolveFeedback',
  refusal('Feedback resolution is unavailable on this daemon.'),
);
