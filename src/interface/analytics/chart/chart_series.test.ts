/*
 * Checks how axes, thinning and markers treat their edge cases, with small made-up series whose
 * results can be worked out by hand.
 */
import { expect, test } from 'vitest';
import { niceAxisScale, timeTicks } from './chart_axes';
import {
  type ChartSeries,
  divideRange,
  downsampleMaxPerBucket,
  pickAlertMarkers,
  thinStacks,
} from './chart_series';

// For 900, steps of 20 would take 48 of them, more than six, so 200 is the next that fits.
test.each([
  [0, 0, 1, 2],
  [80, 20, 20, 100],
  [1500, 0, 500, 2000],
  [900, 20, 200, 1000],
  [1e6, 0, 250_000, 1_250_000],
])('an axis up to %i with steps of %i', (highest, preferredStep, step, max) => {
  expect(niceAxisScale(highest, preferredStep)).toEqual({ step, max });
});

const range = { fromUnixMs: 0, toUnixMs: 3_600_000 };
const seriesOf = (values: readonly number[], fields: Partial<ChartSeries> = {}): ChartSeries => ({
  name: 's',
  colorToken: '--c1',
  points: values.map((value, index) => ({ atUnixMs: index * 1000, value })),
  ...fields,
});

test('peaks survive where there are more points than places; a rate shows its mean', () => {
  // One point a second puts ten in each of 360 slots. Point 1234 falls in slot 123, whose mean is
  // (9 × 10 + 50) / 10 = 14.
  const values = Array.from({ length: 3600 }, (_, index) => (index === 1234 ? 50 : 10));
  const slots = divideRange(range, [seriesOf(values)]);
  const shown = downsampleMaxPerBucket(seriesOf(values), range, slots);
  expect([shown.length, shown[123]?.value]).toEqual([360, 50]);
  expect(downsampleMaxPerBucket(seriesOf(values, { isRate: true }), range, slots)[123]?.value).toBe(14);
});

test('values that stand on each other are those of one moment', () => {
  // The sums are 11, 11 and 10.5; of equal sums the later moment wins, which leaves 1 and 10.
  const series = [seriesOf([10, 1, 5]), seriesOf([1, 10, 5.5])];
  const shown = thinStacks(series, range, { count: 1, lengthMs: 3_600_000 });
  expect(shown.map((points) => points.map(({ value }) => value))).toEqual([[1], [10]]);
});

test('marks few alerts all, many by the worst of each time', () => {
  const alertsOf = (count: number) =>
    seriesOf([]).points.concat(
      Array.from({ length: count }, (_, index) => ({ atUnixMs: index, value: index % 7, alert: true })),
    );
  expect(pickAlertMarkers(seriesOf([], { points: alertsOf(16) }))).toHaveLength(16);
  // The sixes stand 7 ms apart, less than the gap of 139 / 14 ms, so ten are picked with room
  // between them and two more sixes fill up to twelve.
  const marked = pickAlertMarkers(seriesOf([], { points: alertsOf(140) }));
  expect([marked.length, new Set(marked.map(({ value }) => value))]).toEqual([12, new Set([6])]);
});

test('labels round hours', () => {
  const midnight = new Date(2026, 4, 20).getTime();
  // Nearly a day with at most ten labels needs steps of three hours, the first at 3.
  const ticks = timeTicks({ fromUnixMs: midnight + 100_000, toUnixMs: midnight + 86_400_000 }, 10);
  expect(ticks.map((time) => new Date(time).getHours())).toEqual([3, 6, 9, 12, 15, 18, 21, 0]);
});
