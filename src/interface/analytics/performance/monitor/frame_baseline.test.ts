/*
 * Checks how a display's frame time is guessed, corrected and then used to count frames. The first
 * tests feed plain lists of waits to the pure functions; the last drives a whole meter with
 * made-up timestamps, so no real display or clock is involved.
 */
import { expect, test } from 'vitest';
import { adjustFrameBaseline, initialFrameBaseline, snapCeilingFps } from './frame_baseline';
import { FrameMeter } from './frame_meter';

const repeat = (interval: number, count = 60) => Array.from({ length: count }, () => interval);

test('takes the measured frames for those of a usual display', () => {
  // 25 ms means 40 fps, more than 6% away from both 50 and 30, so it stays as measured.
  expect([16.6, 7, 11, 25].map((interval) => initialFrameBaseline(repeat(interval)))).toEqual([
    16.67, 6.94, 11.11, 25,
  ]);
  expect([0, 59, 300, 37].map(snapCeilingFps)).toEqual([0, 60, 240, 37]);
});

test.each([
  ['the display says so', 16.67, [], 144, true, 6.94],
  ['frames come faster', 16.67, repeat(8.3), null, false, 8.33],
  ['frames come evenly slower', 8.33, repeat(16.6), null, false, 16.67],
  ['frames are slow now and then', 8.33, [...repeat(8.3, 50), ...repeat(30, 10)], null, false, 8.33],
  ['there are too few frames', 16.67, repeat(8.3, 44), null, false, 16.67],
  ['frames seem faster than the display', 16.67, repeat(8.3), 60, false, 16.67],
])('when %s', (_, baseline, intervals, refreshRateHz, hasChanged, expected) => {
  expect(adjustFrameBaseline(baseline, intervals, { refreshRateHz, hasChanged })).toBe(expected);
});

test('measures the rate only while frames are counted', () => {
  const buckets: unknown[] = [];
  const meter = new FrameMeter({
    onMinute: () => {},
    onBaselineChange: () => {},
    onBucket: (bucket, isFinal) => isFinal && buckets.push(bucket),
  });
  // The reported 50 Hz sets the baseline to 20 ms at once, so no frames are spent on settling.
  meter.adoptDisplay({ id: 1, refreshRateHz: 50 });
  const countFrames = (from: number, count: number) => {
    for (let frame = 0; frame <= count; frame += 1)
      meter.countFrame(from + frame * 20, 1e9 + from + frame * 20);
    // Without the pause, the wait from 1000 to 7000 would count as one frame of 6000 ms.
    meter.pause(1e9 + from + count * 20);
  };
  countFrames(0, 50);
  countFrames(7000, 50);
  meter.finishEndedBucket(1e9 + 10_000);
  expect(buckets).toMatchObject([{ frames: 100, avgFps: 50, dropRatio: 0, tier: 'none', maxFrameMs: 20 }]);
});
