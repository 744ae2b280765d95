/*
 * Describes the requests that read process metrics and that append to and read back a performance
 * history, on channels with the prefix `perf:`.
 */
import type {
  PerfHistoryAppendRequest,
  PerfHistoryReadRequest,
  PerfHistoryReadResult,
} from '../perf_history';
import type { ProcessMetricsSnapshot } from '../process_metrics';
import { request } from './table_entry';

/**
 * The channel `perf:process-metrics` also names the push behind onProcessMetrics, so a rename here
 * has to be made there too. Appending is `own`, hence it makes no window read again, and
 * readPerfHistory may be called without a payload.
 */
export const perfBridge = {
  getProcessMetrics: request<void, ProcessMetricsSnapshot>('perf:process-metrics', 'reads'),
  appendPerfHistoryBatch: request<PerfHistoryAppendRequest, void>('perf:history-append', 'own'),
  readPerfHistory: request<PerfHistoryReadRequest | undefined, PerfHistoryReadResult>(
    'perf:history-read',
    'reads',
  ),
};
