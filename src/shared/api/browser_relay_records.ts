export const DEFAULT_RELAY_HOST = '127.0.0.1';
export const DEFAULT_RELAY_PORT = 19_820;
export const MIN_RELAY_PORT = 1024;
export const MAX_RELAY_PORT = 65_535;
export const DEFAULT_RELAY_WS_PATH = '/relay/ws';

/** A browser of the user's own whose relay extension has connected. */
export interface ConnectedRelayBrowser {
  browserId: string;
  connectionId?: string;
  browserKind?: string;
  browserName?: string;
  userAgent?: string;
  extensionVersion?: string;
  capabilities?: string[];
  connectedAt?: string | number;
  lastSeenAt?: string | number;
  attachedTabCount?: number;
}

export interface AttachedRelayTab {
  tabId: number;
  browserId?: string;
  browserKind?: string;
  title?: string;
  url?: string;
  active?: boolean;
}

export interface BrowserRelayStatus {
  state: 'offline' | 'listening' | 'connected' | 'error';
  listening: boolean;
  host: string;
  port: number;
  wsUrl: string;
  connectedBrowsers: ConnectedRelayBrowser[];
  attachedTabs: AttachedRelayTab[];
  activeTabId: number | null;
  lastError: string | null;
  updatedAt?: string | number;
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

/** What the relay extension needs to connect. */
export interface BrowserRelayPairingInfo {
  host: string;
  port: number;
  wsUrl: string;
  pairToken: string;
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

export interface BrowserRelayTabResult {
  ok: boolean;
  error?: string | null;
}
