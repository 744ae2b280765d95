/*
 * Shows the usage of models as a stack of panels: collaboration figures if there are any, a token
 * chart over time, a ranking of models and a table of recent calls. ModelsTab takes one set of
 * records apart and ranks the models once; the trend and the ranking table share that result. The
 * trend derives its legend first and then the bars, which need the legend as input. Both tables
 * get their category, token and cache columns from useSharedColumns, so these read alike in each.
 * The only state kept here is whether the legend is unfolded.
 */
import { useMemo, useState } from 'react';
import type { CollaborationUsage, ModelUsageRow, RecentModelCall } from '../../../shared/api/usage_records';
import { Badge } from '../../design/badge';
import { Button } from '../../design/button';
import type { UsageWindow } from '../../stores/usage_snapshot_store';
import { formatDuration, useFormats } from '../../texts/formats';
import { nameOf, useAnalyticsTexts } from '../analytics_texts';
import { DataTable, type TableColumn, TwoLines } from '../parts/data_table';
import { FigureCard, FigureGrid } from '../parts/figure_card';
import { EmptyNote, PanelSection } from '../parts/panel_section';
import { useProviderName } from '../parts/provider_name';
import { StatusBadge } from '../parts/status_badge';
import { rankModels } from '../query/filter_options';
import type { RangePreset } from '../query/time_ranges';
import type { UsageRecords } from '../query/usage_cache';
import { describeCacheRate, formatThroughput } from './model_figures';
import { useModelsTexts } from './models_texts';
import { buildTokenBars, modelTokenLegend } from './token_bars';
import { LEGEND_ENTRIES, Swatch, TokenChart } from './token_chart';

/**
 * The range and the window both go into building the bars, while the chart itself is given only
 * the range.
 */
interface ModelsTabProps {
  records: UsageRecords;
  range: RangePreset;
  window: UsageWindow;
}

function CollaborationSection({ usage }: { usage: CollaborationUsage }) {
  const texts = useModelsTexts();
  const { formatCount, formatPercent } = useFormats();
  // The defaults stand in for undefined only. An absent rate becomes null and hides the completion
  // figure in the header; a rate of 0 is not null and is still shown.
  const {
    planCompletionRate: rate = null,
    completedPlanItems: completed = 0,
    totalPlanItems: total = 0,
    activePlanItems: active = 0,
    blockedPlanItems: blocked = 0,
  } = usage;
  return (
    <PanelSection
      title={texts.collaboration}
      testid="data-collaboration-observability"
      aside={
        rate !== null && (
          <span className="text-muted-foreground text-xs">
            {texts.completionRate} <strong className="text-foreground">{formatPercent(rate)}</strong>
          </span>
        )
      }
    >
      <FigureGrid>
        <FigureCard
          label={texts.groupPlans}
          value={`${formatCount(completed)} / ${formatCount(total)}`}
          hint={texts.activeAndBlocked(formatCount(active), formatCount(blocked))}
        />
        <FigureCard
          label={texts.sessions}
          value={texts.sessionCounts(
            formatCount(usage.routerSessionCount ?? 0),
            formatCount(usage.workerSessionCount ?? 0),
          )}
          hint={texts.sessionsHint}
        />
        <FigureCard
          label={texts.channels}
          value={texts.channelCounts(
            formatCount(usage.totalChannels ?? 0),
            formatCount(usage.scheduleChannelCount ?? 0),
          )}
          hint={texts.channelMessages(formatCount(usage.channelMessageTotal ?? 0))}
        />
      </FigureGrid>
    </PanelSection>
  );
}

/**
 * The unfolded state lasts while the legend has entries. TokenTrend leaves this component out for
 * an empty legend, so the next one starts folded again.
 */
function TokenLegend({ legend }: { legend: ReturnType<typeof modelTokenLegend> }) {
  const texts = useAnalyticsTexts();
  const { formatCompactCount } = useFormats();
  const [isWhole, setWhole] = useState(false);
  // The limit has a tolerance of one: a legend one entry over it is shown whole, as the button
  // would take up the place of the single entry it hides. From two over, the list is cut to
  // LEGEND_ENTRIES and the button offers at least two more.
  const isLong = legend.length > LEGEND_ENTRIES + 1;
  const shown = isLong && !isWhole ? legend.slice(0, LEGEND_ENTRIES) : legend;
  return (
    <ul className="flex flex-wrap items-center gap-x-panel gap-y-stack text-xs tabular-nums">
      {shown.map(({ modelId, tokens, colorIndex, share }) => (
        <li key={modelId} className="flex items-center gap-control-tight">
          <Swatch colorIndex={colorIndex} />
          {modelId}
          <span className="text-muted-foreground">
            {formatCompactCount(tokens)} ({share})
          </span>
        </li>
      ))}
      {isLong && (
        <li>
          <Button variant="link" size="2xs" className="px-none" onClick={() => setWhole(!isWhole)}>
            {isWhole ? texts.fewerEntries : texts.moreEntries(legend.length - LEGEND_ENTRIES)}
          </Button>
        </li>
      )}
    </ul>
  );
}

/**
 * The legend and the bars are built from the same ranking. When no bar has a total above 0, a note
 * takes the place of the chart, even if bars exist; the totals in the header stay in either case.
 */
function TokenTrend({ records, range, window, ranking }: ModelsTabProps & { ranking: ModelUsageRow[] }) {
  const texts = useModelsTexts();
  const { formatCount, formatCompactCount } = useFormats();
  const { overview, series, breakdown } = records;
  const { tokenTotal = 0 } = overview;
  const legend = useMemo(() => modelTokenLegend(ranking, tokenTotal), [ranking, tokenTotal]);
  // The current time is read inside the memo, so it stays fixed until one of the dependencies
  // changes and a mere render doesn't shift the bars. The default for recentCalls also belongs
  // inside: made outside and listed as a dependency, a fresh empty array would rebuild the bars on
  // each render.
  const bars = useMemo(() => {
    const { recentCalls = [] } = breakdown;
    const { points } = series;
    return buildTokenBars({ range, window, now: Date.now(), ranking, recentCalls, points, legend });
  }, [range, window, ranking, breakdown, series, legend]);

  const { requestCount, successCount = 0, errorCount = 0, inputTokens = 0, outputTokens = 0 } = overview;
  // Cancelled calls have no count of their own here and are what the other two leave: 10 requests
  // with 7 successes and 2 errors give 1. The floor of 0 covers counts that add up to more than
  // the requests; at 0 the text leaves cancelled calls out.
  const cancelledCount = Math.max(0, requestCount - successCount - errorCount);
  return (
    <PanelSection
      title={texts.trend}
      testid="data-model-token-bars"
      aside={
        <dl className="flex flex-wrap gap-x-section gap-y-stack text-muted-foreground text-xs tabular-nums">
          <div
            className="flex gap-control-tight"
            title={texts.inputAndOutput(formatCount(inputTokens), formatCount(outputTokens))}
          >
            <dt>{texts.totalTokens}</dt>
            <dd>
              <strong className="font-semibold text-foreground">
                {texts.tokens(formatCompactCount(tokenTotal))}
              </strong>
              {texts.details(
                texts.inputAndOutput(formatCompactCount(inputTokens), formatCompactCount(outputTokens)),
              )}
            </dd>
          </div>
          <div className="flex gap-control-tight">
            <dt>{texts.totalCalls}</dt>
            <dd>
              <strong className="font-semibold text-foreground">
                {texts.calls(formatCount(requestCount))}
              </strong>
              {texts.details(
                texts.callOutcomes(formatCount(successCount), formatCount(errorCount)) +
                  (cancelledCount > 0 ? texts.cancelled(formatCount(cancelledCount)) : ''),
              )}
            </dd>
          </div>
        </dl>
      }
    >
      {legend.length > 0 && <TokenLegend legend={legend} />}
      {bars.some(({ total }) => total > 0) ? (
        <TokenChart bars={bars} range={range} />
      ) : (
        <EmptyNote testid="data-model-token-bars-empty" className="h-chart">
          {texts.noTrend}
        </EmptyNote>
      )}
    </PanelSection>
  );
}

/**
 * Builds the columns that both tables have in common. It calls hooks itself, so a component must
 * call it at its top level. The type parameter ties the cells to the caller's row type, so the
 * columns fit straight into that table's list.
 */
function useSharedColumns<Row extends ModelUsageRow | RecentModelCall>() {
  const texts = useModelsTexts();
  const { categories } = useAnalyticsTexts();
  const formats = useFormats();
  // Fixes the order input, output, total for both the cell and its tooltip, so the short and the
  // exact numbers line up.
  const tokenFigures = ({ inputTokens, outputTokens, tokenTotal }: Row) => [
    inputTokens,
    outputTokens,
    tokenTotal,
  ];
  return {
    category: { title: texts.category, cell: (row: Row) => nameOf(categories, row.category) },
    // The title is a parameter because the two tables head this column differently.
    tokens: (title: string): TableColumn<Row> => ({
      title,
      isFigure: true,
      // The formatters go to map directly, so they have to work without a receiver and ignore the
      // index that map passes along. The cell shows the compact numbers, the tooltip the full
      // ones.
      cell: (row) => (
        <span title={tokenFigures(row).map(formats.formatCount).join(' / ')}>
          {tokenFigures(row).map(formats.formatCompactCount).join(' / ')}
        </span>
      ),
    }),
    // The flag governs only the badge. Without it an anomalous rate is still explained in the
    // tooltip, since describeCacheRate puts that note into the title either way.
    cacheRate: (hasBadge: boolean): TableColumn<Row> => ({
      title: texts.cacheRate,
      isFigure: true,
      cell(row) {
        const { text, title, isAnomalous } = describeCacheRate(row, texts, formats);
        return (
          <span title={title} className="inline-flex items-center gap-control-tight">
            {hasBadge && isAnomalous && (
              <Badge variant="warning" size="2xs">
                {texts.anomaly}
              </Badge>
            )}
            {text}
          </span>
        );
      },
    }),
  };
}

/**
 * Shows the rows in the order in which they are passed in and does no sorting of its own.
 */
function ModelRanking({ ranking }: { ranking: readonly ModelUsageRow[] }) {
  const texts = useModelsTexts();
  const nameProvider = useProviderName();
  const formats = useFormats();
  const { formatCount, formatPercent } = formats;
  const shared = useSharedColumns<ModelUsageRow>();
  const columns: TableColumn<ModelUsageRow>[] = [
    {
      title: texts.modelAndProvider,
      // An empty name, not just an absent one, turns into a dash, which is why the fallbacks test
      // for truth.
      cell: ({ modelId, providerName }) => (
        <TwoLines first={modelId || '—'} second={nameProvider(providerName) || '—'} />
      ),
    },
    shared.category,
    { title: texts.callCount, isFigure: true, cell: ({ requestCount = 0 }) => formatCount(requestCount) },
    {
      title: texts.successRate,
      isFigure: true,
      // Without requests the rate is null rather than 0 / 0, which would be NaN. 8 successes in 10
      // requests give 0.8.
      cell: ({ successCount = 0, requestCount = 0 }) =>
        formatPercent(requestCount > 0 ? successCount / requestCount : null),
    },
    shared.tokens(texts.rankedTokens),
    shared.cacheRate(true),
    {
      title: texts.speed,
      isFigure: true,
      // The row holds an average duration but the tokens of all its calls, so the average is
      // multiplied back to a total: 5 calls of 2,000 ms make 10,000 ms, and 3,000 output tokens
      // then give 300 tok/s. A count that is absent or 0 is taken as 1, so that a known average
      // isn't wiped out. None of this matters if the row has a tps above 0.
      cell: (row) =>
        formatThroughput(formats, row, (row.avgDurationMs ?? 0) * Math.max(1, row.requestCount ?? 0)),
    },
    {
      title: texts.averageDuration,
      isFigure: true,
      cell: ({ avgDurationMs }) => formatDuration(avgDurationMs),
    },
  ];
  // The row key joins provider, model and category, since the same model id may occur under more
  // than one of them. Encoding them as a JSON array keeps the borders between the parts: "a" with
  // "bc" and "ab" with "c" stay different keys.
  return (
    <PanelSection title={texts.ranking} testid="data-model-ranking" isFlush>
      <DataTable
        label={texts.ranking}
        columns={columns}
        rows={ranking}
        rowKey={({ providerName, modelId, category }) => JSON.stringify([providerName, modelId, category])}
        emptyText={texts.noModels}
      />
    </PanelSection>
  );
}

/**
 * Lists single calls, so duration and speed come straight from the call and need no multiplying as
 * in the ranking. The id of a call serves as row key and as part of its test id, so it has to be
 * unique within the list.
 */
function RecentCalls({ calls }: { calls: readonly RecentModelCall[] }) {
  const texts = useModelsTexts();
  const nameProvider = useProviderName();
  const formats = useFormats();
  const shared = useSharedColumns<RecentModelCall>();
  const columns: TableColumn<RecentModelCall>[] = [
    {
      title: texts.time,
      className: 'whitespace-nowrap tabular-nums text-muted-foreground',
      cell: ({ timestampUnixMs }) => formats.formatMoment(timestampUnixMs),
    },
    {
      title: texts.agent,
      className: 'max-w-preset truncate',
      // An empty agent name also falls through to the id, and an empty id to the dash.
      cell: ({ agentName, agentId }) => agentName || agentId || '—',
    },
    {
      title: texts.providerAndModel,
      cell: ({ modelId, providerName }) => (
        // In a small window the names make room for the status.
        <div className="max-w-[clamp(8.5rem,50vw-22.5rem,30rem)]">
          <TwoLines first={modelId || '—'} second={nameProvider(providerName) || '—'} />
        </div>
      ),
    },
    shared.category,
    shared.tokens(texts.callTokens),
    shared.cacheRate(false),
    {
      title: texts.speed,
      isFigure: true,
      cell(call) {
        // The tooltip names the tokens and the time only if both are above 0, as with 1,200 tokens
        // in 4,000 ms. The cell then reads 300 tok/s, unless the call has a tps above 0; that
        // figure wins and may differ from the quotient of the two.
        const { outputTokens = 0, durationMs = 0 } = call;
        const title =
          outputTokens > 0 && durationMs > 0
            ? texts.outputWithin(formats.formatCount(outputTokens), formatDuration(durationMs))
            : undefined;
        return <span title={title}>{formatThroughput(formats, call, durationMs)}</span>;
      },
    },
    { title: texts.duration, isFigure: true, cell: ({ durationMs }) => formatDuration(durationMs) },
    {
      title: texts.status,
      cell: ({ outcome }) => <StatusBadge status={outcome} />,
    },
  ];
  return (
    <PanelSection title={texts.recentCalls} testid="data-recent-calls" isFlush>
      <DataTable
        label={texts.recentCalls}
        testid="data-recent-calls-table"
        columns={columns}
        rows={calls}
        rowKey={({ id }) => id}
        rowProps={({ id }) => ({ 'data-testid': `data-recent-call-${id}` })}
        emptyText={texts.noCalls}
      />
    </PanelSection>
  );
}

/**
 * The collaboration panel depends on data that may be absent; the other three are drawn in any
 * case and show their own empty texts.
 */
export function ModelsTab(props: ModelsTabProps) {
  const { byModel, recentCalls = [], collaborationObservability } = props.records.breakdown;
  // Keeps the same array between renders while byModel is unchanged. The memos in TokenTrend
  // depend on this array, so ranking anew on each render would rebuild the legend and the bars
  // each time.
  const ranking = useMemo(() => rankModels(byModel), [byModel]);
  return (
    <>
      {collaborationObservability && <CollaborationSection usage={collaborationObservability} />}
      <TokenTrend {...props} ranking={ranking} />
      <ModelRanking ranking={ranking} />
      <RecentCalls calls={recentCalls} />
    </>
  );
}
