/*
 * Declares general calls of a window to its host: logging, closing, the daemon's details and
 * restart, and the state of browser sessions.
 */
import type { BrowserSessionStatus, BrowserTabTooltipPayload } from '../browser_records';
import type { DaemonInfo } from '../daemon_status';
import { packedRequest, relayedRequest, request } from './table_entry';

/** One line of the interface for the host's log. */
export interface LogEntry {
  /**
   * Any string passes the type; no list of levels limits it here.
   */
  level: string;
  scope: string;
  message: string;
  meta?: unknown;
}

/**
 * `log` takes its parts one after another and packs them into one `LogEntry`: `log('warn', 'chat',
 * 'late')` becomes an object with these three and a `meta` that is undefined. `closeWindow` names
 * no window, so the receiver has to find out which one asked.
 */
export const mainBridge = {
  log: packedRequest<[level: string, scope: string, message: string, meta?: unknown], LogEntry, void>(
    'desktop:log',
    'own',
    (level, scope, message, meta) => ({ level, scope, message, meta }),
  ),
  getDaemonInfo: request<void, DaemonInfo>('desktop:get-daemon-info', 'reads'),
  closeWindow: request<void, void>('desktop:window-close', 'own'),
  /** Whether every window found its way to the new daemon. */
  restartDaemon: request<void, boolean>('desktop:restart-daemon', 'announced'),
  getBrowserSessionStatus: relayedRequest<void, BrowserSessionStatus>(
    'desktop:browser-session-status',
    'reads',
  ),
  listBrowserTargets: relayedRequest<void, BrowserSessionStatus[]>('desktop:browser-list-targets', 'reads'),
  inAppBrowserSetTabTooltip: request<BrowserTabTooltipPayload, void>('desktop:browser-tab-tooltip', 'own'),
};
