/*
 * Draws series over time as an SVG, with a readout that follows the pointer and a hidden table of
 * the same data for screen readers. TimeSeriesChart shows a note when there are no points;
 * otherwise it renders Plot and PeriodsTable side by side. Plot measures its width, has
 * layOutChart compute the geometry and hands that drawing to Axes and Readout, so that they share
 * one set of scales. The pointer's slot is state of Plot, so moving it leaves the table alone.
 */
import { memo, type PointerEvent, useMemo, useState } from 'react';
import { DAY_MS } from '../../../shared/durations';
import { mergeClasses } from '../../design/merge_classes';
import { useFormats } from '../../texts/formats';
import { EmptyNote } from '../parts/panel_section';
import { timeTicks } from './chart_axes';
import { CHART_HEIGHT, type ChartDrawing, type ChartInput, layOutChart } from './chart_geometry';
import { type ChartRange, type ChartSeries, downsampleMaxPerBucket, pickAlertMarkers } from './chart_series';
import { useChartTexts } from './chart_texts';
import { FiguresTable } from './figures_table';
import { useElementWidth } from './use_element_width';
import { ValueAxis } from './value_axis';

/**
 * The room in pixels that is reckoned for one time label; it decides how many there are.
 */
const LABEL_WIDTH = 84;
/**
 * An estimate, since the text isn't measured before it is placed.
 */
const CHARACTER_WIDTH = 6;
const TABLE_PERIODS = 12;
const READOUT_GAP = 10;
/** Of the longest one. */
const READOUT_HEIGHT = 270;
/**
 * One shared array as the default for thresholds and areas. A fresh [] on each render would count
 * as a change and make useMemo lay the chart out again.
 */
const none: readonly never[] = [];

/**
 * What the layout needs beyond series and range may be left out; Plot fills in the defaults.
 */
interface TimeSeriesChartProps extends Partial<Omit<ChartInput, 'series' | 'range'>> {
  /**
   * Names must be unique within a chart: they serve as React keys in the legend, the paths and the
   * readout.
   */
  series: readonly ChartSeries[];
  range: ChartRange;
  unit: string;
  secondaryUnit?: string;
  stackedTotalLabel?: string;
  emptyText: string;
  ariaLabel: string;
}

const colorOf = (token: string): string => `var(${token})`;
/**
 * A series on the right axis without a secondary unit gets no unit, rather than the one of the
 * left axis.
 */
const unitOf = ({ axis }: ChartSeries, props: TimeSeriesChartProps): string =>
  axis === 'right' ? (props.secondaryUnit ?? '') : props.unit;

function useTimeText({ fromUnixMs, toUnixMs }: ChartRange): (unixMs: number) => string {
  const { formatClock, formatMonthDay } = useFormats();
  // Beyond one day a clock time alone would be ambiguous, so the date goes before it. A range of
  // exactly one day still shows the clock only.
  return toUnixMs - fromUnixMs > DAY_MS
    ? (unixMs) => `${formatMonthDay(unixMs)} ${formatClock(unixMs)}`
    : formatClock;
}

interface AxesProps {
  drawing: ChartDrawing;
  width: number;
  props: TimeSeriesChartProps;
}

function Axes({ drawing, width, props }: AxesProps) {
  const { formatCount } = useFormats();
  const timeText = useTimeText(props.range);
  const { plot, left, right, yOf, xAt } = drawing;
  // The maximum is a whole number of steps, and rounding removes the error of dividing fractions.
  // A maximum of 100 with steps of 20 gives six values, 0 to 100.
  const steps = Array.from({ length: Math.round(left.max / left.step) + 1 }, (_, index) => index * left.step);
  // The right scale has steps of its own, which needn't meet the lines of the left one, so only
  // its bottom, middle and top are labelled.
  const rightSteps = right ? [0, right.max / 2, right.max] : [];
  // A plot 568 pixels wide has room for 6.8 labels, so an hour is labelled every 10 minutes: steps
  // of 5 would need 12.
  const labels = timeTicks(props.range, (plot.right - plot.left) / LABEL_WIDTH).map((time) => {
    // Labels are centred on their time, so half of the estimated width has to fit to the right: 11
    // characters keep the middle at least 33 pixels from the edge.
    const text = timeText(time);
    // The last one would reach beyond the chart.
    return { time, text, x: Math.min(xAt(time), width - (text.length * CHARACTER_WIDTH) / 2) };
  });
  return (
    <g className="fill-muted-foreground text-2xs tabular-nums">
      <ValueAxis plot={plot} values={steps} yOf={yOf} labelOf={(value) => formatCount(value) + props.unit} />
      {right &&
        rightSteps.map((value) => (
          <text
            key={value}
            x={plot.right + 8}
            y={plot.bottom - (value / right.max) * (plot.bottom - plot.top)}
            dy="0.32em"
          >
            {formatCount(value)}
            {props.secondaryUnit}
          </text>
        ))}
      {labels.map(({ time, text, x }) => (
        <text key={time} x={x} y={CHART_HEIGHT - 8} textAnchor="middle">
          {text}
        </text>
      ))}
    </g>
  );
}

/**
 * Keeps a slot rather than a pixel, because the guide line and the readout both look things up by
 * slot.
 */
interface Hover {
  slot: number;
  /** The chart's place in the window: the readout can be higher than the card around it. */
  origin: { left: number; top: number };
}

/** The values of all series at the place under the pointer. */
function Readout({
  drawing,
  hover: { slot, origin },
  props,
}: {
  drawing: ChartDrawing;
  hover: Hover;
  props: TimeSeriesChartProps;
}) {
  const { formatDecimal, formatCallSpan } = useFormats();
  const { plot, drawn, slots, xOf } = drawing;
  // The slot's number gives its time back: with slots of 10,000 ms, slot 123 starts 1,230,000 ms
  // into the range.
  const start = props.range.fromUnixMs + slot * slots.lengthMs;
  // A series without a point in this slot is left out, not shown as zero.
  const shown = drawn.flatMap(({ series, points }) => {
    const point = points.find((candidate) => candidate.slot === slot);
    return point ? { series, point } : [];
  });
  // Shown for stacked bars only. Their points in a slot come from one moment, picked by
  // thinStacks, so this sum did occur.
  const total = shown.reduce((sum, { point }) => sum + point.value, 0);
  // In the right half the box goes to the left of the guide line, so that it doesn't run out of
  // the chart on that side.
  const isOnLeft = xOf(slot) > (plot.left + plot.right) / 2;
  // The box is fixed, so it needs window coordinates: the chart's origin plus the place within it.
  // Its top is capped to keep the reserved height in view: in a window 800 pixels high, a chart at
  // 700 gets its readout at 530. It ignores the pointer, or it could take it from the chart and
  // end the hover.
  return (
    <div
      className="pointer-events-none fixed z-tooltip flex flex-col gap-stack rounded-lg border border-border/half bg-popover px-badge-inset py-card-pad-sm text-popover-foreground text-xs tabular-nums shadow-md"
      style={{
        left: origin.left + xOf(slot) + (isOnLeft ? -READOUT_GAP : READOUT_GAP),
        top: `min(${origin.top}px, 100vh - ${READOUT_HEIGHT}px)`,
        translate: isOnLeft ? '-100%' : undefined,
      }}
    >
      <span className="text-muted-foreground">{formatCallSpan(start, start + slots.lengthMs)}</span>
      {shown.map(({ series, point }) => (
        <span key={series.name} className="flex items-center gap-control-tight whitespace-nowrap">
          <i className="size-card-pad-sm rounded-xs" style={{ background: colorOf(series.colorToken) }} />
          {series.name}
          <span className="ml-auto pl-card-gap">
            {formatDecimal(point.value)}
            {unitOf(series, props)}
          </span>
        </span>
      ))}
      {props.chartType === 'stackedBar' && shown.length > 1 && (
        <strong className="flex justify-between gap-card-gap font-semibold">
          {props.stackedTotalLabel}
          <span>
            {formatDecimal(total)}
            {props.unit}
          </span>
        </strong>
      )}
    </div>
  );
}

/**
 * Needs at least one point among its series, which TimeSeriesChart checks first; follow has
 * nothing to choose from otherwise.
 */
function Plot(props: TimeSeriesChartProps) {
  const { series, range, chartType = 'line', thresholds = none, areas = none, yMax = 0, yStep = 0 } = props;
  // The ref sits on the outer box, which is there even while the width is 0 and the SVG is held
  // back, so there is an element to measure.
  const [area, width] = useElementWidth();
  const [hovered, setHovered] = useState<Hover | null>(null);
  // Each pointer move renders this component again. The layout is reused as long as series, range,
  // thresholds and areas are the same objects and the plain values are equal.
  const drawing = useMemo(
    () => layOutChart({ series, range, chartType, thresholds, areas, yMax, yStep }, width),
    [series, range, chartType, thresholds, areas, yMax, yStep, width],
  );
  const { plot, drawn, slots, xOf, xAt, yOf } = drawing;

  function follow(event: PointerEvent<SVGSVGElement>): void {
    // The current target is the SVG that has the handler, not the path or circle under the
    // pointer, whose box would give a wrong origin.
    const { left, top } = event.currentTarget.getBoundingClientRect();
    // The reverse of xOf, as a fraction of slots. In a plot from 56 to 416 with 36 slots, a
    // pointer 121 pixels into the chart gives 65 / 360 × 36 − 0.5 = 6, the middle of slot 6.
    const place = ((event.clientX - left - plot.left) / (plot.right - plot.left)) * slots.count - 0.5;
    const distanceOf = (slot: number) => Math.abs(slot - place);
    // Looks through the points of all series, so over a gap the hover snaps to the nearest slot
    // that has a value. At equal distance the one found first stays. Without an initial value,
    // reduce throws on an empty list.
    const nearest = drawn
      .flatMap(({ points }) => points)
      .reduce((best, next) => (distanceOf(next.slot) < distanceOf(best.slot) ? next : best));
    setHovered({ slot: nearest.slot, origin: { left, top } });
  }

  // Later shapes cover earlier ones: areas lie at the back, and threshold labels come in a second
  // pass so that lines and markers don't cross them. Markers come from the full series, not the
  // thinned points, so they use xAt and the scale of their own series; a rate's marker can
  // therefore stand off its line of means. Stacked bars get none, since a value there isn't its
  // height in the chart.
  return (
    <div ref={area} className="relative h-chart">
      {width > 0 && (
        <svg
          role="img"
          aria-label={props.ariaLabel}
          width={width}
          height={CHART_HEIGHT}
          className="block"
          onPointerMove={follow}
          onPointerLeave={() => setHovered(null)}
        >
          {areas.map(({ from, to, colorToken }) => (
            <rect
              key={from}
              x={plot.left}
              width={plot.right - plot.left}
              y={yOf(to)}
              height={yOf(from) - yOf(to)}
              fill={colorOf(colorToken)}
              opacity={0.08}
            />
          ))}
          <Axes drawing={drawing} width={width} props={props} />
          {drawn.map(({ series: each, path }) =>
            chartType === 'stackedBar' ? (
              <path key={each.name} d={path} fill={colorOf(each.colorToken)} shapeRendering="crispEdges" />
            ) : (
              <path
                key={each.name}
                d={path}
                fill="none"
                stroke={colorOf(each.colorToken)}
                strokeWidth={1.5}
                strokeLinecap="round"
                strokeLinejoin="round"
              />
            ),
          )}
          {thresholds.map(({ value, label, colorToken = '--warning' }) => (
            <line
              key={label}
              x1={plot.left}
              x2={plot.right}
              y1={yOf(value)}
              y2={yOf(value)}
              stroke={colorOf(colorToken)}
              strokeDasharray="4 3"
            />
          ))}
          {chartType === 'line' &&
            drawn.map(({ series: each, yOf: yOfSeries }) =>
              pickAlertMarkers(each).map(({ atUnixMs, value, detail, alertColorToken = '--warning' }) => (
                <circle
                  key={`${each.name}:${atUnixMs}`}
                  cx={xAt(atUnixMs)}
                  cy={yOfSeries(value)}
                  r={3.5}
                  fill={colorOf(alertColorToken)}
                  className="stroke-card"
                  strokeWidth={1.5}
                >
                  <title>{detail ?? each.name}</title>
                </circle>
              )),
            )}
          {thresholds.map(({ value, label }) => (
            <text
              key={label}
              x={plot.right - 4}
              y={yOf(value) - 4}
              textAnchor="end"
              className="fill-foreground stroke-card text-2xs"
              strokeWidth={3}
              paintOrder="stroke"
            >
              {label}
            </text>
          ))}
          {hovered !== null && (
            <line
              x1={xOf(hovered.slot)}
              x2={xOf(hovered.slot)}
              y1={plot.top}
              y2={plot.bottom}
              className="stroke-border"
              strokeDasharray="3 3"
            />
          )}
        </svg>
      )}
      {hovered !== null && <Readout drawing={drawing} hover={hovered} props={props} />}
    </div>
  );
}

function Legend({ series }: { series: readonly ChartSeries[] }) {
  // Hidden from screen readers, because the table names the series in its column heads.
  return (
    <ul aria-hidden className="flex flex-wrap gap-x-panel gap-y-stack text-muted-foreground text-xs">
      {series.map(({ name, colorToken }) => (
        <li key={name} className="flex items-center gap-control-tight">
          <i className="size-card-pad-sm rounded-xs" style={{ background: colorOf(colorToken) }} />
          {name}
        </li>
      ))}
    </ul>
  );
}

/** One value of each series in each period. */
function summarisePeriods(series: readonly ChartSeries[], range: ChartRange) {
  // A fixed division, unlike that of the drawing, so the table stays short: an hour gives twelve
  // periods of 5 minutes.
  const slots = { count: TABLE_PERIODS, lengthMs: (range.toUnixMs - range.fromUnixMs) / TABLE_PERIODS };
  // Each series is thinned by itself, even for stacked bars, so the values of one row may be of
  // different moments and needn't add up to a bar.
  const placed = series.map((each) => downsampleMaxPerBucket(each, range, slots));
  // Thinned points leave empty slots out, so they are found by slot and not by index. A period in
  // which no series has a value is dropped; one with a value of 0 stays.
  return Array.from({ length: TABLE_PERIODS }, (_, slot) => ({
    start: range.fromUnixMs + slot * slots.lengthMs,
    end: range.fromUnixMs + (slot + 1) * slots.lengthMs,
    values: placed.map((points) => points.find((point) => point.slot === slot)?.value),
  })).filter(({ values }) => values.some((value) => value !== undefined));
}

/**
 * The cells must follow the order of the columns: the time first, then the series as given. A
 * series without a value in a period shows a dash, which keeps it apart from a real 0.
 */
function PeriodsTable(props: TimeSeriesChartProps) {
  const { series, range, ariaLabel } = props;
  const texts = useChartTexts();
  const { formatDecimal } = useFormats();
  const timeText = useTimeText(range);
  const periods = useMemo(() => summarisePeriods(series, range), [series, range]);
  return (
    <FiguresTable
      caption={ariaLabel}
      columns={[
        texts.time,
        ...series.map(({ name, isRate }) => (isRate ? texts.mean(name) : texts.highest(name))),
      ]}
      rows={periods.map(({ start, end, values }) => ({
        key: start,
        cells: [
          `${timeText(start)}–${timeText(end)}`,
          ...series.map((each, index) =>
            values[index] === undefined ? '—' : formatDecimal(values[index]) + unitOf(each, props),
          ),
        ],
      }))}
    />
  );
}

/** Values over time, as lines or as bars that stand on each other. Give it the same records to keep it still. */
export const TimeSeriesChart = memo(function TimeSeriesChart(props: TimeSeriesChartProps) {
  const { series, emptyText } = props;
  // Counts the points as given, before thinning. Points outside the range count too, and the
  // layout moves them to the first or last slot.
  const pointCount = series.reduce((total, { points }) => total + points.length, 0);
  return (
    <div
      data-testid="time-series-chart"
      data-series-count={series.length}
      data-point-count={pointCount}
      className={mergeClasses('flex flex-col gap-item-gap')}
    >
      {series.length > 1 && <Legend series={series} />}
      {pointCount === 0 ? (
        // With the room of the legend that comes with the figures.
        <EmptyNote className={series.length > 0 ? 'h-chart' : 'h-[calc(var(--height-chart)+1.625rem)]'}>
          {emptyText}
        </EmptyNote>
      ) : (
        <>
          <Plot {...props} />
          <PeriodsTable {...props} />
        </>
      )}
    </div>
  );
});
