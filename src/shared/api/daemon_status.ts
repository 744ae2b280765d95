export type DaemonConnectionState = 'connecting' | 'connected' | 'reconnecting' | 'disconnected' | 'error';

export interface DaemonInfo {
  daemonVersion: string;
  platform: string;
  processArchitecture: string;
  startedAtUnixMs: number;
}

export interface DaemonStatusPayload {
  state: DaemonConnectionState;
  daemonUrl: string;
  /** A text for the user in the window's language. */
  error: string | null;
  daemonInfo: DaemonInfo | null;
  /** The data directory as shown, the home folder as "~". */
  dataDir?: string;
}
