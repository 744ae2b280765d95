import { request } from './table_entry';

export const perfBridge = {
  getProcessMetrics: request<void, unknown>('perf:process-metrics'),
  appendPerfHistoryBatch: request<unknown, unknown>('perf:history-append'),
  readPerfHistory: request<unknown, unknown>('perf:history-read'),
};
