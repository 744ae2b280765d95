import type { RecordRouteTable } from '../server/method_table';
import { requiredText } from '../server/request_fields';

export const spaceRoutes: RecordRouteTable = {
  'GET /api/v1/space/list': (daemon) => ({ spaces: daemon.spaces.list() }),

  'POST /api/v1/space/ensure': (daemon, request) =>
    daemon.spaces.ensure(requiredText(request, 'spaceId'), requiredText(request, 'name')),
};
