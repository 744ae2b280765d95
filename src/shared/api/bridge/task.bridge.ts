import type { ExecutionTaskItem, TaskInput, TaskList, TaskListQuery } from '../task_records';
import { byDaemon, relayedRequest } from './table_entry';

export const taskBridge = {
  listTasks: byDaemon(relayedRequest<TaskListQuery, TaskList>('desktop:task-list')),
  getTask: byDaemon(relayedRequest<TaskInput, ExecutionTaskItem>('desktop:task-get')),
};
