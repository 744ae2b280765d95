/*
 * Turns history buckets into the series, limit lines and colored areas that the charts draw.
 * Buckets without the needed figures are passed over, so a gap in the history gives no point
 * instead of a zero. Processes are first joined by kind within a bucket and then spread over one
 * series per kind, while frame and daemon figures go into their points directly. The builders keep
 * no state between calls, so the views can hold on to a result until an argument changes.
 */
import {
  FRAME_TIER_LIMITS,
  type PerfHistoryBucket,
  type PerfProcessFigures,
} from '../../../../shared/api/perf_history';
import type { ChartArea, ChartPoint, ChartSeries, ChartThreshold } from '../../chart/chart_series';
import { roundTo, snapCeilingFps } from '../monitor/frame_baseline';
import { PROCESS_KIND_ORDER, type ProcessKind, processKindOf } from '../monitor/process_kinds';
import type { PerformanceTexts } from './performance_texts';

const kindColors: Readonly<Record<ProcessKind, string>> = {
  main: '--c1',
  renderer: '--c6',
  gpu: '--c5',
  network: '--c2',
  audio: '--c3',
  storage: '--c4',
  utility: '--muted-foreground',
  sandbox: '--muted-foreground',
  unknown: '--muted-foreground',
};
/** Of these the busiest process counts; those of other kinds are added up. */
const peakKinds: readonly ProcessKind[] = ['main', 'gpu', 'network'];

/**
 * The figures that can be joined. A single process already has this shape and can stand for its
 * kind.
 */
type KindFigures = Pick<PerfProcessFigures, 'cpuPercent' | 'idleWakeupsPerSecond' | 'memoryMb' | 'degraded'>;

/**
 * Folds the processes of one bucket into one entry per kind. Two gpu processes at 10 and 15
 * percent give 15, two renderers give 25. Each figure is joined by itself, so the peaks of a kind
 * may come from different processes. One degraded process marks the whole kind.
 */
function gatherKinds(processes: readonly PerfProcessFigures[]): Map<ProcessKind, KindFigures> {
  const kinds = new Map<ProcessKind, KindFigures>();
  for (const process of processes) {
    const kind = processKindOf(process.processType, process.serviceName);
    const known = kinds.get(kind);
    const join = (left: number, right: number) =>
      peakKinds.includes(kind) ? Math.max(left, right) : left + right;
    // The first process of a kind is stored as it is and later ones lead to a new object, so the
    // history passed in is not changed.
    kinds.set(
      kind,
      known
        ? {
            cpuPercent: join(known.cpuPercent, process.cpuPercent),
            idleWakeupsPerSecond: join(known.idleWakeupsPerSecond, process.idleWakeupsPerSecond),
            memoryMb: join(known.memoryMb, process.memoryMb),
            degraded: known.degraded || process.degraded,
          }
        : process,
    );
  }
  return kinds;
}

interface ProcessSeries {
  cpu: ChartSeries[];
  wakeups: ChartSeries[];
  memory: ChartSeries[];
}

/** A series for each kind of process, by what it takes. */
export function buildProcessSeries(
  buckets: readonly PerfHistoryBucket[],
  kindNames: Readonly<Record<ProcessKind, string>>,
  texts: Pick<PerformanceTexts, 'degradedPoint'>,
): ProcessSeries {
  // Each list grows in the order of the buckets, so its points are in order of time only if the
  // buckets are.
  const points = new Map<ProcessKind, Record<keyof ProcessSeries, ChartPoint[]>>();
  for (const { bucketStartUnixMs: atUnixMs, process } of buckets) {
    for (const [kind, figures] of gatherKinds(process?.processes ?? [])) {
      const own = points.get(kind) ?? { cpu: [], wakeups: [], memory: [] };
      points.set(kind, own);
      // A degraded kind marks both its CPU and its wakeup point, whichever figure was the cause.
      // The detail takes the rounded value, so that it matches the point.
      const point = (exact: number): ChartPoint => {
        const value = roundTo(exact, 1);
        if (!figures.degraded) return { atUnixMs, value };
        const detail = texts.degradedPoint(kindNames[kind], value);
        return { atUnixMs, value, alert: true, alertColorToken: '--destructive', detail };
      };
      own.cpu.push(point(figures.cpuPercent));
      own.wakeups.push(point(figures.idleWakeupsPerSecond));
      // Memory points carry no alert, even for a degraded kind.
      own.memory.push({ atUnixMs, value: roundTo(figures.memoryMb, 1) });
    }
  }
  // Follows the fixed order of kinds and not that of their first appearance, so series keep their
  // places from period to period. Kinds without points are dropped.
  const seriesOf = (metric: keyof ProcessSeries): ChartSeries[] =>
    PROCESS_KIND_ORDER.flatMap((kind) => {
      const own = points.get(kind);
      return own ? { name: kindNames[kind], colorToken: kindColors[kind], points: own[metric] } : [];
    });
  return { cpu: seriesOf('cpu'), wakeups: seriesOf('wakeups'), memory: seriesOf('memory') };
}

const tierColors = { yellow: '--warning', orange: '--warning-strong', red: '--destructive' } as const;
const toPercent = (share: number): number => Math.round(share * 100);
/** Displays that differ by less are taken for one. */
const SAME_CEILING_FPS = 5;

interface FrameChart {
  series: ChartSeries[];
  /** How good a rate is; only where the display stayed the same. */
  areas: ChartArea[];
  /**
   * Limits on dropped frames, drawn as rates. Left empty together with the areas when the display
   * changed.
   */
  thresholds: ChartThreshold[];
  yMax: number;
}

export function buildFrameChart(
  buckets: readonly PerfHistoryBucket[],
  baselineMs: number,
  texts: PerformanceTexts,
): FrameChart {
  // Used for buckets recorded without a ceiling, and for everything when there are no frames.
  const usual = snapCeilingFps(1000 / baselineMs);
  const frames = buckets.flatMap(({ frame }) => frame ?? []);
  const ceilings = frames.map(({ ceilingFps = usual }) => ceilingFps);
  // With no frames both ends start at the usual rate, so their difference is 0.
  const [lowest, highest] = ceilings.reduce(
    ([low, high], ceiling) => [Math.min(low, ceiling), Math.max(high, ceiling)],
    [ceilings[0] ?? usual, ceilings[0] ?? usual],
  );
  const latest = ceilings.at(-1) ?? usual;
  // Areas and lines are measured from one ceiling, so they would mislead where it changed.
  // Ceilings of 60 and 120 count as varying; 60 and 55 do not, as a difference of exactly 5 is
  // still allowed.
  const varies = highest - lowest > SAME_CEILING_FPS;
  // All three series come from the same frames, so their points share the same times. Only the
  // average rate carries alerts, by the tier stored in the bucket, and frame times use the right
  // axis because they are milliseconds.
  const series: ChartSeries[] = [
    {
      name: texts.averageFps,
      colorToken: '--c1',
      isRate: true,
      points: frames.map(({ bucketStartUnixMs, avgFps, dropRatio, maxFrameMs, tier }) => ({
        atUnixMs: bucketStartUnixMs,
        value: avgFps,
        ...(tier !== 'none' && {
          alert: true,
          alertColorToken: tierColors[tier],
          detail: texts.frameFigures(avgFps, toPercent(dropRatio), maxFrameMs),
        }),
      })),
    },
    {
      name: texts.ceilingFps,
      colorToken: '--c6',
      step: true,
      points: frames.map(({ bucketStartUnixMs }, index) => ({
        atUnixMs: bucketStartUnixMs,
        value: ceilings[index] ?? usual,
      })),
    },
    {
      name: texts.longestFrame,
      colorToken: '--muted-foreground',
      axis: 'right',
      points: frames.map(({ bucketStartUnixMs, maxFrameMs }) => ({
        atUnixMs: bucketStartUnixMs,
        value: maxFrameMs,
      })),
    },
  ];
  // With a latest ceiling of 60, a limit of 0.25 would put its line at 45 fps.
  const lineOf = (tier: keyof typeof tierColors, label: (share: number) => string): ChartThreshold => ({
    value: latest * (1 - FRAME_TIER_LIMITS[tier].dropRatio),
    label: label(toPercent(FRAME_TIER_LIMITS[tier].dropRatio)),
    colorToken: tierColors[tier],
  });
  // The axis leaves 5 percent of room and ends on a multiple of 20: a ceiling of 60 gives 63 and
  // so 80, one of 120 gives 126 and so 140. The areas meet without gaps; at 60 the lowest one ends
  // at 30.
  return {
    series,
    yMax: Math.ceil((Math.max(highest, usual) * 1.05) / 20) * 20,
    areas: varies
      ? []
      : [
          { from: 0.92 * latest, to: 1.02 * latest, colorToken: '--success' },
          { from: 0.75 * latest, to: 0.92 * latest, colorToken: '--warning' },
          { from: 0.5 * latest, to: 0.75 * latest, colorToken: '--warning-strong' },
          { from: 0, to: 0.5 * latest, colorToken: '--destructive' },
        ],
    thresholds: varies
      ? []
      : [
          lineOf('yellow', texts.yellowLine),
          lineOf('orange', texts.orangeLine),
          lineOf('red', texts.redLine),
        ],
  };
}

export function buildDaemonSeries(
  buckets: readonly PerfHistoryBucket[],
  texts: PerformanceTexts,
): ChartSeries[] {
  const points = buckets.flatMap(({ daemon }) =>
    daemon
      ? {
          atUnixMs: daemon.bucketStartUnixMs,
          value: roundTo(daemon.maxDurationMs, 1),
          alert: daemon.degraded,
          detail: texts.daemonPoint(Math.round(daemon.maxDurationMs)),
        }
      : [],
  );
  // No series at all instead of one without points, since the daemon view tests the length to
  // choose between chart and note.
  return points.length > 0 ? [{ name: texts.daemonSeries, colorToken: '--c1', points }] : [];
}
