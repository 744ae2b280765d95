import { request } from './table_entry';

export const taskBridge = {
  listTasks: request<unknown, unknown>('desktop:task-list'),
  getTask: request<unknown, unknown>('desktop:task-get'),
};
