/*
 * Shows how skills were used in the chosen period: four figures, a ranking of the skills and a
 * list of the latest runs. The records come in as a prop, and nothing is loaded here. The skill
 * records are merged into rows first, because both the ranking and the summary above it are built
 * from them. The overview's own figures take precedence in that summary, so the cards need not
 * equal the sums of the table.
 */
import { useMemo } from 'react';
import type { RecentSkillCall, SkillUsageRow } from '../../../shared/api/usage_records';
import { Badge } from '../../design/badge';
import { formatDuration, useFormats } from '../../texts/formats';
import { DataTable, type TableColumn, TwoLines } from '../parts/data_table';
import { FigureCard, FigureGrid } from '../parts/figure_card';
import { PanelSection } from '../parts/panel_section';
import { ShareBar } from '../parts/share_bar';
import { errorRateVariant, StatusBadge } from '../parts/status_badge';
import type { UsageRecords } from '../query/usage_cache';
import { canonicalizeToolId } from '../tools/tool_identity';
import { aggregateSkillRows, type SkillStatsRow, summariseSkills } from './skill_rows';
import { useSkillsTexts } from './skills_texts';

/**
 * One shared array, because a default written in place would be a new one at each render and make
 * the memo below recompute each time.
 */
const noSkills: SkillUsageRow[] = [];

export function SkillStatsPanel({ records }: { records: UsageRecords }) {
  const texts = useSkillsTexts();
  const { formatCount, formatPercent, formatMoment } = useFormats();
  const { overview, breakdown } = records;
  // Either list can be missing from the breakdown; the tables then get an empty one and their text
  // for no rows. Only bySkill needs a stable default, as no memo depends on the recent calls.
  const { bySkill = noSkills, recentSkillCalls = [] } = breakdown;
  // Grouping and sorting run again only when the breakdown brings another array.
  const rows = useMemo(() => aggregateSkillRows(bySkill), [bySkill]);
  const { calls, successes, failures, successRate, active, bound } = summariseSkills(overview, rows);

  // Built at each render, since the cells use the current texts, formats and total of calls.
  const columns: TableColumn<SkillStatsRow>[] = [
    {
      title: texts.nameAndId,
      cell: ({ skillName, skillId }) => <TwoLines first={skillName} second={skillId} />,
    },
    {
      title: texts.boundAgents,
      // The names are shown where the daemon gave them, else just how many agents there are.
      cell: ({ boundAgents, boundAgentCount }) =>
        boundAgents.length > 0 ? boundAgents.join(texts.separator) : formatCount(boundAgentCount),
    },
    {
      title: texts.callCount,
      isFigure: true,
      // The share is of the period's total, so 5 of 20 calls fill a quarter of the bar. Without a
      // total there is no bar, which also avoids dividing by zero.
      cell: ({ callCount }) => (
        <div className="flex flex-col items-end gap-stack">
          {formatCount(callCount)}
          {calls > 0 && <ShareBar label={texts.callShare} share={callCount / calls} className="w-16" />}
        </div>
      ),
    },
    { title: texts.failures, isFigure: true, cell: ({ errorCount }) => formatCount(errorCount) },
    {
      title: texts.rate,
      isFigure: true,
      // The colour follows the error rate and the text the success rate. Both are counted
      // separately, so they add up to one only if each call was reported as either a success or a
      // failure. A skill without calls passes null instead of a rate of zero.
      cell: ({ successCount, callCount, errorRate }) => (
        <Badge size="2xs" variant={errorRateVariant(errorRate)}>
          {formatPercent(callCount > 0 ? successCount / callCount : null)}
        </Badge>
      ),
    },
    {
      title: texts.duration,
      isFigure: true,
      cell: ({ avgDurationMs }) => formatDuration(avgDurationMs),
    },
  ];
  // Here each row is a single run, and runs of the same skill are not merged.
  const recentColumns: TableColumn<RecentSkillCall>[] = [
    {
      title: texts.time,
      className: 'whitespace-nowrap tabular-nums text-muted-foreground',
      cell: ({ timestampUnixMs }) => formatMoment(timestampUnixMs),
    },
    {
      title: texts.name,
      // The id goes through the same function as in the ranking, so a run without a name can be
      // matched to its row there.
      cell: ({ skillName, skillId = '' }) => skillName || canonicalizeToolId(skillId) || '—',
    },
    { title: texts.trigger, cell: ({ triggerKind }) => triggerKind || '—' },
    { title: texts.agent, cell: ({ agentName }) => agentName || '—' },
    { title: texts.took, isFigure: true, cell: ({ durationMs }) => formatDuration(durationMs) },
    { title: texts.status, cell: ({ status }) => <StatusBadge status={status} /> },
  ];

  return (
    <>
      <FigureGrid testid="data-kpi-grid">
        <FigureCard
          testid="data-kpi-skill-calls"
          label={texts.calls}
          value={formatCount(calls)}
          hint={texts.outcomes(formatCount(successes), formatCount(failures))}
        />
        <FigureCard
          testid="data-kpi-skill-success-rate"
          label={texts.successRate}
          value={formatPercent(successRate)}
          hint={texts.successOf(formatCount(successes), formatCount(calls))}
        />
        <FigureCard
          testid="data-kpi-skill-active"
          label={texts.activeAndBound}
          value={`${formatCount(active)} / ${formatCount(bound)}`}
          hint={texts.activeHint}
        />
        <FigureCard
          testid="data-kpi-skill-duration"
          label={texts.averageDuration}
          value={formatDuration(overview.skillAvgDurationMs)}
          hint={texts.durationHint}
        />
      </FigureGrid>
      <PanelSection title={texts.ranking} testid="data-skill-ranking" isFlush>
        <DataTable
          label={texts.ranking}
          columns={columns}
          rows={rows}
          rowKey={({ skillId }) => skillId}
          emptyText={texts.noSkills}
        />
      </PanelSection>
      <PanelSection title={texts.recent} testid="data-recent-skills" isFlush>
        <DataTable
          label={texts.recent}
          columns={recentColumns}
          rows={recentSkillCalls}
          rowKey={({ id }) => id}
          emptyText={texts.noRecent}
        />
      </PanelSection>
    </>
  );
}
