/** The most points that are drawn of one series. */
const MAX_CHART_POINTS = 360;

export interface ChartPoint {
  atUnixMs: number;
  value: number;
  /** Needs attention. */
  alert?: boolean;
  /** A style variable; the usual one is that of warnings. */
  alertColorToken?: string;
  /** The tip on the point's mark. */
  detail?: string;
}

export interface ChartSeries {
  name: string;
  /** A style variable such as `--c1`. */
  colorToken: string;
  /** In the order of time. */
  points: readonly ChartPoint[];
  axis?: 'left' | 'right';
  /** The value holds until the next one. */
  step?: boolean;
  /** A rate: its mean tells more than its peak, and a low value is the bad one. */
  isRate?: boolean;
}

export interface ChartThreshold {
  value: number;
  label: string;
  colorToken?: string;
}

/** A band between two values. */
export interface ChartArea {
  from: number;
  to: number;
  colorToken: string;
}

export interface ChartRange {
  fromUnixMs: number;
  toUnixMs: number;
}

/** The places that a chart has: as many as it can draw, but none narrower than the time between two points. */
export interface ChartSlots {
  count: number;
  lengthMs: number;
}

export function divideRange(range: ChartRange, series: readonly ChartSeries[]): ChartSlots {
  const span = Math.max(1, range.toUnixMs - range.fromUnixMs);
  // A lone point gets the narrowest place, or it would stand in the middle of the whole time.
  let smallestGap = Number.POSITIVE_INFINITY;
  for (const { points } of series) {
    for (const [index, { atUnixMs }] of points.entries()) {
      const gap = atUnixMs - (points[index - 1]?.atUnixMs ?? atUnixMs);
      if (gap > 0 && gap < smallestGap) smallestGap = gap;
    }
  }
  const count = Number.isFinite(smallestGap)
    ? Math.max(1, Math.min(MAX_CHART_POINTS, Math.round(span / smallestGap)))
    : MAX_CHART_POINTS;
  return { count, lengthMs: span / count };
}

export interface PlacedPoint extends ChartPoint {
  slot: number;
}

const slotOf = (atUnixMs: number, { fromUnixMs }: ChartRange, { count, lengthMs }: ChartSlots): number =>
  Math.min(count - 1, Math.max(0, Math.floor((atUnixMs - fromUnixMs) / lengthMs)));

/** One point for each place: the highest one, or the mean of a rate. */
export function downsampleMaxPerBucket(
  { points, isRate }: ChartSeries,
  range: ChartRange,
  slots: ChartSlots,
): PlacedPoint[] {
  const placed = new Map<number, { point: ChartPoint; sum: number; count: number }>();
  for (const point of points) {
    const slot = slotOf(point.atUnixMs, range, slots);
    const known = placed.get(slot);
    placed.set(slot, {
      point: known && known.point.value > point.value ? known.point : point,
      sum: (known?.sum ?? 0) + point.value,
      count: (known?.count ?? 0) + 1,
    });
  }
  return [...placed]
    .map(([slot, { point, sum, count }]) => ({ ...point, slot, value: isRate ? sum / count : point.value }))
    .sort((left, right) => left.slot - right.slot);
}

/**
 * The same for values that stand on each other: of each place, all series show the moment at which their sum was
 * the highest. Each thinned by itself, they would add up to a height that never was.
 */
export function thinStacks(
  series: readonly ChartSeries[],
  range: ChartRange,
  slots: ChartSlots,
): PlacedPoint[][] {
  const totals = new Map<number, number>();
  for (const { points } of series) {
    for (const { atUnixMs, value } of points) totals.set(atUnixMs, (totals.get(atUnixMs) ?? 0) + value);
  }
  const peaks = new Map<number, number>();
  for (const [atUnixMs, total] of totals) {
    const slot = slotOf(atUnixMs, range, slots);
    const known = peaks.get(slot);
    if (known === undefined || total >= (totals.get(known) ?? 0)) peaks.set(slot, atUnixMs);
  }
  return series.map(({ points }) =>
    points.flatMap((point) => {
      const slot = slotOf(point.atUnixMs, range, slots);
      return peaks.get(slot) === point.atUnixMs ? { ...point, slot } : [];
    }),
  );
}

const MAX_MARKERS = 16;
const PICKED_MARKERS = 12;

/** The points that get a mark: all of few, else the worst ones, spread over the time. */
export function pickAlertMarkers({ points, isRate }: ChartSeries): ChartPoint[] {
  const alerts = points.filter(({ alert }) => alert);
  const [first, last] = [alerts[0], alerts.at(-1)];
  if (!first || !last || alerts.length <= MAX_MARKERS) return alerts;
  const leastGap = (last.atUnixMs - first.atUnixMs) / 14;
  const worstFirst = alerts.toSorted((left, right) => (right.value - left.value) * (isRate ? -1 : 1));
  const picked: ChartPoint[] = [];
  for (const point of worstFirst) {
    if (picked.length === PICKED_MARKERS) break;
    if (picked.every((other) => Math.abs(other.atUnixMs - point.atUnixMs) >= leastGap)) picked.push(point);
  }
  const others = worstFirst.filter((point) => !picked.includes(point));
  return [...picked, ...others.slice(0, PICKED_MARKERS - picked.length)].sort(
    (left, right) => left.atUnixMs - right.atUnixMs,
  );
}
