import type { ExecutionTask, TaskInput, TaskList, TaskListQuery } from '../task_records';
import { relayedRequest } from './table_entry';

export const taskBridge = {
  listTasks: relayedRequest<TaskListQuery, TaskList>('desktop:task-list'),
  getTask: relayedRequest<TaskInput, ExecutionTask>('desktop:task-get'),
};
