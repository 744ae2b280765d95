/*
 * Draws token usage as stacked bars in an SVG, with a readout above and a table of the same
 * figures below. The bars arrive ready made; here they are only scaled to pixels. One piece of
 * state, the index of the hovered bar, decides which bar the readout and the dashed line describe,
 * and without it the peak is used. Colours follow the index stored in each segment, so a model
 * looks the same in the bars and the readout.
 */
import { useState } from 'react';
import { useFormats } from '../../texts/formats';
import { useAnalyticsTexts } from '../analytics_texts';
import { FiguresTable } from '../chart/figures_table';
import { useElementWidth } from '../chart/use_element_width';
import { ValueAxis } from '../chart/value_axis';
import type { RangePreset } from '../query/time_ranges';
import { useModelsTexts } from './models_texts';
import {
  findPeak,
  formatBucketSpan,
  labelTimeAxis,
  type ModelTokens,
  niceAxisMax,
  type TokenBar,
} from './token_bars';

/** The models that matter most come first; many of them would push the chart out of sight. */
export const LEGEND_ENTRIES = 8;

/**
 * Pixels of the SVG. The left margin holds the value labels and the bottom one the time labels.
 */
const TOKEN_BAR_GEOMETRY = { height: 192, left: 48, right: 16, top: 12, bottom: 28 };
/**
 * 192 - 12 - 28 = 152 pixels for the highest axis value.
 */
const PLOT_HEIGHT = TOKEN_BAR_GEOMETRY.height - TOKEN_BAR_GEOMETRY.top - TOKEN_BAR_GEOMETRY.bottom;
/**
 * SVG counts y downwards, so the zero line is at the larger value, 12 + 152 = 164.
 */
const PLOT_BOTTOM = TOKEN_BAR_GEOMETRY.top + PLOT_HEIGHT;
/**
 * Below this width the chart keeps its size and its container scrolls sideways.
 */
const LEAST_WIDTH = 640;
/**
 * Quarters of the axis maximum, from the top line down to zero.
 */
const GRID_LINES = [4, 3, 2, 1, 0] as const;

/**
 * Indexes count from zero and the CSS variables from one: index 0 gives --c1.
 */
const seriesColor = (colorIndex: number): string => `var(--c${colorIndex + 1})`;

export function Swatch({ colorIndex }: { colorIndex: number }) {
  return (
    <i
      aria-hidden
      className="size-card-pad-sm shrink-0 rounded-xs"
      style={{ background: seriesColor(colorIndex) }}
    />
  );
}

interface PlacedSegment extends ModelTokens {
  top: number;
  height: number;
  isTop: boolean;
}

/**
 * Stacks upwards from the zero line, so the order of the segments is their order from the bottom.
 * With an axis maximum of 1000, segments of 500 and 250 become 76 and 38 pixels high, with their
 * tops at 88 and 50. The maximum must be above zero, which niceAxisMax ensures.
 */
function stackSegments(segments: readonly ModelTokens[], axisMax: number): PlacedSegment[] {
  let bottom = PLOT_BOTTOM;
  return segments.map((segment, index) => {
    const height = (segment.tokens / axisMax) * PLOT_HEIGHT;
    bottom -= height;
    return { ...segment, top: bottom, height, isTop: index === segments.length - 1 };
  });
}

/** A bar's piece, the topmost one with rounded shoulders. */
function segmentPath({ top, height, isTop }: PlacedSegment, x: number, width: number): string {
  // A hair of the ground between two models keeps them apart.
  const gap = !isTop && height > 3 ? 1 : 0;
  // Limited by half the width and by the height, so that the curves of a narrow or flat piece
  // neither cross nor reach below its base.
  const radius = isTop ? Math.min(3, width / 2, height) : 0;
  // Runs from the bottom left up, around both shoulders and down the right side. With a radius of
  // 0 the curves vanish and a plain rectangle is left.
  return `M${x},${top + height}V${top + gap + radius}q0,${-radius} ${radius},${-radius}h${width - 2 * radius}q${radius},0 ${radius},${radius}V${top + height}Z`;
}

/**
 * Lists the models by tokens, largest first, unlike the bar, which stacks them by colour index.
 */
function Readout({ bar, caption }: { bar: TokenBar; caption: string }) {
  const texts = useModelsTexts();
  const { moreEntries } = useAnalyticsTexts();
  const { formatCompactCount } = useFormats();
  // toSorted returns a copy; sorting in place would change the order in which the chart stacks the
  // same segments.
  const segments = bar.segments.toSorted((left, right) => right.tokens - left.tokens);
  // One entry over the limit is still shown, since a note about a single hidden one would take its
  // place anyway. Nine models are all listed; ten become eight and a note for two.
  const shown = segments.length > LEGEND_ENTRIES + 1 ? segments.slice(0, LEGEND_ENTRIES) : segments;
  return (
    <p
      data-testid="data-model-token-bars-readout"
      className="flex min-h-icon-md flex-wrap items-center gap-x-panel gap-y-stack text-xs tabular-nums"
    >
      <span className="text-muted-foreground">{caption}</span>
      <strong className="font-semibold">{texts.tokens(formatCompactCount(bar.total))}</strong>
      {shown.map(({ modelId, tokens, colorIndex }) => (
        <span key={modelId} className="flex items-center gap-control-tight">
          <Swatch colorIndex={colorIndex} />
          {modelId}
          <span className="text-muted-foreground">{formatCompactCount(tokens)}</span>
        </span>
      ))}
      {shown.length < segments.length && (
        <span className="text-muted-foreground">{moreEntries(segments.length - shown.length)}</span>
      )}
    </p>
  );
}

export function TokenChart({ bars, range }: { bars: readonly TokenBar[]; range: RangePreset }) {
  const texts = useModelsTexts();
  const formats = useFormats();
  const [area, measuredWidth] = useElementWidth();
  const [hovered, setHovered] = useState<number | null>(null);
  const { left, right, top, height } = TOKEN_BAR_GEOMETRY;
  const width = Math.max(LEAST_WIDTH, measuredWidth);
  const plotWidth = width - left - right;
  // Each bar owns an equal slot, which also serves as its hover area, so the gaps between bars
  // react too.
  const slot = plotWidth / bars.length;
  // The second limit keeps a few bars from turning into slabs. On a plot 576 wide, 24 bars are
  // about 15 wide, while a single one stops at about 92 instead of 369.
  const barWidth = Math.min(slot * 0.64, plotWidth * 0.16);
  // Without bars Math.max gives -Infinity, which niceAxisMax raises to 1, so the axis still gets a
  // usable scale.
  const axisMax = niceAxisMax(Math.max(...bars.map(({ total }) => total)));
  // A hovered index can outlive its bars when the range changes; if it points past the end, the
  // peak takes over. Without any figures that is the last bar, which gets the dashed line but no
  // readout.
  const marked = (hovered === null ? undefined : bars[hovered]) ?? findPeak(bars);
  const centerOf = (index: number) => left + (index + 0.5) * slot;
  const captionOf = (bar: TokenBar) => formatBucketSpan(formats, bar, range, texts.wholeDay);

  // The drawing waits for a measured width, while the minimum height holds its place. The
  // transparent hover areas come last in the SVG, because later shapes lie on top and receive the
  // pointer. Bars without tokens are left out of the table.
  return (
    <>
      {marked && marked.total > 0 && <Readout bar={marked} caption={captionOf(marked)} />}
      <div ref={area} className="overflow-x-auto" style={{ minHeight: height }}>
        {measuredWidth > 0 && (
          <svg
            data-testid="data-model-token-bars-chart"
            role="img"
            aria-label={texts.chart}
            width={width}
            height={height}
            className="block text-2xs tabular-nums"
            onPointerLeave={() => setHovered(null)}
          >
            <ValueAxis
              plot={{ left, right: width - right }}
              values={GRID_LINES.map((line) => (axisMax * line) / 4)}
              yOf={(value) => top + PLOT_HEIGHT * (1 - value / axisMax)}
              labelOf={formats.formatCompactCount}
            />
            {marked && (
              <line
                x1={centerOf(bars.indexOf(marked))}
                x2={centerOf(bars.indexOf(marked))}
                y1={top}
                y2={PLOT_BOTTOM}
                className="stroke-border"
                strokeDasharray="3 3"
              />
            )}
            {bars.map((bar, index) =>
              stackSegments(bar.segments, axisMax).map((segment) => (
                <path
                  key={`${bar.start}:${segment.modelId}`}
                  d={segmentPath(segment, centerOf(index) - barWidth / 2, barWidth)}
                  fill={seriesColor(segment.colorIndex)}
                />
              )),
            )}
            {labelTimeAxis(formats, bars, range, plotWidth).map(({ index, text }) => (
              <text
                key={index}
                x={centerOf(index)}
                y={height - 8}
                textAnchor="middle"
                className="fill-muted-foreground"
              >
                {text}
              </text>
            ))}
            {bars.map((bar, index) => (
              <rect
                key={bar.start}
                x={left + index * slot}
                y={top}
                width={slot}
                height={PLOT_HEIGHT}
                fill="transparent"
                onPointerEnter={() => setHovered(index)}
              />
            ))}
          </svg>
        )}
      </div>
      <FiguresTable
        caption={texts.chart}
        columns={[texts.time, 'Token']}
        rows={bars
          .filter(({ total }) => total > 0)
          .map((bar) => ({ key: bar.start, cells: [captionOf(bar), formats.formatCount(bar.total)] }))}
      />
    </>
  );
}
