import type { MethodTable, RouteTable } from '../server/method_table';
import { optionalNumber, requiredText } from '../server/request_fields';

const DEFAULT_RELAY_PORT = 19820;

/** No agent of the stand-in drives a browser, and nothing relays to the user's own one. */
export const browserMethods: MethodTable = {
  GetBrowserSessionStatus: () => ({ running: false, url: '', title: '', updatedAtUnixMs: Date.now() }),
  ListBrowserTargets: () => ({ targets: [] }),
};

export const browserRoutes: RouteTable = {
  async 'POST /api/v1/browser/relay/reload'(_daemon, call) {
    const request = await call.json();
    requiredText(request, 'tokenSha256');
    return {
      state: 'offline',
      listening: false,
      host: '127.0.0.1',
      port: optionalNumber(request, 'port') ?? DEFAULT_RELAY_PORT,
      connectedBrowsers: [],
      attachedTabs: [],
      activeTabId: null,
      lastError: 'The stand-in daemon has no browser relay.',
      updatedAt: Date.now(),
    };
  },
};
