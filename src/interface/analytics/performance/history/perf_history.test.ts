/*
 * Checks the way of measurements to the host and back to the screen, with small fake hosts and a
 * clock that moves only when a test advances it. The first two tests drive the classes through
 * their timers and depend on exact times. The others call the pure functions that repair and
 * condense old buckets, with figures small enough to work out by hand.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type {
  PerfFrameBucket,
  PerfHistoryAppendRequest,
  PerfHistoryBucket,
} from '../../../../shared/api/perf_history';
import { condenseHistory } from './condense_history';
import { healFramePoint, inferMissingCeilings } from './frame_ceilings';
import { PerfHistory } from './perf_history';
import { ShownHistory } from './shown_history';

/**
 * A multiple of 10,000, so it is the exact beginning of a ten-second stretch.
 */
const start = 1_700_000_000_000;

beforeEach(() => {
  vi.useFakeTimers({ now: start });
});
afterEach(() => {
  vi.useRealTimers();
});

const daemonAt = (bucketStartUnixMs: number, maxDurationMs = 5) => ({
  daemon: { bucketStartUnixMs, maxDurationMs, degraded: false },
});

test('sends what has ended in batches, and loses nothing when the host fails', async () => {
  const batches: number[][] = [];
  let isFailing = true;
  const history = new PerfHistory(
    {
      async appendPerfHistoryBatch({ buckets }: PerfHistoryAppendRequest) {
        batches.push(buckets.map(({ daemon }) => daemon?.maxDurationMs ?? 0));
        if (!isFailing) return;
        isFailing = false;
        // Arrives while the batch is under way, for the stretch of its first bucket. Putting the
        // failed batch back has to merge the two, so the total stays at 36 buckets.
        history.queue(start - 400_000, { process: { bucketStartUnixMs: start - 400_000, processes: [] } });
        throw new Error('gone');
      },
    },
    () => {},
  );
  for (let index = 0; index < 35; index += 1) {
    const at = start - 400_000 + index * 10_000;
    history.queue(at, daemonAt(at, index));
  }
  // This stretch is still running when it is queued, but has ended by the first flush, so it goes
  // out as the last of the 36.
  history.queue(start, daemonAt(start, 99));
  // Flushes come 50 ms after a stretch ends, at 10,050, 20,050 and 30,050 ms: the failed one, its
  // repetition, and the remaining six.
  await vi.advanceTimersByTimeAsync(30_200);
  expect(batches.map((batch) => [batch[0], batch.length])).toEqual([
    [0, 30],
    [0, 30],
    [30, 6],
  ]);
  // With nothing pending no timer is set again.
  expect([batches[2]?.at(-1), vi.getTimerCount()]).toEqual([99, 0]);
});

test('shows what the host has kept under what the window measures, and nothing when nobody looks', async () => {
  const requests: number[] = [];
  const host = {
    async readPerfHistory({ fromUnixMs = 0, toUnixMs = 0 }) {
      requests.push((toUnixMs - fromUnixMs) / 3_600_000);
      const buckets = [start - 20_000, start - 10_000]
        .filter((at) => at >= fromUnixMs && at <= toUnixMs)
        .map((at): PerfHistoryBucket => ({ version: 1, bucketStartUnixMs: at, ...daemonAt(at, 1) }));
      // The first request covers the latest three hours. The second reports a clamped start, which
      // ends the reading after two requests instead of going back 30 days.
      return {
        buckets,
        droppedCorruptLines: 2,
        truncated: 0,
        clampedFromByMs: requests.length === 2 ? 1 : 0,
      };
    },
  };
  // The bucket's own start decides its place; the 0 inside the daemon part has no influence.
  const pending: PerfHistoryBucket = { version: 1, bucketStartUnixMs: start - 10_000, ...daemonAt(0, 7) };
  const history = new ShownHistory(host, () => [pending]);
  const stopReading = history.shown.listen(() => {});
  const stopWatching = history.watch(0, start);
  history.add(start, daemonAt(start, 9));
  // Lets the reads finish without moving the clock: the end of loading publishes at once, not
  // after the usual two seconds.
  await vi.advanceTimersByTimeAsync(0);
  const { buckets, ...state } = history.shown.get();
  // Thirty days call for buckets 90 times as long, so both host buckets join into one of 15
  // minutes with the value 1. The pending 7 and the added 9 keep their own starts.
  expect(buckets.map(({ daemon }) => daemon?.maxDurationMs)).toEqual([1, 7, 9]);
  expect([state, requests.length]).toEqual([{ isLoaded: true, droppedCorruptLines: 2 }, 2]);
  stopWatching();
  stopReading();
  // A nanostores store stops about a second after its last listener has left, and only then is the
  // shown history emptied.
  await vi.advanceTimersByTimeAsync(2000);
  expect(history.shown.get().buckets).toEqual([]);
});

const frameAt = (bucketStartUnixMs: number, fields: Partial<PerfFrameBucket>): PerfHistoryBucket => ({
  version: 1,
  bucketStartUnixMs,
  frame: {
    bucketStartUnixMs,
    frames: 100,
    sampleDurationMs: 9000,
    avgFps: 60,
    maxFrameMs: 20,
    dropRatio: 0,
    tier: 'none',
    ...fields,
  },
});

// In the first case 1 - 58/60 gives 0.033, which replaces the recorded 0.5. In the second, 45 / (1
// - 0.25) gives 60, and the recorded ratio stays.
test.each([
  [
    'near 60',
    { avgFps: 58, maxFrameMs: 40, dropRatio: 0.5 },
    { ceilingFps: 60, dropRatio: 0.033, tier: 'none' },
  ],
  ['by its dropped frames', { avgFps: 45, dropRatio: 0.25 }, { ceilingFps: 60, dropRatio: 0.25 }],
])('an old frame rate %s tells its display', (_, frame, expected) => {
  const { frame: old } = frameAt(0, frame);
  expect(old && healFramePoint(old)).toMatchObject(expected);
});

// Ceilings above 65 are no hint, so 120 and 50 give 50, and 120 and 144 give nothing. Two usable
// ones that differ, 60 and 50, fall back to 60.
test.each([
  [60, 60, 60],
  [60, 50, 60],
  [120, 50, 50],
  [120, 144, undefined],
])('else its neighbours do: %i and %i', (before, after, ceilingFps) => {
  const buckets = [
    frameAt(0, { ceilingFps: before }),
    frameAt(120_000, { avgFps: 30, dropRatio: 0.97 }),
    frameAt(300_000, { ceilingFps: after }),
  ];
  expect(inferMissingCeilings(buckets)[1]?.frame?.ceilingFps).toBe(ceilingFps);
});

test('longer buckets keep the worst of what they hold', () => {
  // Both starts round down to 0. The second bucket has neither a ceiling nor a daemon part, so
  // those of the first must survive.
  const [joined] = condenseHistory(
    [
      { ...frameAt(0, { avgFps: 60, ceilingFps: 60 }), ...daemonAt(0, 900) },
      frameAt(10_000, { avgFps: 40, tier: 'orange', maxFrameMs: 260 }),
    ],
    20_000,
  );
  expect(joined).toMatchObject({
    frame: { avgFps: 50, tier: 'orange', maxFrameMs: 260, ceilingFps: 60 },
    daemon: { maxDurationMs: 900 },
  });
});
