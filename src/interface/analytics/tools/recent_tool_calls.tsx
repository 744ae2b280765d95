/*
 * Lists the latest tool calls, with a short account of each error that can be unfolded to its full
 * text. The calls come from the parent along with the tool selected there; whether only failures
 * are shown is decided here. Both conditions are applied together by filterRecentToolCalls at each
 * render, before the rows reach the table. Errors are condensed cell by cell, through
 * summarizeToolError.
 */
import { useState } from 'react';
import type { RecentToolCall, UsageOverview } from '../../../shared/api/usage_records';
import { Badge } from '../../design/badge';
import { Button } from '../../design/button';
import { ChoiceButtons } from '../../design/choice_buttons';
import { formatDuration, useFormats } from '../../texts/formats';
import { DataTable, type TableColumn } from '../parts/data_table';
import { PanelSection } from '../parts/panel_section';
import { StatusBadge } from '../parts/status_badge';
import { summarizeToolError } from './tool_errors';
import { ToolName } from './tool_name';
import { SourceBadge } from './tool_ranking';
import { filterRecentToolCalls } from './tool_rows';
import { useToolsTexts } from './tools_texts';

/**
 * The cell for a call's error. Without an error the summary consists of a dash alone, with no tag,
 * command or button.
 */
function ErrorSummary({ error }: { error: string | null | undefined }) {
  const texts = useToolsTexts();
  // Each cell keeps its own state, so unfolding one error leaves the others as they are.
  const [isOpen, setOpen] = useState(false);
  // The texts of this tab also supply the wording of the root cause, so they must keep the three
  // entries that summarizeToolError asks for.
  const { headline, commandPreview, rootCauseTag, hasMore, fullText } = summarizeToolError(error, texts);
  // The tag and the command share a line that is left out when both are missing. The dollar sign
  // is added here and isn't part of the preview. The headline is clamped to two lines, so it can
  // be cut on screen even where the summary holds all of it; the button then leads to the full
  // text.
  return (
    <div className="flex min-w-preset max-w-prose flex-col items-start gap-stack">
      {(rootCauseTag || commandPreview) && (
        <div className="flex max-w-full items-center gap-control-tight">
          {rootCauseTag && (
            <Badge size="2xs" variant="outline">
              {rootCauseTag}
            </Badge>
          )}
          {commandPreview && (
            <code className="truncate font-mono text-2xs text-muted-foreground">$ {commandPreview}</code>
          )}
        </div>
      )}
      <p data-testid="data-recent-error-headline" className="line-clamp-2 break-words">
        {headline}
      </p>
      {hasMore && (
        <Button
          size="2xs"
          variant="ghost"
          testid="data-recent-error-toggle"
          aria-expanded={isOpen}
          onClick={() => setOpen(!isOpen)}
          className="-ml-card-pad-sm text-muted-foreground"
        >
          {isOpen ? texts.hideDetails : texts.showDetails}
        </Button>
      )}
      {isOpen && (
        <pre
          data-testid="data-recent-error-full"
          className="max-h-tool-output w-full select-text overflow-auto whitespace-pre-wrap break-words rounded-md bg-code-background p-card-pad-sm font-mono text-2xs"
        >
          {fullText}
        </pre>
      )}
    </div>
  );
}

interface RecentToolCallsProps {
  calls: readonly RecentToolCall[];
  /**
   * Read only for the total of asynchronous tasks in the note's tooltip.
   */
  overview: UsageOverview;
  /**
   * Handed to the filter as it is, null included.
   */
  selectedTool: string | null;
  /**
   * Counted by the parent and not from the calls listed here, so it doesn't change with the
   * filter. At zero the note is left out.
   */
  asyncFailures: number;
}

export function RecentToolCalls({ calls, overview, selectedTool, asyncFailures }: RecentToolCallsProps) {
  const texts = useToolsTexts();
  const { formatCount, formatCallTime } = useFormats();
  // Starts with all calls and is lost when the panel unmounts. The buttons work with the keys
  // "all" and "failed", which are translated to and from this flag.
  const [onlyFailed, setOnlyFailed] = useState(false);
  const columns: TableColumn<RecentToolCall>[] = [
    {
      title: texts.time,
      className: 'whitespace-nowrap tabular-nums text-muted-foreground',
      cell: ({ timestampUnixMs }) => formatCallTime(timestampUnixMs),
    },
    {
      title: texts.name,
      // A call without a tool name passes an empty string on, so ToolName always gets text. The
      // badge has a hint for the async source only.
      cell: ({ toolName = '', source }) => (
        <span className="flex flex-wrap items-center gap-control-tight">
          <ToolName id={toolName} />
          <SourceBadge source={source} hints={{ async: texts.recentAsyncHint }} />
        </span>
      ),
    },
    {
      title: texts.agent,
      className: 'max-w-preset truncate',
      cell: ({ agentName }) => agentName || '—',
    },
    { title: texts.took, isFigure: true, cell: ({ durationMs }) => formatDuration(durationMs) },
    { title: texts.status, cell: ({ status }) => <StatusBadge status={status} /> },
    { title: texts.error, className: 'w-1/3', cell: ({ error }) => <ErrorSummary error={error} /> },
  ];
  // The table and the panel carry the same title, the table as its label. With "failed" chosen and
  // no failure among the calls, the table shows the same empty text as without any calls.
  return (
    <PanelSection
      title={texts.recent}
      testid="data-recent-tools"
      aside={
        <div className="flex flex-wrap items-center gap-card-gap">
          {asyncFailures > 0 && (
            <span
              data-testid="data-async-tool-count"
              title={texts.asyncNoteHint(
                formatCount(overview.toolAsyncTaskTotal ?? 0),
                formatCount(asyncFailures),
              )}
              className="text-muted-foreground text-xs"
            >
              {texts.asyncNote(formatCount(asyncFailures))}
            </span>
          )}
          <ChoiceButtons
            label={texts.statusFilter}
            choices={[
              { key: 'all', text: texts.allStatuses },
              { key: 'failed', text: texts.onlyFailed },
            ]}
            chosen={onlyFailed ? 'failed' : 'all'}
            onChoose={(key) => setOnlyFailed(key === 'failed')}
          />
        </div>
      }
      isFlush
    >
      <DataTable
        label={texts.recent}
        columns={columns}
        rows={filterRecentToolCalls(calls, selectedTool, onlyFailed)}
        rowKey={({ id }) => id}
        emptyText={texts.noRecent}
      />
    </PanelSection>
  );
}
