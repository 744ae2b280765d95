import { PERF_HISTORY_BUCKET_MS, type PerfHistoryBucket } from '../../../../shared/api/perf_history';
import { DAY_MS } from '../../../../shared/durations';
import type { ChartRange } from '../../chart/chart_series';

const FUTURE_MS = 60_000;

export interface PerfPeriod {
  /** 0 is the beginning of all samples. */
  fromUnixMs: number;
  toUnixMs: number;
  /** The period runs up to the present, which moves on. */
  isLive: boolean;
}

export interface PerfSelection {
  buckets: PerfHistoryBucket[];
  /** Up to here records count, too. */
  endUnixMs: number;
  /** The stretch of time in the charts; that of a live period never runs far ahead of the present. */
  range: ChartRange;
}

/** The part of the history that belongs to a period. The buckets come in order. */
export function selectHistory(
  history: readonly PerfHistoryBucket[],
  { fromUnixMs, toUnixMs, isLive }: PerfPeriod,
  now: number,
): PerfSelection {
  const latest = history.at(-1)?.bucketStartUnixMs;
  const sampledUntil = latest === undefined ? 0 : latest + PERF_HISTORY_BUCKET_MS;
  const endUnixMs = isLive ? Math.max(toUnixMs, sampledUntil) : toUnixMs;
  const buckets = history.filter(({ bucketStartUnixMs: start }) => start >= fromUnixMs && start <= endUnixMs);
  const start = fromUnixMs || (buckets[0]?.bucketStartUnixMs ?? Math.max(0, endUnixMs - DAY_MS));
  const isAhead = isLive && latest !== undefined && endUnixMs - now > FUTURE_MS;
  return {
    buckets,
    endUnixMs,
    range: { fromUnixMs: start, toUnixMs: isAhead ? Math.max(now, sampledUntil) : endUnixMs },
  };
}
