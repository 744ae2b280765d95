/*
 * Lists the spaces over HTTP and creates or renames one, by handing two fields of the request on
 * to the store's `ensure`.
 */
import { requiredName, requiredText } from '../common/request_fields';
import type { RecordRouteTable } from '../wire/method_table';
import type { SpaceStore } from './space_store';

export const spaceRoutes: RecordRouteTable<{ spaces: SpaceStore }> = {
  'GET /api/v1/space/list': (daemon) => ({ spaces: daemon.spaces.list() }),

  'POST /api/v1/space/ensure': (daemon, request) =>
    daemon.spaces.ensure(requiredText(request, 'spaceId'), requiredName(request, 'name')),
};
