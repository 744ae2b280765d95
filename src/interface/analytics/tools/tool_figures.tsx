/*
 * Draws the headline figures for tool usage: one grid for calls, success rate, active tools and
 * mean duration, another for executions, truncations and output sizes. ToolFigures takes its
 * totals from the usage overview and falls back to the aggregated rows where the overview lacks
 * one. ExecutionFigures reads its usage record alone and shows missing numbers as zero. Neither
 * keeps any state of its own.
 */
import type { ExecutionUsage, UsageOverview } from '../../../shared/api/usage_records';
import { formatBytes, formatDuration, useFormats } from '../../texts/formats';
import { FigureCard, FigureGrid } from '../parts/figure_card';
import type { AggregatedToolRow } from './tool_rows';
import { useToolsTexts } from './tools_texts';

const sumOf = (
  rows: readonly AggregatedToolRow[],
  name: 'callCount' | 'successCount' | 'errorCount',
): number => rows.reduce((total, row) => total + row[name], 0);

interface ToolFiguresProps {
  overview: UsageOverview;
  rows: readonly AggregatedToolRow[];
  /**
   * Adds a part to the hint only when above 0; it is counted into neither the failures nor the
   * error rate.
   */
  asyncFailures: number;
}

export function ToolFigures({ overview, rows, asyncFailures }: ToolFiguresProps) {
  const texts = useToolsTexts();
  const { formatCount, formatPercent } = useFormats();
  // Only null and undefined lead to the fallback, so a reported 0 stands. Each total falls back on
  // its own, so the figures may come from both sources at once.
  const calls = overview.toolCallTotal ?? sumOf(rows, 'callCount');
  const successes = overview.toolSuccessCount ?? sumOf(rows, 'successCount');
  const failures = overview.toolErrorCount ?? sumOf(rows, 'errorCount');
  // Without calls the rate is null rather than 0, since 0 would show as full success. With 2
  // failures in 40 calls it is 0.05 and the card gets 0.95; the Math.max there keeps an error rate
  // above 1 from giving a negative figure.
  const errorRate = overview.toolErrorRate ?? (calls > 0 ? failures / calls : null);
  return (
    <FigureGrid testid="data-kpi-grid">
      <FigureCard
        testid="data-kpi-tool-calls"
        label={texts.calls}
        value={formatCount(calls)}
        hint={
          <>
            {texts.succeeded(formatCount(successes))}
            <span className={failures > 0 ? 'text-destructive-text' : undefined}>
              {texts.failed(formatCount(failures))}
            </span>
            {asyncFailures > 0 && (
              <span className="text-destructive-text">
                {' · '}
                {texts.asyncFailed(formatCount(asyncFailures))}
              </span>
            )}
          </>
        }
      />
      <FigureCard
        testid="data-kpi-tool-success-rate"
        label={texts.successRate}
        value={formatPercent(errorRate === null ? null : Math.max(0, 1 - errorRate))}
        hint={texts.successOf(formatCount(successes), formatCount(calls))}
      />
      <FigureCard
        testid="data-kpi-tool-active"
        label={texts.active}
        value={formatCount(rows.filter(({ callCount }) => callCount > 0).length)}
        hint={texts.activeHint}
      />
      <FigureCard
        testid="data-kpi-tool-duration"
        label={texts.averageDuration}
        value={formatDuration(overview.toolAvgDurationMs)}
        hint={texts.durationHint}
      />
    </FigureGrid>
  );
}

export function ExecutionFigures({ usage }: { usage: ExecutionUsage }) {
  const texts = useToolsTexts();
  const { formatCount, formatPercent } = useFormats();
  const count = (value: number | undefined) => formatCount(value ?? 0);
  return (
    <FigureGrid testid="data-execution-envelope-strip">
      <FigureCard
        label={texts.executions}
        value={count(usage.totalExecutions)}
        hint={texts.executionModes(
          count(usage.syncCount),
          count(usage.asyncCount),
          count(usage.interactiveCount),
        )}
      />
      <FigureCard
        label={texts.truncations}
        value={count(usage.truncatedCount)}
        hint={texts.truncationRate(formatPercent(usage.truncationRate ?? 0))}
      />
      <FigureCard
        label={texts.savedContext}
        // Its edges are those of the four cards above.
        className="col-span-2"
        value={formatBytes(usage.savedContextBytes ?? 0)}
        hint={texts.totalOutput(formatBytes(usage.totalBytes ?? 0))}
      />
    </FigureGrid>
  );
}
