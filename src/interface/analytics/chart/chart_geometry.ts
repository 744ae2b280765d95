/*
 * Turns series, a time range and a width into the pixel geometry of a chart: scales, plot edges,
 * SVG paths and the functions that map slots, times and values to pixels. layOutChart divides the
 * range into slots shared by the series, thins the points to them, picks the scales from what is
 * left, then builds a path for each series. Nothing is kept between calls.
 */
import { type AxisScale, niceAxisScale } from './chart_axes';
import {
  type ChartArea,
  type ChartRange,
  type ChartSeries,
  type ChartSlots,
  type ChartThreshold,
  divideRange,
  downsampleMaxPerBucket,
  type PlacedPoint,
  thinStacks,
} from './chart_series';

export const CHART_HEIGHT = 192;
const MARGIN = { left: 56, right: 16, top: 12, bottom: 28 };
const WIDEST_BAR = 14;
/** Nobody moves a line between two points that are further apart. */
const LONGEST_JOIN_MS = 60_000;
const LONGEST_JOIN_SLOTS = 3;

export interface ChartInput {
  series: readonly ChartSeries[];
  range: ChartRange;
  chartType: 'line' | 'stackedBar';
  thresholds: readonly ChartThreshold[];
  areas: readonly ChartArea[];
  yMax: number;
  yStep: number;
}

interface DrawnSeries {
  series: ChartSeries;
  points: PlacedPoint[];
  /** The outline of a line, or of all bars. */
  path: string;
  yOf(value: number): number;
}

export interface ChartDrawing {
  plot: { left: number; right: number; top: number; bottom: number };
  left: AxisScale;
  /** Only when a series is measured by it. */
  right: AxisScale | null;
  drawn: DrawnSeries[];
  slots: ChartSlots;
  xOf(slot: number): number;
  /** The middle of a place that lies at a time. */
  xAt(atUnixMs: number): number;
  yOf(value: number): number;
}

const highestOf = (values: readonly number[]): number =>
  values.reduce((most, value) => Math.max(most, value), 0);

function linePath(
  { step }: ChartSeries,
  points: readonly PlacedPoint[],
  slots: ChartSlots,
  xOf: (slot: number) => number,
  yOf: (value: number) => number,
): string {
  // The larger limit wins. An hour in 360 slots has slots of 10,000 ms, so points up to 6 slots
  // apart are joined; with slots of two hours a minute rounds up to 1, and the limit is 3.
  const longestJoin = Math.max(LONGEST_JOIN_SLOTS, Math.ceil(LONGEST_JOIN_MS / slots.lengthMs));
  return points
    .map(({ slot, value }, index) => {
      const previous = points[index - 1];
      const [x, y] = [xOf(slot).toFixed(1), yOf(value).toFixed(1)];
      // A point by itself is a line without length, which its round ends make visible.
      if (!previous || slot - previous.slot > longestJoin) return `M${x},${y}h0`;
      // A step runs level to the new time and then jumps, because the old value held until there.
      return step ? `H${x}V${y}` : `L${x},${y}`;
    })
    .join('');
}

/** Lays a chart out for a width in pixels. */
export function layOutChart(input: ChartInput, width: number): ChartDrawing {
  const { series, range, chartType, thresholds, areas, yMax, yStep } = input;
  const isStacked = chartType === 'stackedBar';
  const slots = divideRange(range, series);
  const placed = isStacked
    ? thinStacks(series, range, slots)
    : series.map((each) => downsampleMaxPerBucket(each, range, slots));
  const hasRight = series.some(({ axis }) => axis === 'right');
  const valuesOn = (axis: 'left' | 'right') =>
    placed.flatMap((points, index) =>
      (series[index]?.axis ?? 'left') === axis ? points.map(({ value }) => value) : [],
    );
  const sums = new Map<number, number>();
  for (const { slot, value } of placed.flat()) sums.set(slot, (sums.get(slot) ?? 0) + value);

  // Thresholds and areas count too, or they could lie above the plot. Stacked bars are measured by
  // their sum in a slot: 30 and 50 need an axis for 80, which with a yStep of 20 ends at 100.
  const left = niceAxisScale(
    highestOf([
      yMax,
      ...(isStacked ? sums.values() : valuesOn('left')),
      ...thresholds.map(({ value }) => value),
      ...areas.map(({ to }) => to),
    ]),
    yStep,
  );
  const right = hasRight ? niceAxisScale(highestOf(valuesOn('right'))) : null;
  // A second axis needs as much room for its labels as the first, so the left margin is used on
  // both sides.
  const plot = {
    left: MARGIN.left,
    right: width - (hasRight ? MARGIN.left : MARGIN.right),
    top: MARGIN.top,
    bottom: CHART_HEIGHT - MARGIN.bottom,
  };
  const plotWidth = plot.right - plot.left;
  const slotWidth = plotWidth / slots.count;
  // Half a slot is added to reach its middle: with slots 10 pixels wide, slot 0 lies 5 pixels into
  // the plot.
  const xOf = (slot: number) => plot.left + (slot + 0.5) * slotWidth;
  const yOn = (scale: AxisScale) => (value: number) =>
    plot.bottom - (value / scale.max) * (plot.bottom - plot.top);

  const edgeOf = (slot: number) => Math.round(plot.left + slot * slotWidth);
  // The pixels left free in a slot. At a width of 20, 6 are spare and the bar gets 14; at 5, one
  // is kept as a gap; at 3 or less, bars touch.
  const spare = Math.max(slotWidth > 3 ? 1 : 0, Math.round(slotWidth - WIDEST_BAR));
  // The sum reached so far in each slot. barsPath adds to it, so it must run once for each series
  // and in their order; a second run would stack the bars on themselves.
  const heights = new Map<number, number>();
  /** On whole pixels, so that neighbours neither overlap nor leave a gap of chance. */
  function barsPath(points: readonly PlacedPoint[]): string {
    return points
      .map(({ slot, value }) => {
        const below = heights.get(slot) ?? 0;
        heights.set(slot, below + value);
        const [bottom, top] = [yOn(left)(below).toFixed(1), yOn(left)(below + value).toFixed(1)];
        const start = edgeOf(slot) + Math.floor(spare / 2);
        const end = edgeOf(slot + 1) - Math.ceil(spare / 2);
        // At least one pixel wide, even where both edges of a slot round to the same pixel.
        return `M${start},${bottom}V${top}H${Math.max(start + 1, end)}V${bottom}Z`;
      })
      .join('');
  }

  return {
    plot,
    left,
    right,
    slots,
    xOf,
    // Not bound to slots, for marks at their exact time. The minimum of 1 avoids a division by
    // zero when the range is empty.
    xAt: (atUnixMs) =>
      plot.left +
      ((atUnixMs - range.fromUnixMs) / Math.max(1, range.toUnixMs - range.fromUnixMs)) * plotWidth,
    yOf: yOn(left),
    drawn: series.map((each, index) => {
      const points = placed[index] ?? [];
      const yOf = yOn(each.axis === 'right' && right ? right : left);
      const path = isStacked ? barsPath(points) : linePath(each, points, slots, xOf, yOf);
      return { series: each, points, path, yOf };
    }),
  };
}
