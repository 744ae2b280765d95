/*
 * Boils the recorded clicks and bridge calls down to one plain object for reading in a console.
 * The same totals per click feed the summary and the ranking of the slowest, while the calls are
 * grouped by method twice: once for the whole log and once for those logged as background. Nothing
 * here changes the records, since sorting and filtering work on copies.
 */
import { sum } from '../../shared/sum';
import {
  toTenths,
  UI_PERF_SLOW_MS,
  type UiPerfBridgeCall,
  type UiPerfInteractionTrace,
} from './ui_perf_records';

const VERY_SLOW_MS = 600;

interface UiPerfRecords {
  traces: readonly UiPerfInteractionTrace[];
  ipcLog: readonly UiPerfBridgeCall[];
  clearedAtIso: string;
}

/**
 * An empty list averages 0, not NaN, so a report made right after clearing still holds numbers.
 */
const average = (values: readonly number[]): number =>
  values.length === 0 ? 0 : toTenths(sum(values) / values.length);
/**
 * The limit itself does not count: with a limit of 600, a value of 600 stays out and 600.1 counts.
 */
const countAbove = (values: readonly number[], limit: number): number =>
  values.filter((value) => value > limit).length;

const totalOf = (trace: UiPerfInteractionTrace): number => trace.breakdown.totalClickToDataRenderMs;

function describeTarget(trace: UiPerfInteractionTrace): string {
  const { targetTestId, targetTag, targetRole, targetText } = trace;
  return [
    targetTestId && `[data-testid="${targetTestId}"]`,
    targetTag,
    targetRole && `(role=${targetRole})`,
    targetText && `"${targetText}"`,
  ]
    .filter(Boolean)
    .join(' ');
}

function describeSlowInteraction(trace: UiPerfInteractionTrace) {
  const { ipcTotalWallMs: _, ...breakdown } = trace.breakdown;
  return {
    id: trace.id,
    clickedAtIso: trace.clickedAtIso,
    target: describeTarget(trace),
    routeBefore: trace.routeBefore,
    routeAfter: trace.routeAfter,
    ...breakdown,
    ipcCallsCount: trace.ipcCalls.length,
    ipcCalls: trace.ipcCalls.map((call) => ({
      method: call.method,
      argsSummary: call.argsSummary,
      durationMs: call.durationMs,
      startOffsetMs: call.startOffsetMs,
      endOffsetMs: call.endOffsetMs,
      postResolveRafMs: call.postResolveRafMs,
    })),
    longTasks: trace.longTasks,
  };
}

function statsByMethod(calls: readonly UiPerfBridgeCall[]) {
  const durations = new Map<string, number[]>();
  for (const { method, durationMs } of calls) {
    const known = durations.get(method);
    if (known) known.push(durationMs);
    else durations.set(method, [durationMs]);
  }
  // A method enters the map with its first duration, so no list is empty here and Math.max cannot
  // yield -Infinity.
  return [...durations].map(([method, values]) => ({
    method,
    count: values.length,
    avgDurationMs: average(values),
    maxDurationMs: Math.max(...values),
    slowCount: countAbove(values, UI_PERF_SLOW_MS),
  }));
}

export function buildUiPerfReport({ traces, ipcLog, clearedAtIso }: UiPerfRecords) {
  // percentile needs ascending order. toSorted copies, so traces stays in order of recording for
  // the slice(-10) below.
  const totals = traces.map(totalOf).toSorted((left, right) => left - right);
  // Takes the value at the rounded-down index without interpolating: for totals 210 and 890, a
  // share of 0.5 gives index 1 and so 890. With no totals the index finds nothing and the result
  // is 0.
  const percentile = (share: number) => totals[Math.floor(totals.length * share)] ?? 0;
  const background = ipcLog.filter((call) => call.trigger === 'background');
  return {
    summary: {
      totalInteractions: traces.length,
      totalIpcCalls: ipcLog.length,
      slowInteractionsCount: countAbove(totals, UI_PERF_SLOW_MS),
      verySlowInteractionsCount: countAbove(totals, VERY_SLOW_MS),
      avgClickToRenderMs: average(totals),
      p50ClickToRenderMs: percentile(0.5),
      p95ClickToRenderMs: percentile(0.95),
      clearedAtIso,
    },
    slowInteractionsTop20: traces
      .toSorted((left, right) => totalOf(right) - totalOf(left))
      .slice(0, 20)
      .map(describeSlowInteraction),
    ipcStatsByMethod: Object.fromEntries(
      statsByMethod(ipcLog).map(({ method, ...stats }) => [method, stats]),
    ),
    backgroundPolling: {
      totalCalls: background.length,
      byMethod: Object.fromEntries(
        statsByMethod(background).map(({ method, slowCount: _, ...stats }) => [method, stats]),
      ),
    },
    recentTraces: traces.slice(-10),
  };
}
