import {
  type BrowserRelayPairingInfo,
  type BrowserRelayStatus,
  DEFAULT_RELAY_HOST,
  DEFAULT_RELAY_PORT,
  DEFAULT_RELAY_WS_PATH,
  MAX_RELAY_PORT,
  MIN_RELAY_PORT,
} from './browser_relay_records';

export function validateRelayPort(port: number): boolean {
  return Number.isInteger(port) && port >= MIN_RELAY_PORT && port <= MAX_RELAY_PORT;
}

/** The address to which the relay extension connects; an unusable port or host gives way to the default. */
export function buildRelayWsUrl(port = DEFAULT_RELAY_PORT, host = DEFAULT_RELAY_HOST): string {
  const usablePort = validateRelayPort(port) ? port : DEFAULT_RELAY_PORT;
  return `ws://${host.trim() || DEFAULT_RELAY_HOST}:${usablePort}${DEFAULT_RELAY_WS_PATH}`;
}

/** The text that the user pastes into the relay extension. */
export function formatRelayPairingText(info: Partial<Omit<BrowserRelayPairingInfo, 'pairingText'>>): string {
  const { host, port, wsUrl, pairToken } = info;
  return JSON.stringify({ host, port, wsUrl, pairToken }, null, 2);
}

export function createEmptyRelayStatus(
  port = DEFAULT_RELAY_PORT,
  host = DEFAULT_RELAY_HOST,
): BrowserRelayStatus {
  return {
    state: 'offline',
    listening: false,
    host,
    port,
    wsUrl: buildRelayWsUrl(port, host),
    connectedBrowsers: [],
    attachedTabs: [],
    activeTabId: null,
    lastError: null,
  };
}
