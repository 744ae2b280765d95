/*
 * Lays out the tool statistics from one set of usage records: figures first, then the ranking,
 * then the recent calls. The rows per tool are aggregated in one place and shared by figures and
 * ranking. The parent owns the selected tool and hears of a new choice through onSelectTool.
 */
import { useMemo } from 'react';
import type { ToolUsageRow } from '../../../shared/api/usage_records';
import type { UsageRecords } from '../query/usage_cache';
import { RecentToolCalls } from './recent_tool_calls';
import { ExecutionFigures, ToolFigures } from './tool_figures';
import { ToolRanking } from './tool_ranking';
import { aggregateToolRows, isFailedCallStatus } from './tool_rows';

/**
 * One shared array, since a fresh [] as the default would be a new dependency at each render and
 * make the memo aggregate again.
 */
const noTools: ToolUsageRow[] = [];

interface ToolsTabProps {
  records: UsageRecords;
  selectedTool: string | null;
  onSelectTool(toolName: string | null): void;
}

export function ToolStatsPanel({ records, selectedTool, onSelectTool }: ToolsTabProps) {
  const { overview, breakdown } = records;
  const { byTool = noTools, recentToolCalls = [], executionObservability } = breakdown;
  const rows = useMemo(() => aggregateToolRows(byTool), [byTool]);
  // A reported count of 0 stands, as ?? gives way only to null and undefined. The fallback counts
  // just the failures among the recent calls at hand.
  const asyncFailures =
    overview.toolAsyncTaskErrorCount ??
    recentToolCalls.filter(({ source, status }) => source === 'async_task' && isFailedCallStatus(status))
      .length;
  return (
    <>
      <ToolFigures overview={overview} rows={rows} asyncFailures={asyncFailures} />
      {executionObservability && <ExecutionFigures usage={executionObservability} />}
      <ToolRanking rows={rows} selectedTool={selectedTool} onSelectTool={onSelectTool} />
      <RecentToolCalls
        calls={recentToolCalls}
        overview={overview}
        selectedTool={selectedTool}
        asyncFailures={asyncFailures}
      />
    </>
  );
}
