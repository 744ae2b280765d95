/*
 * Lets a window read the daemon's status or ask for a new attempt; both answer the same payload,
 * so one handler serves for either.
 */
import type { DaemonStatusPayload } from '../daemon_status';
import { request } from './table_entry';

export const connectionBridge = {
  getDaemonStatus: request<void, DaemonStatusPayload>('desktop:get-daemon-status', 'reads'),
  retryConnection: request<void, DaemonStatusPayload>('desktop:retry-connection', 'announced'),
};
