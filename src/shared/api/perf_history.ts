/** The performance history keeps one record for each bucket of time. */
export const PERF_HISTORY_BUCKET_MS = 10_000;
/** 30 days. */
export const MAX_PERF_HISTORY_BUCKETS = 259_200;
export const PERF_HISTORY_VERSION = 1;

export function perfHistoryBucketStart(timeMs: number): number {
  return Math.floor(timeMs / PERF_HISTORY_BUCKET_MS) * PERF_HISTORY_BUCKET_MS;
}

export type FrameTier = 'none' | 'yellow' | 'orange' | 'red';

export interface PerfFrameBucket {
  bucketStartUnixMs: number;
  frames: number;
  sampleDurationMs: number;
  avgFps: number;
  maxFrameMs: number;
  dropRatio: number;
  tier: FrameTier;
  /** What the display could show. */
  ceilingFps?: number;
}

export interface PerfDaemonBucket {
  bucketStartUnixMs: number;
  maxDurationMs: number;
  degraded: boolean;
}

export interface PerfProcessFigures {
  pid: number;
  processType: string;
  serviceName: string | null;
  cpuPercent: number;
  idleWakeupsPerSecond: number;
  memoryMb: number;
  degraded: boolean;
}

export interface PerfProcessBucket {
  bucketStartUnixMs: number;
  processes: PerfProcessFigures[];
}

/** Holds at least one of its three parts. */
export interface PerfHistoryBucket {
  version: typeof PERF_HISTORY_VERSION;
  bucketStartUnixMs: number;
  frame?: PerfFrameBucket;
  daemon?: PerfDaemonBucket;
  process?: PerfProcessBucket;
}

export interface PerfHistoryAppendRequest {
  buckets: PerfHistoryBucket[];
}

export interface PerfHistoryReadRequest {
  fromUnixMs?: number;
  toUnixMs?: number;
}

export interface PerfHistoryReadResult {
  buckets: PerfHistoryBucket[];
  droppedCorruptLines: number;
  /** Older buckets were left out. */
  truncated: boolean;
  /** How much later than asked the answer begins. */
  clampedFromByMs: number;
}
