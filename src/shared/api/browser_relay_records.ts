/**
 * Gives the defaults of the relay and the records that describe its state, its settings and what
 * is asked of it. Host, port and path go into the address that `buildRelayWsUrl` makes. A status
 * lists browsers and tabs side by side instead of nesting them, so a tab names its browser by
 * `browserId`. The configuration holds the token masked, whereas the pairing info carries
 * `pairToken` itself.
 */
export const DEFAULT_RELAY_HOST = '127.0.0.1';
export const DEFAULT_RELAY_PORT = 19_820;
/**
 * Both bounds are usable: `validateRelayPort` accepts 1024 and 65535, while 1023 or 65536 makes
 * `buildRelayWsUrl` fall back to 19820.
 */
export const MIN_RELAY_PORT = 1024;
export const MAX_RELAY_PORT = 65_535;
export const DEFAULT_RELAY_WS_PATH = '/relay/ws';

export type RelayBrowserKind = 'chrome' | 'edge' | 'arc' | 'brave' | 'chromium' | 'unknown';

/** A browser of the user's own whose relay extension has connected. */
export interface RelayConnectedBrowser {
  browserId: string;
  connectionId?: string;
  browserKind: RelayBrowserKind;
  browserName: string;
  userAgent?: string;
  extensionVersion?: string;
  capabilities?: string[];
  connectedAt?: number;
  lastSeenAt?: number;
  attachedTabCount: number;
}

/** A tab in such a browser that agents may use. */
export interface RelayAttachedTab {
  tabId: number;
  sessionId?: string;
  browserId: string;
  connectionId?: string;
  browserKind: RelayBrowserKind;
  browserName?: string;
  title: string;
  url: string;
  faviconUrl?: string;
  active?: boolean;
  attachedAt?: number;
  debuggerAttached: boolean;
}

export interface BrowserRelayStatus {
  state: 'offline' | 'listening' | 'connected' | 'error';
  listening: boolean;
  host: string;
  port: number;
  wsUrl: string;
  connectedBrowsers: RelayConnectedBrowser[];
  attachedTabs: RelayAttachedTab[];
  /**
   * Null as long as no tab is active, as in the status that `createEmptyRelayStatus` makes.
   */
  activeTabId: number | null;
  lastError: string | null;
  /** Absent in a status that nobody reported. */
  updatedAt?: number;
}

export interface BrowserRelayConfig {
  host: string;
  port: number;
  wsUrl: string;
  tokenConfigured: boolean;
  tokenMasked: string;
  tokenUpdatedAt: string | null;
  /** The system's keychain seals the stored token. */
  encrypted: boolean;
  defaultExportDir: string;
  lastExportDir: string | null;
  lastExportedAt: string | null;
  extensionVersion: string | null;
}

/** The address and token with which the relay extension connects. */
export interface BrowserRelayPairingInfo {
  host: string;
  port: number;
  wsUrl: string;
  pairToken: string;
  /**
   * `formatRelayPairingText` takes the info without this member and writes the other four as JSON;
   * one that is undefined drops out of the text.
   */
  pairingText: string;
}

export interface BrowserRelayExportInput {
  targetDir?: string;
  chooseDirectory?: boolean;
  overwrite?: boolean;
}

export interface BrowserRelayExportResult {
  ok: boolean;
  sourceDir: string;
  targetDir: string;
  extensionName?: string;
  extensionVersion?: string;
  copiedFiles: string[];
  exportedAt: string;
  error?: string | null;
}

export interface BrowserRelayTabInput {
  tabId?: number;
  connectionId?: string;
  browserId?: string;
}

export interface BrowserRelayDetachInput extends BrowserRelayTabInput {
  all?: boolean;
}

export interface RelayActionResult {
  ok: boolean;
  error?: string | null;
}
