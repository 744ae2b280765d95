/*
 * Describes the two daemon-served requests that read tasks, one for a list and one for a single
 * task.
 */
import type { ExecutionTaskItem, TaskInput, TaskList, TaskListQuery } from '../task_records';
import { byDaemon, relayedRequest } from './table_entry';

/**
 * Both are `reads`, so asking them never makes other windows read again; changes arrive through
 * onTaskEvent.
 */
export const taskBridge = {
  listTasks: byDaemon(relayedRequest<TaskListQuery, TaskList>('desktop:task-list', 'reads')),
  getTask: byDaemon(relayedRequest<TaskInput, ExecutionTaskItem>('desktop:task-get', 'reads')),
};
