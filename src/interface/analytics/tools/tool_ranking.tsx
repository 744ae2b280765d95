/*
 * Shows the aggregated tool rows as a table that can be searched, filtered and sorted, and in
 * which a click selects or deselects a tool. ToolRanking holds the search text, the failure filter
 * and the order as local state and passes them to filterSortToolRows on each render. The selected
 * tool belongs to the caller and changes only through onSelectTool. useColumns builds the cells
 * and is handed the toggle, so that the button in a name cell does the same as a click on its row.
 */
import { X } from 'lucide-react';
import { useState } from 'react';
import { Badge } from '../../design/badge';
import { Button } from '../../design/button';
import { ChoiceButtons } from '../../design/choice_buttons';
import { Input } from '../../design/input';
import { Select, SelectContent, SelectItem, SelectTrigger } from '../../design/select';
import { formatDuration, useFormats } from '../../texts/formats';
import { DataTable, type TableColumn } from '../parts/data_table';
import { PanelSection } from '../parts/panel_section';
import { ShareBar } from '../parts/share_bar';
import { errorRateVariant } from '../parts/status_badge';
import { describeTool, resolveCanonicalToolId } from './tool_identity';
import { ToolName } from './tool_name';
import { type AggregatedToolRow, filterSortToolRows, type ToolSort, toolSorts } from './tool_rows';
import { useToolsTexts } from './tools_texts';

export function SourceBadge({
  source,
  hints,
}: {
  source?: string;
  /**
   * Without a text for mixed, a badge for that source simply has no tooltip.
   */
  hints: { async: string; mixed?: string };
}) {
  const texts = useToolsTexts();
  // Any other source, such as 'sync' or a missing one, gets no badge.
  if (source !== 'async_task' && source !== 'mixed') return null;
  const isMixed = source === 'mixed';
  return (
    <Badge size="2xs" variant="outline" title={isMixed ? hints.mixed : hints.async}>
      {isMixed ? texts.mixed : texts.async}
    </Badge>
  );
}

/**
 * Calls hooks itself, so it has to be called unconditionally. The columns are built anew on each
 * render and therefore hold the current onToggle, which knows the current selection.
 */
function useColumns(onToggle: (toolName: string) => void): TableColumn<AggregatedToolRow>[] {
  const texts = useToolsTexts();
  const { formatCount, formatCompactCount, formatPercent } = useFormats();
  return [
    {
      title: texts.name,
      cell: ({ toolName, highContext, source }) => (
        <span className="flex flex-wrap items-center gap-control-tight">
          <button
            type="button"
            onClick={(event) => {
              // The row has a click handler that toggles too; if the click went on to it,
              // onSelectTool would be called twice for one click.
              event.stopPropagation();
              onToggle(toolName);
            }}
            className="rounded-sm text-left outline-none focus-visible:ring-2 focus-visible:ring-ring"
          >
            <ToolName id={toolName} />
          </button>
          {highContext && (
            <Badge size="2xs" variant="warning">
              {texts.heavy}
            </Badge>
          )}
          <SourceBadge source={source} hints={{ async: texts.asyncHint, mixed: texts.mixedHint }} />
        </span>
      ),
    },
    { title: texts.callCount, isFigure: true, cell: ({ callCount }) => formatCount(callCount) },
    {
      title: texts.contextTokens,
      isFigure: true,
      cell({ contextTokens, schemaTokens, argumentTokens, resultTokens, contextShareRate }) {
        // The results come in the order of the list, so the names on the left must keep that same
        // order.
        const [schema = '', args = '', result = ''] = [schemaTokens, argumentTokens, resultTokens].map(
          formatCompactCount,
        );
        // The bar depends on undefined and not on truthiness: a known share of 0 still gets one,
        // an unknown share doesn't.
        return (
          <div className="flex flex-col items-end gap-stack">
            <span title={texts.tokenParts(schema, args, result)}>{formatCompactCount(contextTokens)}</span>
            {contextShareRate !== undefined && (
              <ShareBar
                label={texts.contextShare}
                share={contextShareRate}
                title={`${texts.contextShare} ${formatPercent(contextShareRate)} · ${texts.shareHint}`}
                className="w-16"
              />
            )}
          </div>
        );
      },
    },
    {
      title: texts.shareAndAverage,
      isFigure: true,
      // The two figures can be missing independently. Rows that report averages but no totals give
      // an average without a share.
      cell: ({ contextShareRate, avgContextTokens }) => (
        <span title={texts.shareHint}>
          {formatPercent(contextShareRate)} / {formatCompactCount(avgContextTokens)}
        </span>
      ),
    },
    {
      title: texts.failures,
      isFigure: true,
      // The async failures are set beside the total, not added to it. With 5 failures, 2 async
      // ones give the text for some, and 5 or more give the text for all.
      cell: ({ errorCount, asyncTaskErrorCount }) => (
        <span className={errorCount > 0 ? 'text-destructive-text' : undefined}>
          {formatCount(errorCount)}
          {asyncTaskErrorCount > 0 && (
            <span title={texts.asyncFailures(formatCount(asyncTaskErrorCount))}>
              {asyncTaskErrorCount >= errorCount
                ? texts.allAsync
                : texts.someAsync(formatCount(asyncTaskErrorCount))}
            </span>
          )}
        </span>
      ),
    },
    {
      title: texts.rate,
      isFigure: true,
      // The number is successes over calls, while the colour follows the error rate. Of 10 calls
      // with 7 successes and 1 error, the badge shows the share 0.7 but is coloured for 0.1.
      // Without calls the formatter gets null, which avoids dividing by 0.
      cell: ({ callCount, successCount, errorRate }) => (
        <Badge size="2xs" variant={errorRateVariant(errorRate)}>
          {formatPercent(callCount > 0 ? successCount / callCount : null)}
        </Badge>
      ),
    },
    { title: texts.duration, isFigure: true, cell: ({ avgDurationMs }) => formatDuration(avgDurationMs) },
  ];
}

interface ToolRankingProps {
  rows: readonly AggregatedToolRow[];
  /**
   * May be any name of the tool, not just its canonical id; null means that no tool is selected.
   */
  selectedTool: string | null;
  /**
   * Gets the canonical id of the clicked row, or null to clear the selection.
   */
  onSelectTool(toolName: string | null): void;
}

export function ToolRanking({ rows, selectedTool, onSelectTool }: ToolRankingProps) {
  const texts = useToolsTexts();
  const { formatCount } = useFormats();
  const [search, setSearch] = useState('');
  const [onlyFailing, setOnlyFailing] = useState(false);
  // This order is also the fallback when the select hands back a value that isn't in toolSorts.
  const [sort, setSort] = useState<ToolSort>('context');
  const selectedId = selectedTool === null ? null : resolveCanonicalToolId(selectedTool);
  const toggle = (toolName: string) => onSelectTool(toolName === selectedId ? null : toolName);
  const columns = useColumns(toggle);
  // Counted over all the rows given, so the number on the filter doesn't change with the search
  // text.
  const failing = rows.filter(({ errorCount }) => errorCount > 0).length;

  return (
    <PanelSection
      title={texts.ranking}
      testid="data-tool-ranking"
      aside={
        selectedTool !== null && (
          <Button
            size="xs"
            variant="secondary"
            testid="data-tool-clear-selection"
            onClick={() => onSelectTool(null)}
          >
            {texts.filtered(describeTool(selectedTool).shortName)}
            <X aria-hidden />
          </Button>
        )
      }
      isFlush
    >
      <div
        data-testid="data-tool-toolbar"
        className="flex flex-wrap items-center gap-x-panel gap-y-item-gap px-panel pb-card-gap"
      >
        <Input
          type="search"
          size="xs"
          value={search}
          onValueChange={setSearch}
          placeholder={texts.searchPlaceholder}
          aria-label={texts.search}
          className="w-sidebar-secondary"
        />
        <ChoiceButtons
          label={texts.failureFilter}
          choices={[
            { key: 'all', text: texts.all },
            { key: 'failed', text: texts.onlyFailing(formatCount(failing)) },
          ]}
          chosen={onlyFailing ? 'failed' : 'all'}
          onChoose={(key) => setOnlyFailing(key === 'failed')}
        />
        <div className="ml-auto flex items-center gap-control-tight text-muted-foreground text-xs">
          <span aria-hidden>{texts.sort}</span>
          <Select
            value={sort}
            onValueChange={(value) => setSort(toolSorts.find((id) => id === value) ?? 'context')}
          >
            <SelectTrigger size="sm" className="text-xs" aria-label={texts.sortLabel} />
            <SelectContent>
              {toolSorts.map((id) => (
                <SelectItem key={id} value={id}>
                  {texts.sorts[id]}
                </SelectItem>
              ))}
            </SelectContent>
          </Select>
        </div>
      </div>
      <DataTable
        label={texts.ranking}
        columns={columns}
        rows={filterSortToolRows(rows, { search, onlyFailing, sort })}
        rowKey={({ toolName }) => toolName}
        rowProps={({ toolName, highContext }) => ({
          'data-testid': `data-tool-row-${toolName.replace(/[^\w-]/g, '-')}`,
          'data-high-context': highContext || undefined,
          'data-selected': toolName === selectedId || undefined,
          // Makes the whole row a target for the mouse; the button in the name cell offers the
          // same to the keyboard.
          onClick: () => toggle(toolName),
          className: 'cursor-pointer data-[selected]:bg-accent/half',
        })}
        emptyText={texts.noTools}
      />
    </PanelSection>
  );
}
