/*
 * Answers the stored tasks, latest first and narrowed by space and status, or a single one by its
 * execution id.
 */
import { optionalText, requestedCount, requiredText } from '../common/request_fields';
import type { RecordRouteTable } from '../wire/method_table';
import type { TaskStore } from './task_store';

export const taskRoutes: RecordRouteTable<{ tasks: TaskStore }> = {
  'GET /api/v1/tasks'(daemon, request) {
    const spaceId = optionalText(request, 'spaceId');
    const status = optionalText(request, 'status');
    const items = daemon.tasks
      .list()
      .filter((task) => spaceId === null || task.spaceId === spaceId)
      .filter((task) => status === null || task.status === status);
    // Cut after the filters, so that the count is one of matching tasks.
    return { items: items.slice(0, requestedCount(request)) };
  },

  'GET /api/v1/tasks/get': (daemon, request) => daemon.tasks.require(requiredText(request, 'execId')),
};
