import type { DegradeCategory } from '../monitor/degradations';
import type { PerfDegradeRecord } from '../monitor/perf_monitor';
import type { PerformanceTexts } from './performance_texts';

/** "2.00s": what is held against a limit, so it is finer than elsewhere. */
export const formatPerfDuration = (durationMs: number): string =>
  durationMs < 1000 ? `${Math.round(durationMs)}ms` : `${(durationMs / 1000).toFixed(2)}s`;

export function formatDegradeValue({ value, unit }: PerfDegradeRecord, texts: PerformanceTexts): string {
  if (unit === 'percent') return `${Math.round(value)}%`;
  return unit === 'per_second' ? Math.round(value) + texts.perSecond : formatPerfDuration(value);
}

/** The records of some categories in a period, with those that stand out. The newest come first. */
export function selectRecords(
  records: readonly PerfDegradeRecord[],
  categories: readonly DegradeCategory[],
  fromUnixMs: number,
  endUnixMs: number,
) {
  const selected = records.filter(
    ({ category, atUnixMs }) =>
      categories.includes(category) && atUnixMs >= fromUnixMs && atUnixMs <= endUnixMs,
  );
  const slowest = selected.reduce<PerfDegradeRecord | undefined>(
    (found, record) => (found && found.value >= record.value ? found : record),
    undefined,
  );
  return { all: selected, latest: selected[0], slowest };
}
