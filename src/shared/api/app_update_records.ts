export interface AppUpdateClientInfo {
  /** The version in use: that of an installed interface, else the application's. */
  version: string;
  versionSource: 'package.json' | 'application';
  platform: string;
  arch: string;
  /** Names the package for this machine: platform and architecture. */
  packageKey: string;
  /** A newer version that was installed and didn't start. */
  failedVersion?: string;
  /** The last check's result, for windows that didn't hear of it. */
  available?: AppUpdateCheckResult;
  /** The version whose parts lie ready. */
  downloadedVersion?: string;
}

export interface AppUpdatePrefs {
  baseUrl: string;
  channel: 'stable' | 'beta';
  checkOnStartup: boolean;
  periodicCheckEnabled: boolean;
  autoCheckInterval: 'hourly' | 'every_4h' | 'daily';
  unattendedAutoUpdate: boolean;
}

export type AppUpdateApplyStrategy = 'hot_reload' | 'daemon_reload' | 'full_restart';

interface AppUpdateRoute {
  /** Only the changed parts, or the whole package. */
  mode?: 'delta' | 'blockmap';
  deltaSize?: number;
  /** The parts that a delta replaces. */
  deltaComponents?: Record<string, boolean>;
  restartRequired?: boolean;
  applyStrategy?: AppUpdateApplyStrategy;
}

export interface AppUpdateCheckResult extends AppUpdateRoute {
  status: 'up-to-date' | 'available' | 'error';
  currentVersion: string;
  remoteVersion: string | null;
  channel: string;
  manifestUrl: string | null;
  publishedAt: string | null;
  notes: { 'zh-CN'?: string; en?: string } | null;
  artifact: { url: string; sha256: string; size: number } | null;
  errorCode: 'network' | 'http' | 'invalid-json' | 'invalid-manifest' | 'unconfigured' | 'no-platform' | null;
  errorMessage: string | null;
}

export interface AppUpdateDownloadResult {
  status: 'ok' | 'error';
  filePath: string | null;
  sha256: string | null;
  bytes: number | null;
  /** The file manager shows the package. */
  revealed: boolean;
  errorCode: 'checksum-mismatch' | 'network' | 'http' | 'invalid-manifest' | null;
  errorMessage: string | null;
}

export interface AppUpdateDownloadProgress {
  bytesDownloaded: number;
  totalBytes: number;
  percent: number;
}

/** The changed parts lie ready. */
export interface AppUpdateDownloadedEvent {
  version: string;
  mode: 'delta';
  stagingDir: string;
}

export interface AppUpdateAvailableEvent extends AppUpdateRoute {
  version: string;
  releaseDate?: string;
}

export interface AppUpdateApplyResult {
  success: boolean;
  restarted: boolean;
  version: string;
  strategy: AppUpdateApplyStrategy;
  error?: string;
}
