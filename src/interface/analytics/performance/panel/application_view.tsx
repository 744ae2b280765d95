/*
 * Draws the application scope of the performance panel: process figures, limits, charts and tables
 * of records. The selection passed in holds the history buckets for the charts, while the
 * monitor's stores give the newest process snapshot, the frame baseline and the records. The
 * figures at the top thus show the present whatever period is chosen, and the charts and records
 * follow the period. The limits in texts and chart lines come from the shared constants, not from
 * numbers written here.
 */
import { useStore } from '@nanostores/react';
import { Activity, Cpu, Monitor, Timer } from 'lucide-react';
import { useMemo } from 'react';
import { FRAME_TIER_LIMITS, PERF_HISTORY_BUCKET_MS } from '../../../../shared/api/perf_history';
import type { ProcessMetricsEntry } from '../../../../shared/api/process_metrics';
import { useFormats } from '../../../texts/formats';
import { divideRange } from '../../chart/chart_series';
import { TimeSeriesChart } from '../../chart/time_series_chart';
import { FigureCard, FigureGrid } from '../../parts/figure_card';
import { PanelSection } from '../../parts/panel_section';
import { snapCeilingFps } from '../monitor/frame_baseline';
import { useMonitorTexts } from '../monitor/monitor_texts';
import { PERF_THRESHOLDS } from '../monitor/perf_thresholds';
import { processKindOf } from '../monitor/process_kinds';
import { perfMonitorStore } from '../monitor/start_perf_monitor';
import type { PerfSelection } from './perf_period';
import { formatPerfDuration, selectRecords } from './perf_records';
import { buildFrameChart, buildProcessSeries } from './perf_series';
import { usePerformanceTexts } from './performance_texts';
import { DegradeRecordTable, RecordCards } from './record_parts';
import { ThresholdBanner } from './threshold_banner';

const limits = PERF_THRESHOLDS;
/**
 * Their order is the order of the numbers that the banner joins with slashes.
 */
const tiers = ['yellow', 'orange', 'red'] as const;
/**
 * Formatted once for the banner, the caption of the bridge section and the hint on its card, so
 * all three show the same wording.
 */
const slowBridgeCall = formatPerfDuration(limits.bridgeSlowRequestMs);

export interface PerfViewProps {
  selection: PerfSelection;
  /**
   * Start of the period for the records, where 0 lets in everything from the beginning. The
   * matching end is part of the selection.
   */
  fromUnixMs: number;
  caption: string;
}

/**
 * Finds the entry with the largest figure in one pass. The earlier entry wins a tie: of 3, 7 and 7
 * percent the second is returned. An empty list gives undefined, which the cards show as a dash.
 */
function highestBy(
  entries: readonly ProcessMetricsEntry[],
  name: 'cpuPercent' | 'idleWakeupsPerSecond',
): ProcessMetricsEntry | undefined {
  return entries.reduce<ProcessMetricsEntry | undefined>(
    (found, entry) => (found && found[name] >= entry[name] ? found : entry),
    undefined,
  );
}

function ProcessFigures() {
  const texts = usePerformanceTexts();
  const { processKinds } = useMonitorTexts();
  const { formatCount, formatDecimal } = useFormats();
  const snapshot = useStore(perfMonitorStore.processSnapshot);
  // Without a snapshot the list is empty, so all four cards fall back to a dash and the collecting
  // text.
  const entries = snapshot?.entries ?? [];
  const cpu = highestBy(entries, 'cpuPercent');
  const wakeups = highestBy(entries, 'idleWakeupsPerSecond');
  // A snapshot may come without a delay, and 0 is a real measurement. The card therefore compares
  // with undefined: 0 reads as 0ms, and only a missing value becomes a dash.
  const delay = snapshot?.eventLoopDelay?.maxMs;
  const nameOf = (entry: ProcessMetricsEntry | undefined) =>
    entry ? processKinds[processKindOf(entry.type, entry.serviceName)] : texts.collecting;
  return (
    <FigureGrid testid="data-performance-kpis">
      <FigureCard
        testid="data-kpi-perf-process-count"
        label={texts.processCount}
        value={entries.length > 0 ? formatCount(entries.length) : '—'}
        hint={entries.length > 0 ? texts.processCountHint : texts.collecting}
        icon={Monitor}
      />
      <FigureCard
        testid="data-kpi-perf-process-cpu"
        label={texts.highestCpu}
        value={cpu ? `${formatDecimal(cpu.cpuPercent)}%` : '—'}
        hint={nameOf(cpu)}
        icon={Cpu}
      />
      <FigureCard
        testid="data-kpi-perf-process-wakeups"
        label={texts.highestWakeups}
        value={wakeups ? formatDecimal(wakeups.idleWakeupsPerSecond) + texts.perSecond : '—'}
        hint={nameOf(wakeups)}
        icon={Activity}
      />
      <FigureCard
        testid="data-kpi-perf-main-loop"
        label={texts.eventLoop}
        value={delay === undefined ? '—' : `${Math.round(delay)}ms`}
        hint={delay === undefined ? texts.collecting : texts.eventLoopHint(limits.mainEventLoopDelayMs)}
        icon={Timer}
      />
    </FigureGrid>
  );
}

/**
 * Folds the buckets into series by process kind and draws three charts over the same range. CPU
 * and memory are stacked with a total, while wakeups are not.
 */
function ProcessCharts({ selection: { buckets, range } }: Pick<PerfViewProps, 'selection'>) {
  const texts = usePerformanceTexts();
  const { processKinds } = useMonitorTexts();
  // Goes through every process of every bucket, so the result is kept until the buckets, names or
  // texts change.
  const series = useMemo(
    () => buildProcessSeries(buckets, processKinds, texts),
    [buckets, processKinds, texts],
  );
  // Only the texts can change here, since the limits are constants. Memory has no entry because
  // its chart draws no limit line.
  const thresholds = useMemo(
    () => ({
      cpu: [{ value: limits.processCpuPercent, label: texts.cpuLine(limits.processCpuPercent) }],
      wakeups: [
        {
          value: limits.processIdleWakeupsPerSecond,
          label: texts.wakeupLine(limits.processIdleWakeupsPerSecond),
        },
      ],
    }),
    [texts],
  );
  const shared = { range, emptyText: texts.collecting };
  // Times between measurements vary a little.
  const isLong = divideRange(range, series.cpu).lengthMs >= 2 * PERF_HISTORY_BUCKET_MS;
  // The notes change once the divided length reaches two history buckets; at 1.9 buckets the short
  // notes still apply. The CPU series decides this for the memory note as well.
  const [cpuNote, memoryNote] = isLong
    ? [texts.longCpuNote, texts.longMemoryNote]
    : [texts.cpuNote, texts.memoryNote];
  return (
    <>
      <PanelSection title={texts.cpuChart} note={cpuNote} testid="data-perf-process-cpu-chart">
        <TimeSeriesChart
          {...shared}
          series={series.cpu}
          chartType="stackedBar"
          stackedTotalLabel={texts.cpuTotal}
          thresholds={thresholds.cpu}
          unit="%"
          ariaLabel={texts.cpuLabel}
        />
      </PanelSection>
      <PanelSection title={texts.wakeupChart} note={texts.wakeupNote} testid="data-perf-process-wakeup-chart">
        <TimeSeriesChart
          {...shared}
          series={series.wakeups}
          thresholds={thresholds.wakeups}
          unit="/s"
          ariaLabel={texts.wakeupLabel}
        />
      </PanelSection>
      <PanelSection title={texts.memoryChart} note={memoryNote} testid="data-perf-process-memory-chart">
        <TimeSeriesChart
          {...shared}
          series={series.memory}
          chartType="stackedBar"
          stackedTotalLabel={texts.memoryTotal}
          unit="MB"
          ariaLabel={texts.memoryLabel}
        />
      </PanelSection>
    </>
  );
}

function FrameSection({ selection: { buckets, range } }: Pick<PerfViewProps, 'selection'>) {
  const texts = usePerformanceTexts();
  // Goes to the chart and to the ceiling beside the title, so both fall back on the same rate when
  // buckets lack a ceiling of their own.
  const baselineMs = useStore(perfMonitorStore.frameBaselineMs);
  const chart = useMemo(() => buildFrameChart(buckets, baselineMs, texts), [buckets, baselineMs, texts]);
  // The newest bucket with frame data, which can be older than the last bucket, since buckets may
  // hold no frames at all.
  const latest = buckets.findLast(({ frame }) => frame)?.frame;
  // The ceiling recorded with the bucket comes first. Otherwise the baseline is turned into a
  // rate: 16.7 ms per frame gives about 59.9 fps before snapping.
  const ceiling = Math.round(latest?.ceilingFps ?? snapCeilingFps(1000 / baselineMs));
  // The drop ratio is a share, so 0.124 is shown as 12 percent.
  const figures = latest
    ? texts.frameFigures(latest.avgFps, Math.round(latest.dropRatio * 100), latest.maxFrameMs)
    : texts.collectingFrames;
  return (
    <PanelSection
      title={texts.frameChart}
      testid="data-perf-frame-chart"
      aside={
        <span className="text-muted-foreground text-xs tabular-nums">
          {texts.currentCeiling(ceiling)} · {figures}
        </span>
      }
    >
      <TimeSeriesChart
        {...chart}
        range={range}
        yStep={20}
        unit="fps"
        secondaryUnit="ms"
        ariaLabel={texts.frameLabel}
        emptyText={texts.frameCollecting}
      />
    </PanelSection>
  );
}

/** The application itself: its processes, its frames and its waits for the host. */
export function ApplicationView({ selection, fromUnixMs, caption }: PerfViewProps) {
  const texts = usePerformanceTexts();
  const records = useStore(perfMonitorStore.records);
  // For a live period this end can lie later than the period's own, up to the end of the newest
  // bucket, so records from that last stretch are included.
  const { endUnixMs } = selection;
  // The hint on the card for these names the daemon failure streak, because the watch on calls
  // holds bridge calls to that same number.
  const bridge = selectRecords(records, ['bridge'], fromUnixMs, endUnixMs);
  // Renderer and process records share the last table. Daemon records are left out, as the daemon
  // view lists them.
  const own = selectRecords(records, ['renderer', 'process'], fromUnixMs, endUnixMs);
  // Each limit is a share of dropped frames, turned into a whole percentage: 0.25 would read 25.
  const shares = tiers.map((tier) => texts[tier](Math.round(FRAME_TIER_LIMITS[tier].dropRatio * 100)));
  return (
    <div data-testid="data-performance-dapp" className="flex flex-col gap-panel">
      <ProcessFigures />
      <ThresholdBanner
        lines={[
          [
            texts.cpuThreshold(limits.processCpuPercent),
            texts.wakeupThreshold(limits.processIdleWakeupsPerSecond),
            texts.eventLoopThreshold(limits.mainEventLoopDelayMs),
          ],
          [
            texts.frameThresholds(shares.join(' / ')),
            texts.longestFrames(tiers.map((tier) => FRAME_TIER_LIMITS[tier].maxFrameMs).join(' / ')),
            texts.yellowOnly,
            texts.bridgeThreshold(slowBridgeCall),
          ],
        ]}
        caption={caption}
      />
      <ProcessCharts selection={selection} />
      <FrameSection selection={selection} />
      <PanelSection title={texts.bridge} note={texts.bridgeCaption(slowBridgeCall)} testid="data-perf-bridge">
        <FigureGrid>
          <RecordCards
            records={bridge}
            label={texts.bridgeCount}
            hint={texts.bridgeCountHint(slowBridgeCall, limits.daemonFailureStreak)}
            testids={{
              count: 'data-kpi-perf-bridge-count',
              latest: 'data-kpi-perf-bridge-latest',
              slowest: 'data-kpi-perf-bridge-slowest',
            }}
          />
        </FigureGrid>
        <p className="text-muted-foreground text-xs">{texts.bridgeNote}</p>
      </PanelSection>
      <DegradeRecordTable
        records={bridge.all}
        testid="data-perf-bridge-records"
        title={texts.bridgeRecords}
        emptyText={texts.noBridgeRecords}
      />
      <DegradeRecordTable
        records={own.all}
        testid="data-performance-records"
        title={texts.interfaceRecords}
        emptyText={texts.noInterfaceRecords}
      />
    </div>
  );
}
