/*
 * Answers the calls about browsers and the browser relay with fixed, empty states, since nothing
 * here drives a browser. The one thing that lasts between calls is the relay port: a reload stores
 * it, and later status answers repeat it for as long as the process lives.
 */
import { inSystemLanguage, type Wording } from '../common/language';
import { optionalNumber, requiredText } from '../common/request_fields';
import type { MethodTable, RouteTable } from '../wire/method_table';

const DEFAULT_RELAY_PORT = 19820;

/** No agent of the stand-in drives a browser, and nothing relays to the user's own one. */
export const browserMethods: MethodTable = {
  GetBrowserSessionStatus: () => ({ running: false, url: '', title: '', updatedAtUnixMs: Date.now() }),
  ListBrowserTargets: () => ({ targets: [] }),
};

const noRelay: Wording = {
  zh: '替身守护进程没有浏览器中继。',
  en: 'The stand-in daemon has no browser relay.',
};
/** As the application has set it last. */
let relayPort = DEFAULT_RELAY_PORT;

const describeRelay = () => ({
  state: 'offline',
  listening: false,
  host: '127.0.0.1',
  port: relayPort,
  connectedBrowsers: [],
  attachedTabs: [],
  activeTabId: null,
  lastError: inSystemLanguage(noRelay),
  updatedAt: Date.now(),
});
/**
 * The refusal is an ordinary answer with `ok: false`; nothing is thrown.
 */
const refuseTab = () => ({ ok: false, error: inSystemLanguage(noRelay) });

export const browserRoutes: RouteTable = {
  'GET /api/v1/browser/relay/status': describeRelay,
  async 'POST /api/v1/browser/relay/reload'(_daemon, call) {
    const request = await call.json();
    requiredText(request, 'tokenSha256');
    // A reload that names no port goes back to 19820, even if an earlier one had set another.
    relayPort = optionalNumber(request, 'port') ?? DEFAULT_RELAY_PORT;
    return describeRelay();
  },
  'POST /api/v1/browser/relay/tabs/activate': refuseTab,
  'POST /api/v1/browser/relay/tabs/detach': refuseTab,
};
