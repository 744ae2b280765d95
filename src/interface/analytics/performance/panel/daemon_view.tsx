/*
 * Draws the daemon scope of the panel: record cards, limits, a chart of the longest calls and a
 * table of records. The chart is built from the history buckets, while the cards and the table
 * filter the monitor's own records by the period, so one can be empty while the other is not. When
 * no bucket holds daemon figures, a note takes the place of the chart.
 */
import { useStore } from '@nanostores/react';
import { CircleCheck } from 'lucide-react';
import { useMemo } from 'react';
import { TimeSeriesChart } from '../../chart/time_series_chart';
import { FigureGrid } from '../../parts/figure_card';
import { EmptyNote, PanelSection } from '../../parts/panel_section';
import { PERF_THRESHOLDS } from '../monitor/perf_thresholds';
import { perfMonitorStore } from '../monitor/start_perf_monitor';
import type { PerfViewProps } from './application_view';
import { formatPerfDuration, selectRecords } from './perf_records';
import { buildDaemonSeries } from './perf_series';
import { usePerformanceTexts } from './performance_texts';
import { DegradeRecordTable, RecordCards } from './record_parts';
import { ThresholdBanner } from './threshold_banner';

/**
 * The same constants that calls are checked against, so the limits shown are the limits applied.
 */
const { daemonSlowRequestMs, bridgeSlowRequestMs, daemonFailureStreak } = PERF_THRESHOLDS;

/** The service behind the application: how long it takes to answer. */
export function DaemonView({ selection, fromUnixMs, caption }: PerfViewProps) {
  const texts = usePerformanceTexts();
  const { buckets, range, endUnixMs } = selection;
  // Tells a history still being read from one without daemon calls. Until it is loaded, the note
  // claims nothing about calls and shows no check mark.
  const { isLoaded } = useStore(perfMonitorStore.shownHistory.shown);
  // The cards and the table share this result, so the count on the card equals the number of
  // records handed to the table.
  const records = selectRecords(useStore(perfMonitorStore.records), ['daemon'], fromUnixMs, endUnixMs);
  // Empty when no bucket has daemon figures, which is what decides between the chart and the note.
  const series = useMemo(() => buildDaemonSeries(buckets, texts), [buckets, texts]);
  const thresholds = useMemo(() => [{ value: daemonSlowRequestMs, label: texts.daemonLine }], [texts]);
  return (
    <div data-testid="data-performance-daemon" className="flex flex-col gap-panel">
      <FigureGrid testid="data-performance-kpis">
        <RecordCards
          records={records}
          label={texts.daemonCount}
          hint={texts.daemonCountHint}
          testids={{
            count: 'data-kpi-perf-daemon',
            latest: 'data-kpi-perf-latest',
            slowest: 'data-kpi-perf-slowest',
          }}
        />
      </FigureGrid>
      <ThresholdBanner
        lines={[
          [
            texts.daemonThreshold(`${(daemonSlowRequestMs / 1000).toFixed(1)}s`, daemonFailureStreak),
            texts.bridgeElsewhere(formatPerfDuration(bridgeSlowRequestMs)),
          ],
        ]}
        caption={caption}
      />
      <PanelSection title={texts.daemonChart} note={texts.daemonNote} testid="data-perf-daemon-chart">
        {series.length > 0 ? (
          <TimeSeriesChart
            series={series}
            range={range}
            thresholds={thresholds}
            unit="ms"
            ariaLabel={texts.daemonLabel}
            emptyText={texts.noDaemonCalls}
          />
        ) : (
          <EmptyNote className="h-chart flex-col gap-item-gap">
            {isLoaded && <CircleCheck aria-hidden className="size-icon-md" />}
            {isLoaded ? texts.noDaemonCalls : texts.readingSamples}
          </EmptyNote>
        )}
      </PanelSection>
      <DegradeRecordTable
        records={records.all}
        testid="data-performance-records"
        title={texts.daemonRecords}
        emptyText={texts.noDaemonRecords}
      />
    </div>
  );
}
