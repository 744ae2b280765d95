import {
  type BrowserRelayStatus,
  DEFAULT_RELAY_HOST,
  DEFAULT_RELAY_PORT,
  DEFAULT_RELAY_WS_PATH,
  type RelayAttachedTab,
  type RelayBrowserKind,
  type RelayConnectedBrowser,
} from '../../../shared/api/browser_relay_records';
import { isRecord, type JsonRecord, parseRecord } from '../../../shared/api/json_record';
import { finiteOrNull, isNonBlankText, numberOrNull, textOrNull } from '../../../shared/api/json_value';

const RELAY_STATES: readonly BrowserRelayStatus['state'][] = ['offline', 'listening', 'connected', 'error'];
const BROWSER_KINDS: readonly RelayBrowserKind[] = ['chrome', 'edge', 'arc', 'brave', 'chromium'];

const EVENT_NAMES: readonly unknown[] = [
  'browser.relay_updated',
  'browser_relay_updated',
  'BrowserRelayUpdated',
];
const EVENT_TYPES: readonly unknown[] = ['browser.relay_updated', 'browser_relay_updated'];

const trimmed = (value: unknown): string | undefined => (isNonBlankText(value) ? value.trim() : undefined);
const textOf = (value: unknown): string | undefined => textOrNull(value) ?? undefined;
const numberOf = (value: unknown): number | undefined => numberOrNull(value) ?? undefined;

function normalizeRelayState(value: unknown): BrowserRelayStatus['state'] {
  return RELAY_STATES.find((state) => state === value) ?? 'offline';
}

function normalizeBrowserKind(value: unknown): RelayBrowserKind {
  return BROWSER_KINDS.find((kind) => kind === value) ?? 'unknown';
}

/** Nothing for a browser that has no id. */
function normalizeConnectedBrowser(raw: unknown): RelayConnectedBrowser | undefined {
  if (!isRecord(raw)) return undefined;
  const connectionId = trimmed(raw.connectionId);
  const browserId = trimmed(raw.browserId) ?? connectionId;
  if (browserId === undefined) return undefined;
  return {
    browserId,
    connectionId,
    browserKind: normalizeBrowserKind(raw.browserKind),
    browserName: isNonBlankText(raw.browserName) ? raw.browserName : 'Chrome',
    userAgent: textOf(raw.userAgent),
    extensionVersion: textOf(raw.extensionVersion),
    capabilities: Array.isArray(raw.capabilities)
      ? raw.capabilities.filter((capability) => typeof capability === 'string')
      : undefined,
    connectedAt: numberOf(raw.connectedAt),
    lastSeenAt: numberOf(raw.lastSeenAt),
    attachedTabCount: finiteOrNull(raw.attachedTabCount) ?? finiteOrNull(raw.tabCount) ?? 0,
  };
}

function readTabId(value: unknown): number | undefined {
  const id = typeof value === 'string' && /^\s*\d+\s*$/.test(value) ? Number(value) : value;
  return typeof id === 'number' && Number.isInteger(id) && id > 0 ? id : undefined;
}

/** Nothing for a tab that has no id. */
function normalizeAttachedTab(raw: unknown): RelayAttachedTab | undefined {
  if (!isRecord(raw)) return undefined;
  const tabId = readTabId(raw.tabId);
  if (tabId === undefined) return undefined;
  const connectionId = trimmed(raw.connectionId);
  return {
    tabId,
    sessionId: textOf(raw.sessionId) || undefined,
    browserId: trimmed(raw.browserId) ?? connectionId ?? '',
    connectionId,
    browserKind: normalizeBrowserKind(raw.browserKind),
    browserName: textOf(raw.browserName) || undefined,
    title: textOf(raw.title) ?? '',
    url: textOf(raw.url) ?? '',
    faviconUrl: textOf(raw.faviconUrl),
    active: typeof raw.active === 'boolean' ? raw.active : undefined,
    attachedAt: numberOf(raw.attachedAt),
    debuggerAttached: raw.debuggerAttached !== false,
  };
}

/** The items that can be read. */
function normalizeList<Item>(raw: unknown, normalize: (item: unknown) => Item | undefined): Item[] {
  const items: unknown[] = Array.isArray(raw) ? raw : [];
  return items.map(normalize).filter((item) => item !== undefined);
}

export function normalizeRelayConnectionStatus(raw: unknown): BrowserRelayStatus | undefined {
  if (!isRecord(raw)) return undefined;
  const host = trimmed(raw.host) ?? DEFAULT_RELAY_HOST;
  const port = Number.isInteger(raw.port) && Number(raw.port) > 0 ? Number(raw.port) : DEFAULT_RELAY_PORT;
  return {
    state: normalizeRelayState(raw.state),
    listening: raw.listening === true,
    host,
    port,
    wsUrl: trimmed(raw.wsUrl) ?? `ws://${host}:${port}${DEFAULT_RELAY_WS_PATH}`,
    connectedBrowsers: normalizeList(raw.connectedBrowsers, normalizeConnectedBrowser),
    attachedTabs: normalizeList(raw.attachedTabs, normalizeAttachedTab),
    activeTabId: numberOrNull(raw.activeTabId),
    lastError: textOrNull(raw.lastError),
    updatedAt: numberOf(raw.updatedAt) ?? Date.now(),
  };
}

function isRelayEvent(name: string, payload: JsonRecord): boolean {
  if (EVENT_NAMES.includes(name)) return true;
  const type = [payload.eventType, payload.event, payload.topic].find((value) => typeof value === 'string');
  return name === 'ProjectEventChanged' && EVENT_TYPES.includes(type);
}

/** The relay's new state, when that is what one of the daemon's own events tells. */
export function adaptHubBrowserRelayEvent(
  eventName: string,
  payload: unknown,
): BrowserRelayStatus | undefined {
  if (!isRecord(payload) || !isRelayEvent(eventName, payload)) return undefined;
  if (typeof payload.payloadJson === 'string')
    return normalizeRelayConnectionStatus(parseRecord(payload.payloadJson));
  const inner = [payload.payload, payload.data, payload.status].find(isRecord);
  return normalizeRelayConnectionStatus(inner ?? payload);
}
