/** The performance history keeps one record for each bucket of time. */
export const PERF_HISTORY_BUCKET_MS = 10_000;
/** 30 days. */
export const MAX_PERF_HISTORY_BUCKETS = 259_200;
export const PERF_HISTORY_VERSION = 1;

export function perfHistoryBucketStart(timeMs: number): number {
  return Math.floor(timeMs / PERF_HISTORY_BUCKET_MS) * PERF_HISTORY_BUCKET_MS;
}
