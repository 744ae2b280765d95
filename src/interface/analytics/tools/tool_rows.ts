/*
 * Turns the reported usage rows into one row per tool, and filters and sorts these rows and the
 * list of recent calls. aggregateToolRows groups by canonical id first, then adds up the context
 * of all groups, and only then builds the rows, because each share needs that total. Counts that
 * are missing count as 0, whereas token figures stay undefined when a part is unknown. Filtering
 * returns new arrays and leaves the input as it was.
 */
import type { RecentToolCall, ToolUsageRow } from '../../../shared/api/usage_records';
import { sum } from '../../../shared/sum';
import { resolveCanonicalToolId } from './tool_identity';

/**
 * A tool at exactly this share is already marked; one whose share is unknown counts as 0 and
 * isn't.
 */
const HIGH_CONTEXT_SHARE = 0.1;

/** One tool with all that was reported under its names. Figures that some of its rows lack are missing. */
export interface AggregatedToolRow {
  /**
   * The canonical id, or '—' for rows without a name.
   */
  toolName: string;
  callCount: number;
  successCount: number;
  errorCount: number;
  errorRate: number;
  asyncTaskErrorCount: number;
  avgDurationMs: number;
  source?: string;
  schemaTokens?: number;
  argumentTokens?: number;
  resultTokens?: number;
  contextTokens?: number;
  avgContextTokens?: number;
  /** Of the context tokens of all tools. */
  contextShareRate?: number;
  highContext: boolean;
}

/** The sum, or nothing as soon as one row doesn't know its part. */
function sumKnown(rows: readonly ToolUsageRow[], read: (row: ToolUsageRow) => number | undefined) {
  // Null and undefined both count as unknown here, while a reported 0 is a known value.
  const values = rows.map((row) => read(row) ?? null);
  return values.every((value) => value !== null) ? sum(values) : undefined;
}

/** The mean over the calls, not over the rows. */
function meanOfCalls(rows: readonly ToolUsageRow[], read: (row: ToolUsageRow) => number): number {
  const calls = sum(rows.map(({ callCount = 0 }) => callCount));
  return calls > 0 ? Math.round(sum(rows.map((row) => read(row) * (row.callCount ?? 0))) / calls) : 0;
}

function mergeSources(rows: readonly ToolUsageRow[]): string | undefined {
  // Rows with an empty or missing source are dropped, so they can't make a tool mixed.
  // 'async_task' beside 'sync' gives 'mixed'; several sources without 'async_task' give the first
  // one.
  const sources = new Set(rows.flatMap(({ source }) => source || []));
  return sources.has('mixed') || (sources.has('async_task') && sources.size > 1) ? 'mixed' : [...sources][0];
}

function averageContext(rows: readonly ToolUsageRow[], contextTokens: number | undefined, calls: number) {
  if (calls === 0) return undefined;
  // The reported averages are used only if every row has one, weighted by calls. Otherwise the
  // average is derived from the total, which must then be known.
  if (rows.every(({ avgContextTokens }) => avgContextTokens != null))
    return meanOfCalls(rows, ({ avgContextTokens = 0 }) => avgContextTokens);
  return contextTokens === undefined ? undefined : Math.round(contextTokens / calls);
}

/** Joins the rows of each tool, in the order in which the tools first come up. */
export function aggregateToolRows(byTool: readonly ToolUsageRow[]): AggregatedToolRow[] {
  const groups = new Map<string, ToolUsageRow[]>();
  for (const row of byTool) {
    const id = resolveCanonicalToolId(row.toolName ?? '') || '—';
    const known = groups.get(id);
    if (known) known.push(row);
    else groups.set(id, [row]);
  }
  const contextOf = (rows: readonly ToolUsageRow[]) => sumKnown(rows, (row) => row.contextTokens);
  // A tool whose context is unknown adds nothing, even if some of its rows report tokens. The
  // shares are therefore parts of the known total.
  const allContext = sum([...groups.values()].map((rows) => contextOf(rows) ?? 0));
  return [...groups].map(([toolName, rows]) => {
    const callCount = sum(rows.map((row) => row.callCount ?? 0));
    const errorCount = sum(rows.map((row) => row.errorCount ?? 0));
    const contextTokens = contextOf(rows);
    const share = contextTokens !== undefined && allContext > 0 ? contextTokens / allContext : undefined;
    return {
      toolName,
      callCount,
      successCount: sum(rows.map((row) => row.successCount ?? 0)),
      errorCount,
      errorRate: callCount > 0 ? errorCount / callCount : 0,
      asyncTaskErrorCount: sum(rows.map((row) => row.asyncTaskErrorCount ?? 0)),
      avgDurationMs: meanOfCalls(rows, ({ avgDurationMs = 0 }) => avgDurationMs),
      source: mergeSources(rows),
      schemaTokens: sumKnown(rows, (row) => row.schemaTokens),
      argumentTokens: sumKnown(rows, (row) => row.argumentTokens),
      resultTokens: sumKnown(rows, (row) => row.resultTokens),
      contextTokens,
      avgContextTokens: averageContext(rows, contextTokens, callCount),
      contextShareRate: share,
      highContext: (share ?? 0) >= HIGH_CONTEXT_SHARE,
    };
  });
}

/**
 * The ranking offers the orders in this sequence. A new entry widens ToolSort, and sortKeys then
 * doesn't compile until it has keys for it.
 */
export const toolSorts = ['context', 'failures', 'calls', 'duration'] as const;
export type ToolSort = (typeof toolSorts)[number];

/** The figures that decide, the weightiest first. A tool whose context isn't known comes after those with none. */
const sortKeys: Readonly<Record<ToolSort, (row: AggregatedToolRow) => number[]>> = {
  context: (row) => [row.contextTokens ?? -1, row.callCount],
  failures: (row) => [row.errorCount, row.errorRate, row.callCount],
  calls: (row) => [row.callCount, row.errorCount],
  duration: (row) => [row.avgDurationMs, row.errorCount],
};

interface ToolFilter {
  search: string;
  onlyFailing: boolean;
  sort: ToolSort;
}

export function filterSortToolRows(
  rows: readonly AggregatedToolRow[],
  { search, onlyFailing, sort }: ToolFilter,
): AggregatedToolRow[] {
  // An empty search matches every row, since each string includes the empty one. The text is
  // looked for in the canonical id, not in the label.
  const wanted = search.trim().toLowerCase();
  const keysOf = sortKeys[sort];
  return rows
    .filter(
      ({ toolName, errorCount }) =>
        toolName.toLowerCase().includes(wanted) && (!onlyFailing || errorCount > 0),
    )
    .sort((left, right) => {
      const leftKeys = keysOf(left);
      // Subtracting left from right sorts downwards, and the first key that differs decides. By
      // failures, [2, 0.5, 4] comes before [1, 0.11, 9] because 2 - 1 settles it. Rows equal in
      // all keys keep their order.
      return keysOf(right).reduce((order, key, index) => order || key - (leftKeys[index] ?? 0), 0);
    });
}

const failedStatuses: readonly string[] = ['error', 'failed', 'failure', 'fallback_error'];
/**
 * A missing status is looked up as an empty string, which isn't in the list, so it doesn't count
 * as failed.
 */
export const isFailedCallStatus = (status: string | undefined): boolean =>
  failedStatuses.includes(status ?? '');

export function filterRecentToolCalls(
  calls: readonly RecentToolCall[],
  selectedTool: string | null,
  onlyFailed: boolean,
): RecentToolCall[] {
  // Both sides are resolved, so a call recorded as 'file_read' is found when 'file.read' is
  // selected.
  const selected = selectedTool === null ? null : resolveCanonicalToolId(selectedTool);
  return calls.filter(
    ({ toolName = '', status }) =>
      (selected === null || resolveCanonicalToolId(toolName) === selected) &&
      (!onlyFailed || isFailedCallStatus(status)),
  );
}
