import {
  frameTierOf,
  type PerfFrameBucket,
  type PerfHistoryBucket,
} from '../../../../shared/api/perf_history';
import { roundTo, snapCeilingFps } from '../monitor/frame_baseline';

const NEIGHBOUR_MS = 300_000;
const USUAL_CEILING_FPS = 60;
/** A neighbour's ceiling is a hint only where its display was an ordinary one. */
const MAX_INFERRED_FPS = 65;

function withCeiling(frame: PerfFrameBucket, ceilingFps: number): PerfFrameBucket {
  const dropRatio = roundTo(Math.max(0, 1 - frame.avgFps / ceilingFps), 3);
  return { ...frame, ceilingFps, dropRatio, tier: frameTierOf(dropRatio, frame.maxFrameMs) };
}

/** Earlier versions wrote no ceiling: the frame's own figures tell it in most cases. */
export function healFramePoint(frame: PerfFrameBucket): PerfFrameBucket {
  const { avgFps, maxFrameMs, dropRatio, ceilingFps } = frame;
  if (ceilingFps !== undefined) return frame;
  if (avgFps >= 54 && avgFps <= 63 && maxFrameMs < 100) return withCeiling(frame, USUAL_CEILING_FPS);
  if (avgFps <= 0 || dropRatio < 0 || dropRatio >= 0.95) return frame;
  return { ...frame, ceilingFps: snapCeilingFps(avgFps / (1 - dropRatio)) };
}

function nearestCeilingFps(
  buckets: readonly PerfHistoryBucket[],
  index: number,
  direction: 1 | -1,
): number | undefined {
  const start = buckets[index]?.bucketStartUnixMs ?? 0;
  for (let place = index + direction; ; place += direction) {
    const bucket = buckets[place];
    if (!bucket || Math.abs(bucket.bucketStartUnixMs - start) > NEIGHBOUR_MS) return undefined;
    const ceiling = bucket.frame?.ceilingFps;
    if (ceiling !== undefined) return ceiling <= MAX_INFERRED_FPS ? ceiling : undefined;
  }
}

/** Gives the frames that still have no ceiling that of the time around them. The buckets come in order. */
export function inferMissingCeilings(buckets: readonly PerfHistoryBucket[]): PerfHistoryBucket[] {
  const inferred = [...buckets];
  for (const [index, bucket] of buckets.entries()) {
    const { frame } = bucket;
    if (!frame || frame.ceilingFps !== undefined || frame.avgFps <= 0 || frame.avgFps > 63) continue;
    const before = nearestCeilingFps(inferred, index, -1);
    const after = nearestCeilingFps(inferred, index, 1);
    const ceiling =
      before !== undefined && after !== undefined && before !== after ? USUAL_CEILING_FPS : (before ?? after);
    if (ceiling !== undefined) inferred[index] = { ...bucket, frame: withCeiling(frame, ceiling) };
  }
  return inferred;
}
