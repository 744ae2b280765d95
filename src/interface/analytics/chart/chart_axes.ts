import { DAY_MS, HOUR_MS, MINUTE_MS } from '../../../shared/durations';
import type { ChartRange } from './chart_series';

const NICE_STEPS = [
  1, 2, 5, 10, 20, 25, 50, 100, 200, 250, 500, 1000, 2000, 2500, 5000, 10_000, 20_000, 50_000,
];
const LARGEST_STEP = 50_000;

export interface AxisScale {
  step: number;
  max: number;
}

/** Few round steps that reach above the highest value; the preferred one if it takes no more than six. */
export function niceAxisScale(highest: number, preferredStep = 0): AxisScale {
  const padded = Math.max(1, highest) * 1.05;
  const limit = preferredStep > 0 ? 6 : 5;
  const countOf = (step: number) => Math.ceil(padded / step);
  const step =
    preferredStep > 0 && countOf(preferredStep) <= limit
      ? preferredStep
      : (NICE_STEPS.find((candidate) => candidate >= preferredStep && countOf(candidate) <= limit) ??
        Math.ceil(padded / limit / LARGEST_STEP) * LARGEST_STEP);
  return { step, max: step * countOf(step) };
}

const TIME_STEPS = [
  ...[1, 2, 5, 10, 15, 30].map((minutes) => minutes * MINUTE_MS),
  ...[1, 2, 3, 4, 6, 12].map((hours) => hours * HOUR_MS),
  ...[1, 2, 7, 14, 30, 90, 365].map((days) => days * DAY_MS),
];

/** Round times of the clock on the wall, at most as many as asked for. */
export function timeTicks({ fromUnixMs, toUnixMs }: ChartRange, most: number): number[] {
  const span = toUnixMs - fromUnixMs;
  const step = TIME_STEPS.find((candidate) => span / candidate <= most) ?? span;
  // Steps count from the local midnight.
  const start = new Date(fromUnixMs).setHours(0, 0, 0, 0);
  const first = start + Math.ceil((fromUnixMs - start) / step) * step;
  return Array.from(
    { length: Math.floor((toUnixMs - first) / step) + 1 },
    (_, index) => first + index * step,
  );
}
