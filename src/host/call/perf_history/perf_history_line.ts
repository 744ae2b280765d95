/*
 * Turns an unknown value into a bucket built field by field, or into undefined, and lays two
 * buckets of the same time over each other. The version and the start are checked first; each part
 * present then goes to its own parser together with that start, so a part's own start is never
 * read. A single faulty part rejects the whole bucket. Fields that no parser names are lost, and
 * the input stays unchanged.
 */
import { isRecord, type JsonRecord } from '../../../shared/api/json_record';
import {
  type FrameTier,
  frameTierOf,
  PERF_HISTORY_BUCKET_MS,
  PERF_HISTORY_VERSION,
  type PerfDaemonBucket,
  type PerfFrameBucket,
  type PerfHistoryBucket,
  type PerfProcessBucket,
  type PerfProcessFigures,
} from '../../../shared/api/perf_history';

const tiers: readonly unknown[] = ['none', 'yellow', 'orange', 'red'] satisfies FrameTier[];
const isTier = (value: unknown): value is FrameTier => tiers.includes(value);
/**
 * Number.isFinite converts nothing, so '5', null, NaN and Infinity all fail.
 */
const isNumber = (value: unknown): value is number => Number.isFinite(value);
/**
 * A missing or faulty count becomes 0 instead of rejecting the frame; 9.6 becomes 10 and -3
 * becomes 0.
 */
const countOf = (value: unknown): number => (isNumber(value) ? Math.max(0, Math.round(value)) : 0);

/** A bucket as a window or a line of the file gives it; nothing when any part of it is wrong. */
export function parsePerfHistoryLine(value: unknown): PerfHistoryBucket | undefined {
  if (!isRecord(value) || value.version !== PERF_HISTORY_VERSION) return undefined;
  const { bucketStartUnixMs: start } = value;
  // The start serves as the key of a bucket, so one that lies off the grid is refused, not
  // rounded: rounding could lay it over a neighbour.
  if (!isNumber(start) || !Number.isSafeInteger(start) || start < 0 || start % PERF_HISTORY_BUCKET_MS !== 0)
    return undefined;
  const bucket: PerfHistoryBucket = { version: PERF_HISTORY_VERSION, bucketStartUnixMs: start };
  if (value.frame !== undefined) {
    const frame = parseFrame(value.frame, start);
    if (!frame) return undefined;
    bucket.frame = frame;
  }
  if (value.daemon !== undefined) {
    const daemon = parseDaemon(value.daemon, start);
    if (!daemon) return undefined;
    bucket.daemon = daemon;
  }
  if (value.process !== undefined) {
    const process = parseProcess(value.process, start);
    if (!process) return undefined;
    bucket.process = process;
  }
  return bucket.frame || bucket.daemon || bucket.process ? bucket : undefined;
}

/** The newer bucket, with the older one's figures where it has none. */
export function mergePerfHistoryLine(older: PerfHistoryBucket, newer: PerfHistoryBucket): PerfHistoryBucket {
  // Parts are taken whole: a newer frame replaces the older one even if its maxFrameMs is lower.
  // Nothing is summed up.
  const frame = newer.frame ?? older.frame;
  const daemon = newer.daemon ?? older.daemon;
  const process = newer.process ?? older.process;
  return {
    version: PERF_HISTORY_VERSION,
    bucketStartUnixMs: newer.bucketStartUnixMs,
    ...(frame && { frame }),
    ...(daemon && { daemon }),
    ...(process && { process }),
  };
}

function parseFrame(value: unknown, bucketStartUnixMs: number): PerfFrameBucket | undefined {
  if (!isRecord(value)) return undefined;
  const { avgFps, maxFrameMs, dropRatio, tier, ceilingFps } = value;
  if (!isNumber(avgFps) || !isNumber(maxFrameMs) || !isNumber(dropRatio) || !isTier(tier)) return undefined;
  const frame = {
    bucketStartUnixMs,
    frames: countOf(value.frames),
    sampleDurationMs: countOf(value.sampleDurationMs),
    avgFps,
    maxFrameMs,
    dropRatio,
    tier,
  };
  // A frame with a ceiling is taken as it stands. The repair below sets one, so a repaired frame
  // that is stored and parsed again isn't repaired twice.
  if (isNumber(ceilingFps) && ceilingFps > 0) return { ...frame, ceilingFps };
  // Earlier versions took every display for a faster one and counted frames as missed that it can't show.
  const isMiscounted = avgFps >= 54 && avgFps <= 63 && maxFrameMs < 100 && dropRatio >= 0.35;
  if (!isMiscounted) return frame;
  // With avgFps 58 the ratio is 1 - 58 / 60, rounded to 0.033; above 60 it would be negative and
  // is held at 0. The tier rested on the old ratio, so it is worked out again.
  const ratio = Math.round(Math.max(0, 1 - avgFps / 60) * 1000) / 1000;
  return { ...frame, dropRatio: ratio, tier: frameTierOf(ratio, maxFrameMs), ceilingFps: 60 };
}

function parseDaemon(value: unknown, bucketStartUnixMs: number): PerfDaemonBucket | undefined {
  if (!isRecord(value) || !isNumber(value.maxDurationMs)) return undefined;
  return { bucketStartUnixMs, maxDurationMs: value.maxDurationMs, degraded: value.degraded === true };
}

function parseProcess(value: unknown, bucketStartUnixMs: number): PerfProcessBucket | undefined {
  if (!isRecord(value) || !Array.isArray(value.processes)) return undefined;
  const processes = value.processes.map((point) => (isRecord(point) ? parseProcessPoint(point) : undefined));
  // One faulty process rejects the list, while an empty list passes.
  return processes.every((point) => point !== undefined) ? { bucketStartUnixMs, processes } : undefined;
}

function parseProcessPoint(value: JsonRecord): PerfProcessFigures | undefined {
  const { pid, processType, serviceName, cpuPercent, idleWakeupsPerSecond, memoryMb } = value;
  if (!isNumber(pid) || !isNumber(cpuPercent) || !isNumber(idleWakeupsPerSecond) || !isNumber(memoryMb))
    return undefined;
  return {
    pid: Math.round(pid),
    processType: typeof processType === 'string' && processType ? processType : 'Unknown',
    serviceName: typeof serviceName === 'string' ? serviceName : null,
    cpuPercent,
    idleWakeupsPerSecond,
    memoryMb,
    degraded: value.degraded === true,
  };
}
