/*
 * Turns single measurements into records that each cover one stretch of time. The daemon and
 * process functions take the latest record with a new sample and return a fresh record, raising
 * its figures when both belong to the same stretch and starting over otherwise. Merging instead
 * changes the map it is given, where parts of different kinds meet under one start time. Nothing
 * is remembered here between calls, so the caller has to pass the latest record back in.
 */
import {
  PERF_HISTORY_VERSION,
  type PerfDaemonBucket,
  type PerfHistoryBucket,
  type PerfProcessBucket,
  type PerfProcessFigures,
  perfHistoryBucketStart,
} from '../../../../shared/api/perf_history';
import type { ProcessMetricsEntry, ProcessMetricsSnapshot } from '../../../../shared/api/process_metrics';
import { roundTo } from '../monitor/frame_baseline';

export type PerfBucketPart = Pick<PerfHistoryBucket, 'frame' | 'daemon' | 'process'>;

/** Adds a part to the bucket of its time; of each kind of part the later one holds. */
export function mergeBucket(
  buckets: Map<number, PerfHistoryBucket>,
  bucketStartUnixMs: number,
  part: PerfBucketPart,
): void {
  const known = buckets.get(bucketStartUnixMs);
  // The part is spread last, so it replaces its own kind whole, even with a lower figure, while
  // the other kinds stay. A bucket with a frame and a daemon maximum of 7 that gets a daemon
  // maximum of 5 keeps the frame and ends at 5.
  buckets.set(bucketStartUnixMs, { version: PERF_HISTORY_VERSION, bucketStartUnixMs, ...known, ...part });
}

/** The part of the same stretch of time; of an earlier one nothing is taken over. */
const ofSameTime = <Part extends { bucketStartUnixMs: number }>(part: Part | undefined, start: number) =>
  part?.bucketStartUnixMs === start ? part : undefined;

export function addDaemonBucketSample(
  latest: PerfDaemonBucket | undefined,
  durationMs: number,
  isDegraded: boolean,
  now: number,
): PerfDaemonBucket {
  const bucketStartUnixMs = perfHistoryBucketStart(now);
  const known = ofSameTime(latest, bucketStartUnixMs);
  // After 40 ms, a call of 12 ms in the same stretch leaves 40, and one degraded call marks the
  // whole stretch.
  return {
    bucketStartUnixMs,
    maxDurationMs: Math.max(known?.maxDurationMs ?? 0, durationMs),
    degraded: isDegraded || known?.degraded === true,
  };
}

function addEntry(
  known: PerfProcessFigures | undefined,
  entry: ProcessMetricsEntry,
  isDegraded: boolean,
): PerfProcessFigures {
  const { pid, type: processType, serviceName, cpuPercent, idleWakeupsPerSecond } = entry;
  // Each maximum is taken by itself, so the CPU and memory peaks may stem from different samples.
  // 1536 KB count as 1.5 MB.
  return {
    pid,
    processType,
    serviceName,
    cpuPercent: Math.max(known?.cpuPercent ?? 0, cpuPercent),
    idleWakeupsPerSecond: Math.max(known?.idleWakeupsPerSecond ?? 0, idleWakeupsPerSecond),
    memoryMb: Math.max(known?.memoryMb ?? 0, roundTo(entry.workingSetKb / 1024, 1)),
    degraded: isDegraded || known?.degraded === true,
  };
}

/** Keeps the highest figures of each process. */
export function addProcessBucketSample(
  latest: PerfProcessBucket | undefined,
  { sampledAtUnixMs, entries }: ProcessMetricsSnapshot,
  degradedPids: ReadonlySet<number>,
): PerfProcessBucket {
  const bucketStartUnixMs = perfHistoryBucketStart(sampledAtUnixMs);
  // Starting from the known processes keeps one that has ended since: it is missing from the new
  // entries, but its peaks stay until the stretch is over.
  const processes = new Map(
    ofSameTime(latest, bucketStartUnixMs)?.processes.map((figures) => [figures.pid, figures]),
  );
  for (const entry of entries) {
    processes.set(entry.pid, addEntry(processes.get(entry.pid), entry, degradedPids.has(entry.pid)));
  }
  return { bucketStartUnixMs, processes: [...processes.values()] };
}
