/**
 * Estimates how many milliseconds one frame lasts on a display and snaps measured rates to usual
 * ones, so that 16.6 ms becomes 16.67. The first estimate comes from waits alone;
 * adjustFrameBaseline later weighs newer waits against the current value and the refresh rate that
 * the display reports. Nothing is remembered here: the caller holds the baseline and the waits.
 */
const MIN_FRAME_MS = 4;
const MAX_FRAME_MS = 33.4;
export const DEFAULT_FRAME_MS = 16.7;
/**
 * Runs from fast to slow because the first match wins: 95 lies within 6% of both 100 and 90 and
 * becomes 100.
 */
const REFRESH_RATE_LADDER = [240, 165, 144, 120, 100, 90, 75, 60, 50, 30];
const RUNG_TOLERANCE = 0.06;

const clamp = (value: number, min: number, max: number): number => Math.min(max, Math.max(min, value));
export const roundTo = (value: number, digits: number): number =>
  Math.round(value * 10 ** digits) / 10 ** digits;
const isDuration = (value: number): boolean => Number.isFinite(value) && value > 0;

/** The usual rate that a measured one is meant to be. */
const findRung = (rate: number): number | undefined =>
  REFRESH_RATE_LADDER.find((rung) => Math.abs(rate - rung) / rung <= RUNG_TOLERANCE);

function snapBaselineMs(frameMs: number): number {
  if (!isDuration(frameMs)) return DEFAULT_FRAME_MS;
  const clamped = clamp(frameMs, MIN_FRAME_MS, MAX_FRAME_MS);
  const rung = findRung(1000 / clamped);
  return roundTo(rung ? 1000 / rung : clamped, 2);
}

export function snapCeilingFps(rate: number): number {
  if (!isDuration(rate)) return 0;
  const clamped = clamp(rate, 30, 250);
  return findRung(clamped) ?? roundTo(clamped, 1);
}

const sortDurations = (intervals: readonly number[]): number[] =>
  intervals.filter(isDuration).sort((left, right) => left - right);

/** How long one frame takes on this display, from the first waits between frames. */
export function initialFrameBaseline(intervals: readonly number[]): number {
  const sorted = sortDurations(intervals);
  // Late frames only lengthen waits, so the short end tells more about the display: of 60 waits
  // the 13th shortest is taken. With fewer than ten it is the median.
  const place = sorted.length >= 10 ? Math.floor(0.2 * sorted.length) : Math.floor(sorted.length / 2);
  return snapBaselineMs(sorted[place] ?? DEFAULT_FRAME_MS);
}

interface DisplayKnowledge {
  refreshRateHz: number | null;
  /** The baseline belongs to another display, or to none yet. */
  hasChanged: boolean;
}

const SETTLED_INTERVALS = 45;

export function adjustFrameBaseline(
  baseline: number,
  intervals: readonly number[],
  { refreshRateHz, hasChanged }: DisplayKnowledge,
): number {
  const isPlausible = refreshRateHz !== null && refreshRateHz >= 24 && refreshRateHz <= 360;
  const hardware = isPlausible ? snapBaselineMs(1000 / refreshRateHz) : undefined;
  // The old baseline says nothing about a new display, so it stays only while there is neither a
  // plausible rate nor 20 waits.
  if (hasChanged) return hardware ?? (intervals.length >= 20 ? initialFrameBaseline(intervals) : baseline);
  if (hardware !== undefined && baseline < hardware) return hardware;
  if (intervals.length < SETTLED_INTERVALS) {
    return intervals.length < 20 ? (hardware ?? baseline) : baseline;
  }
  const sorted = sortDurations(intervals);
  if (sorted.length < SETTLED_INTERVALS) return baseline;
  const quantile = (share: number): number => sorted[Math.floor(sorted.length * share)] ?? baseline;
  const [fastest, fast, middle, slow] = [quantile(0.15), quantile(0.2), quantile(0.5), quantile(0.85)];
  // Waits of 8.3 against a baseline of 16.67 are below the limit of 14.17 and give 8.33, unless
  // the display reports 60 Hz: then the result stays at 16.67.
  if (fast < 0.85 * baseline) return Math.max(snapBaselineMs(fast), hardware ?? 0);
  // Evenly slower, without a single long wait: the display itself has become slower.
  const isEven = slow - fastest <= Math.max(3.5, 0.22 * middle) && (sorted.at(-1) ?? 0) < 34;
  // Waits of 16.6 against 8.33 pass, as even the fast end is above 10.41. If only some frames are
  // slow, the fast end stays low and the baseline holds.
  return fastest > 1.25 * baseline && isEven ? snapBaselineMs(middle) : baseline;
}
