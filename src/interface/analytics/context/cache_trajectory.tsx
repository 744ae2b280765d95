/*
 * Plots how the cache hit rate of one session went over its latest calls. placePoints turns the
 * calls into positions in percent, which the SVG line and the HTML dots above it share. The note
 * beside the title tells how many calls are drawn, how many the session has, and its overall rate.
 * With fewer than two points there is no line to draw, and a note takes the place of the plot.
 */
import { useFormats } from '../../texts/formats';
import { EmptyNote, PanelSection } from '../parts/panel_section';
import type { CacheTrajectory as Trajectory } from './cache_points';
import { useContextTexts } from './context_texts';

/**
 * Counted before calls without a rate drop out, so fewer may be drawn.
 */
const SHOWN_POINTS = 24;
/**
 * Up to this many points each get a dot; beyond it, just the first and the last do.
 */
const MARKED_POINTS = 8;

/** The places of the latest calls on a plot of 100 by 100; a call without a rate leaves a gap. */
function placePoints(points: Trajectory['points']) {
  // Taken from the end, as the points run from old to new.
  const latest = points.slice(-SHOWN_POINTS);
  // The index counts calls without a rate too, so the others keep their places and the line spans
  // the gap. With 24 calls the step is 100 / 23, about 4.35. A single call goes to the middle,
  // where the division would be 0 / 0. The vertical axis points down: a rate of 0.9 lands at 10,
  // and rates outside 0 to 1 are held at the edge.
  return latest.flatMap(({ callId, cacheHitRate }, index) =>
    cacheHitRate === null
      ? []
      : {
          callId,
          rate: cacheHitRate,
          x: latest.length === 1 ? 50 : (index / (latest.length - 1)) * 100,
          y: Math.min(100, Math.max(0, 100 - cacheHitRate * 100)),
        },
  );
}

interface CacheTrajectoryProps {
  /**
   * Without one the plot is empty: the note counts 0 calls and the text for no trajectory shows.
   */
  trajectory: Trajectory | undefined;
  sessionLabel: string;
}

export function CacheTrajectory({ trajectory, sessionLabel }: CacheTrajectoryProps) {
  const texts = useContextTexts();
  const { formatCount, formatPercent } = useFormats();
  const points = placePoints(trajectory?.points ?? []);
  // The ends are those of the drawn points, which needn't be the ends of the session.
  const marked =
    points.length <= MARKED_POINTS
      ? points
      : points.filter((_, index) => index === 0 || index === points.length - 1);
  // The SVG is stretched to its frame without keeping its proportions. That is why the strokes
  // don't scale and why the dots are HTML elements, placed by the same percentages: circles inside
  // the SVG would turn into ovals. The plot is a single image to screen readers, with the rates
  // read out in its label.
  return (
    <PanelSection
      title={texts.trajectory}
      testid="context-cache-trajectory"
      note={texts.trajectoryNote(
        formatCount(points.length),
        formatCount(trajectory?.points.length ?? 0),
        formatPercent(trajectory?.cacheHitRate),
      )}
      aside={<span className="max-w-60 truncate text-muted-foreground text-xs">{sessionLabel}</span>}
    >
      <div data-testid="context-cache-trajectory-frame" className="my-card-pad-sm flex h-chart">
        {points.length < 2 ? (
          <EmptyNote className="flex-1">{texts.noTrajectory}</EmptyNote>
        ) : (
          <>
            <div
              aria-hidden
              className="-my-card-pad-sm flex flex-col justify-between pr-card-pad-sm text-right text-2xs text-muted-foreground tabular-nums"
            >
              <span>100%</span>
              <span>50%</span>
              <span>0%</span>
            </div>
            <div
              data-testid="data-session-cache-trajectory"
              role="img"
              aria-label={`${texts.trajectoryPlot}: ${points.map(({ rate }) => formatPercent(rate)).join(', ')}`}
              className="relative flex-1"
            >
              <svg
                aria-hidden="true"
                viewBox="0 0 100 100"
                preserveAspectRatio="none"
                className="absolute size-full overflow-visible"
              >
                {[0, 50, 100].map((y) => (
                  <line
                    key={y}
                    x2={100}
                    y1={y}
                    y2={y}
                    vectorEffect="non-scaling-stroke"
                    className={y === 100 ? 'stroke-border' : 'stroke-border-subtle'}
                  />
                ))}
                <polyline
                  points={points.map(({ x, y }) => `${x},${y}`).join(' ')}
                  fill="none"
                  strokeWidth={1.5}
                  strokeLinejoin="round"
                  vectorEffect="non-scaling-stroke"
                  className="stroke-c1"
                />
              </svg>
              {marked.map(({ callId, rate, x, y }) => (
                <i
                  key={callId}
                  title={formatPercent(rate)}
                  className="-translate-1/2 absolute size-card-pad-sm rounded-full border-2 border-card bg-c1"
                  style={{ left: `${x}%`, top: `${y}%` }}
                />
              ))}
            </div>
          </>
        )}
      </div>
    </PanelSection>
  );
}
