import type { RouteTable } from '../server/method_table';

export const spaceRoutes: RouteTable = {
  'GET /api/v1/space/list': (daemon) => ({ spaces: daemon.spaces.list() }),
};
