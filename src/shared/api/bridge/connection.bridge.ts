import { request } from './table_entry';

export const connectionBridge = {
  getDaemonStatus: request<void, unknown>('desktop:get-daemon-status'),
  retryConnection: request<void, unknown>('desktop:retry-connection'),
};
