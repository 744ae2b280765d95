/*
 * Shows the latest model calls and what the cache did for each, as a table in a titled section.
 * The calls come in from outside already chosen and ordered; nothing here loads, sorts or filters
 * them. Each column turns one call into a cell through the shared formats and texts, and the
 * button in the second column hands the call's session back to the parent, which holds the
 * selection.
 */
import type { RecentModelCall } from '../../../shared/api/usage_records';
import { useFormats } from '../../texts/formats';
import { DataTable, type TableColumn, TwoLines } from '../parts/data_table';
import { PanelSection } from '../parts/panel_section';
import { useProviderName } from '../parts/provider_name';
import { tokensOf } from './context_items';
import { sessionIdOf } from './context_sessions';
import { useContextTexts } from './context_texts';

/**
 * Cut from the front of the list, so whoever passes the calls has to put the ones that matter
 * first.
 */
const SHOWN_CALLS = 12;

interface CacheCallsProps {
  calls: readonly RecentModelCall[];
  /**
   * Shown beside the title and nothing more; it doesn't narrow the rows.
   */
  sessionLabel: string;
  onToggleSession(sessionId: string): void;
}

export function CacheCalls({ calls, sessionLabel, onToggleSession }: CacheCallsProps) {
  const texts = useContextTexts();
  const nameProvider = useProviderName();
  const { formatCount, formatCompactCount, formatPercent, formatMoment } = useFormats();
  // The short figure, with the full count as its tooltip. The loose comparison catches null and
  // undefined alike, while a count of 0 still gets its tooltip.
  const tokens = (count: number | null | undefined) => (
    <span title={count == null ? undefined : formatCount(tokensOf(count))}>{formatCompactCount(count)}</span>
  );
  const columns: TableColumn<RecentModelCall>[] = [
    {
      title: texts.time,
      className: 'whitespace-nowrap tabular-nums text-muted-foreground',
      cell: ({ timestampUnixMs }) => formatMoment(timestampUnixMs),
    },
    {
      title: texts.agentAndSession,
      // The button may read as an agent's name, but what it toggles is the session. An empty name
      // falls through to the session id, and an empty id to the dash, which ?? wouldn't do.
      cell: (call) => (
        <button
          type="button"
          onClick={() => onToggleSession(sessionIdOf(call))}
          className="max-w-60 truncate rounded-sm underline-offset-4 outline-none hover:underline focus-visible:ring-2 focus-visible:ring-ring"
        >
          {call.agentName || call.sessionId || '—'}
        </button>
      ),
    },
    {
      title: texts.providerAndModel,
      cell: ({ modelId, providerName }) => (
        <TwoLines first={modelId || '—'} second={nameProvider(providerName) || '—'} />
      ),
    },
    { title: texts.cacheHits, isFigure: true, cell: ({ cacheReadTokens }) => tokens(cacheReadTokens) },
    { title: texts.hitRate, isFigure: true, cell: ({ cacheHitRate }) => formatPercent(cacheHitRate) },
    { title: texts.totalTokens, isFigure: true, cell: ({ tokenTotal }) => tokens(tokenTotal) },
  ];
  return (
    <PanelSection
      title={texts.recentCalls}
      testid="data-recent-cache-calls"
      aside={<span className="max-w-60 truncate text-muted-foreground text-xs">{sessionLabel}</span>}
      isFlush
    >
      <DataTable
        label={texts.recentCalls}
        testid="data-recent-cache-table"
        columns={columns}
        rows={calls.slice(0, SHOWN_CALLS)}
        rowKey={({ id }) => id}
        rowProps={({ id }) => ({ 'data-testid': `data-recent-cache-${id}` })}
        emptyText={texts.noCalls}
      />
    </PanelSection>
  );
}
