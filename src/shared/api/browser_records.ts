import type { BrowserProxyInfo } from './browser_tabs';

/** The browser session of an agent, as the daemon reports it. */
export interface BrowserSessionStatus {
  running?: boolean;
  url?: string | null;
  title?: string | null;
  tabId?: string | null;
  proxyLabel?: string | null;
  profilePath?: string;
  passkeySupported?: boolean;
  driver?: string;
  connectionId?: string;
  browserName?: string;
  loading?: boolean | null;
  sessionId?: string | null;
  timeline?: unknown[] | null;
  updatedAtUnixMs?: number;
}

export interface BrowserTabTooltipPayload {
  visible: boolean;
  offsetX?: number;
  title?: string;
  url?: string;
}

export interface BrowserNewTabInput {
  url?: string;
  /** `direct`, a preset's id or name, or a proxy address; empty for the default. */
  proxy?: string | null;
}

export interface BrowserOpenTabInput extends BrowserNewTabInput {
  /** Opens another tab even when one shows the same address. */
  newTab?: boolean;
  /** Leaves the window on its screen. */
  stayOnCurrentRoute?: boolean;
}

export interface BrowserReopenTabInput {
  tabId: string;
  proxy?: string | null;
  closeOriginal?: boolean;
}

export interface BrowserTabOpResult {
  /** Empty when no tab was opened. */
  tabId: string;
  url?: string;
  proxy?: BrowserProxyInfo;
  error?: string;
}

export interface BrowserTabsBounds {
  x: number;
  y: number;
  width: number;
  height: number;
}

export const PROXY_SCHEMES = ['http', 'https', 'socks5', 'socks5h'] as const;
export type BrowserProxyScheme = (typeof PROXY_SCHEMES)[number];

/** The password stays in the host. */
export interface BrowserProxyPresetDto {
  id: string;
  name: string;
  scheme: BrowserProxyScheme;
  host: string;
  port: number;
  hasPassword: boolean;
  username?: string;
  bypassRules?: string;
}

export interface BrowserProxySettings {
  presets: BrowserProxyPresetDto[];
  defaultPresetId: string | null;
}

export interface BrowserProxyPresetInput {
  /** Without one a new preset is made. */
  id?: string;
  name: string;
  scheme: BrowserProxyScheme;
  host: string;
  port: number;
  username?: string;
  /** Absent keeps the stored one, empty removes it. */
  password?: string;
  bypassRules?: string;
}

export interface InAppBrowserExtension {
  id: string;
  storageId: string;
  name: string;
  version: string;
  path: string;
  loaded: boolean;
}

export interface InAppBrowserExtensionsResult {
  ok: boolean;
  extensions: InAppBrowserExtension[];
  error?: string | null;
  /** The user closed the chooser. */
  canceled?: boolean;
}

export interface BrowserExtensionInstallInput {
  kind?: 'directory' | 'archive';
  /** Without one the host shows a chooser. */
  sourcePath?: string;
}
