/*
 * Ties the panel together: it has the store watch the chosen period, cuts the buckets down to that
 * period and hands the selection to the view of the chosen scope. The watch begins after
 * rendering, so the first pass works with what the store already holds.
 */
import { useStore } from '@nanostores/react';
import { useEffect, useMemo } from 'react';
import { ChoiceButtons } from '../../../design/choice_buttons';
import { useFormats } from '../../../texts/formats';
import type { PerfScope } from '../../analytics_tabs';
import type { RangePreset } from '../../query/time_ranges';
import { perfMonitorStore } from '../monitor/start_perf_monitor';
import { ApplicationView } from './application_view';
import { DaemonView } from './daemon_view';
import { type PerfPeriod, selectHistory } from './perf_period';
import { usePerformanceTexts } from './performance_texts';

/**
 * Whether the period is live is left out, because it follows from the range.
 */
interface PerformanceTabProps extends Omit<PerfPeriod, 'isLive'> {
  range: RangePreset;
  scope: PerfScope;
  onScopeChange(scope: PerfScope): void;
}

/** The line above the charts: their period, and what there is of its history. */
function useRangeCaption({ range, fromUnixMs, toUnixMs }: PerformanceTabProps, hasSamples: boolean): string {
  const texts = usePerformanceTexts();
  const { formatCount, formatMonthDay, formatClock } = useFormats();
  const { isLoaded, droppedCorruptLines } = useStore(perfMonitorStore.shownHistory.shown);
  const moment = (unixMs: number) => `${formatMonthDay(unixMs)} ${formatClock(unixMs)}`;
  const rangeLabel =
    range === 'custom' ? `${moment(fromUnixMs)} – ${moment(toUnixMs)}` : texts.rangeLabels[range];
  // The order matters: a history that is not loaded may have no samples either, so that case comes
  // first. Dropped lines are mentioned only if the period has samples.
  const history = !isLoaded
    ? texts.readingHistory
    : !hasSamples
      ? texts.noHistory
      : droppedCorruptLines > 0
        ? texts.corruptHistory(formatCount(droppedCorruptLines))
        : texts.history;
  return [texts.running, rangeLabel, history].join(' · ');
}

export function PerformancePanel(props: PerformanceTabProps) {
  const { fromUnixMs, toUnixMs, range, scope, onScopeChange } = props;
  const texts = usePerformanceTexts();
  // What watch returns serves React as the cleanup, before another period is watched and on
  // unmounting.
  useEffect(() => perfMonitorStore.shownHistory.watch(fromUnixMs, toUnixMs), [fromUnixMs, toUnixMs]);

  const { buckets } = useStore(perfMonitorStore.shownHistory.shown);
  const isLive = range !== 'custom';
  // The current time is read only when the buckets or the period change, so other renders keep the
  // same selection and the charts' memoized series stay valid.
  const selection = useMemo(
    () => selectHistory(buckets, { fromUnixMs, toUnixMs, isLive }, Date.now()),
    [buckets, fromUnixMs, toUnixMs, isLive],
  );
  const caption = useRangeCaption(props, selection.buckets.length > 0);
  const View = scope === 'dapp' ? ApplicationView : DaemonView;
  return (
    <>
      <div data-testid="data-performance-scopes">
        <ChoiceButtons<PerfScope>
          label={texts.scopes}
          choices={[
            { key: 'dapp', text: texts.dapp, testId: 'data-perf-scope-dapp' },
            { key: 'daemon', text: texts.daemon, testId: 'data-perf-scope-daemon' },
          ]}
          chosen={scope}
          onChoose={onScopeChange}
        />
      </div>
      <View selection={selection} fromUnixMs={fromUnixMs} caption={caption} />
    </>
  );
}
