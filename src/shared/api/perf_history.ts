/** The performance history keeps one record for each bucket of time. */
export const PERF_HISTORY_BUCKET_MS = 10_000;
export const PERF_HISTORY_VERSION = 1;

export function perfHistoryBucketStart(timeMs: number): number {
  return Math.floor(timeMs / PERF_HISTORY_BUCKET_MS) * PERF_HISTORY_BUCKET_MS;
}

export type FrameTier = 'none' | 'yellow' | 'orange' | 'red';

/** From which share of missed frames, or from how long a wait for one, a time counts as that bad. */
export const FRAME_TIER_LIMITS = {
  red: { dropRatio: 0.5, maxFrameMs: 500 },
  orange: { dropRatio: 0.25, maxFrameMs: 250 },
  yellow: { dropRatio: 0.08, maxFrameMs: 100 },
} as const;

export function frameTierOf(dropRatio: number, maxFrameMs: number): FrameTier {
  const reaches = (tier: keyof typeof FRAME_TIER_LIMITS) =>
    dropRatio >= FRAME_TIER_LIMITS[tier].dropRatio || maxFrameMs >= FRAME_TIER_LIMITS[tier].maxFrameMs;
  if (reaches('red')) return 'red';
  if (reaches('orange')) return 'orange';
  return reaches('yellow') ? 'yellow' : 'none';
}

export interface PerfFrameBucket {
  bucketStartUnixMs: number;
  frames: number;
  sampleDurationMs: number;
  avgFps: number;
  maxFrameMs: number;
  dropRatio: number;
  tier: FrameTier;
  /** The most that the display could show. */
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

export interface PerfHistoryAppendResult {
  /** Buckets that the history didn't have yet. */
  appended: number;
  replaced: number;
  /** Invalid or older than the history reaches. */
  droppedInvalid: number;
}

export interface PerfHistoryReadRequest {
  fromUnixMs?: number;
  toUnixMs?: number;
}

export interface PerfHistoryReadResult {
  buckets: PerfHistoryBucket[];
  droppedCorruptLines: number;
  /** How many older buckets were left out. */
  truncated: number;
  /** How much later than asked the answer begins. */
  clampedFromByMs: number;
}
