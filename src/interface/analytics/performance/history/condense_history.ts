/*
 * Shortens a history by grouping its buckets into longer stretches and joining each group into one
 * bucket. Frames, daemon calls and processes are joined separately, each by its own rule, and a
 * kind that no bucket of the group has stays absent. The input should be in time order, since the
 * groups come out in the order in which they are first met and the last known frame ceiling wins.
 */
import {
  type FrameTier,
  PERF_HISTORY_VERSION,
  type PerfFrameBucket,
  type PerfHistoryBucket,
  type PerfProcessBucket,
} from '../../../../shared/api/perf_history';
import { sum } from '../../../../shared/sum';
import { roundTo } from '../monitor/frame_baseline';

/** The worst first. */
const tiers: readonly FrameTier[] = ['red', 'orange', 'yellow'];

function joinFrames(frames: readonly PerfFrameBucket[], bucketStartUnixMs: number): PerfFrameBucket {
  // Needs at least one frame, or the average would be NaN and the maxima -Infinity; joinBuckets
  // checks that. The average counts each bucket alike, however many frames it has: 60 and 40 give
  // 50.
  return {
    bucketStartUnixMs,
    frames: sum(frames.map((frame) => frame.frames)),
    sampleDurationMs: sum(frames.map((frame) => frame.sampleDurationMs)),
    avgFps: roundTo(sum(frames.map((frame) => frame.avgFps)) / frames.length, 1),
    maxFrameMs: Math.max(...frames.map((frame) => frame.maxFrameMs)),
    dropRatio: Math.max(...frames.map((frame) => frame.dropRatio)),
    tier: tiers.find((tier) => frames.some((frame) => frame.tier === tier)) ?? 'none',
    ceilingFps: frames.findLast((frame) => frame.ceilingFps !== undefined)?.ceilingFps,
  };
}

/** The moment at which the processes together had the most to do. */
function findBusiest(processes: readonly PerfProcessBucket[]): PerfProcessBucket | undefined {
  const loadOf = (bucket: PerfProcessBucket) => sum(bucket.processes.map(({ cpuPercent }) => cpuPercent));
  // One bucket is taken whole, so the figures of its processes belong to the same stretch. With
  // equal loads the earlier one stays.
  return processes.reduce<PerfProcessBucket | undefined>(
    (busiest, bucket) => (busiest && loadOf(busiest) >= loadOf(bucket) ? busiest : bucket),
    undefined,
  );
}

function joinBuckets(buckets: readonly PerfHistoryBucket[], bucketStartUnixMs: number): PerfHistoryBucket {
  const frames = buckets.flatMap(({ frame }) => frame ?? []);
  const calls = buckets.flatMap(({ daemon }) => daemon ?? []);
  const process = findBusiest(buckets.flatMap((bucket) => bucket.process ?? []));
  // Spreading false or undefined adds no key, so a missing kind isn't there at all. The parts take
  // the start of the longer bucket, not the one they were measured under.
  return {
    version: PERF_HISTORY_VERSION,
    bucketStartUnixMs,
    ...(frames.length > 0 && { frame: joinFrames(frames, bucketStartUnixMs) }),
    ...(calls.length > 0 && {
      daemon: {
        bucketStartUnixMs,
        maxDurationMs: Math.max(...calls.map(({ maxDurationMs }) => maxDurationMs)),
        degraded: calls.some(({ degraded }) => degraded),
      },
    }),
    ...(process && { process: { ...process, bucketStartUnixMs } }),
  };
}

/** Makes longer buckets of a history that nobody can see in full; peaks survive. */
export function condenseHistory(
  buckets: readonly PerfHistoryBucket[],
  lengthMs: number,
): PerfHistoryBucket[] {
  const groups = new Map<number, PerfHistoryBucket[]>();
  for (const bucket of buckets) {
    // Rounds down to a multiple of the length: with 20,000 ms, starts of 0 and 10,000 fall into
    // group 0, and 30,000 into group 20,000.
    const start = Math.floor(bucket.bucketStartUnixMs / lengthMs) * lengthMs;
    const known = groups.get(start);
    if (known) known.push(bucket);
    else groups.set(start, [bucket]);
  }
  return [...groups].map(([start, group]) => joinBuckets(group, start));
}
