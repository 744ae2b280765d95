/*
 * Turns the daemon's skill records into rows for a ranking and into totals for the period. Records
 * whose ids have the same canonical form are merged first, and the totals then draw on these
 * merged rows wherever the overview lacks a figure.
 */
import type { SkillUsageRow, UsageOverview } from '../../../shared/api/usage_records';
import { sum } from '../../../shared/sum';
import { canonicalizeToolId } from '../tools/tool_identity';

/** One skill with all that was reported under the forms of its id. */
export interface SkillStatsRow {
  skillId: string;
  skillName: string;
  boundAgentCount: number;
  boundAgents: string[];
  callCount: number;
  successCount: number;
  errorCount: number;
  errorRate: number;
  avgDurationMs: number;
}

/** The skills that fail most first, then those that run most. */
export function aggregateSkillRows(bySkill: readonly SkillUsageRow[]): SkillStatsRow[] {
  const groups = new Map<string, SkillUsageRow[]>();
  for (const row of bySkill) {
    // Records without a usable id share one row under the dash, so their calls still count.
    const id = canonicalizeToolId(row.skillId ?? '') || '—';
    const known = groups.get(id);
    if (known) known.push(row);
    else groups.set(id, [row]);
  }
  return [...groups]
    .map(([skillId, rows]) => {
      const callCount = sum(rows.map((row) => row.callCount ?? 0));
      const errorCount = sum(rows.map((row) => row.errorCount ?? 0));
      // Averages can't be averaged directly: 2 calls of 100 ms and 8 of 200 ms make 1800 ms over
      // 10 calls, so 180 ms and not 150.
      const durationMs = sum(rows.map((row) => (row.avgDurationMs ?? 0) * (row.callCount ?? 0)));
      // An agent that several records name counts once. When none names an agent, the count of the
      // group's first record is used.
      const boundAgents = [...new Set(rows.flatMap((row) => row.boundAgents ?? []))];
      return {
        skillId,
        skillName: rows[0]?.skillName || skillId,
        boundAgentCount: boundAgents.length || (rows[0]?.boundAgentCount ?? 0),
        boundAgents,
        callCount,
        successCount: sum(rows.map((row) => row.successCount ?? 0)),
        errorCount,
        errorRate: callCount > 0 ? errorCount / callCount : 0,
        avgDurationMs: callCount > 0 ? Math.round(durationMs / callCount) : 0,
      };
    })
    .sort((left, right) => right.errorRate - left.errorRate || right.callCount - left.callCount);
}

/** The figures of the whole period: the daemon's own, else those of the rows. */
export function summariseSkills(overview: UsageOverview, rows: readonly SkillStatsRow[]) {
  // Each figure falls back on its own, and only when it is missing: a zero from the daemon stands.
  const calls = overview.skillCallTotal ?? sum(rows.map(({ callCount }) => callCount));
  const failures = overview.skillErrorCount ?? sum(rows.map(({ errorCount }) => errorCount));
  // Without calls there is no rate, which null keeps apart from a rate of zero. 5 failures in 20
  // calls give 0.25, and so a success rate of 0.75.
  const errorRate = overview.skillErrorRate ?? (calls > 0 ? failures / calls : null);
  return {
    calls,
    successes: overview.skillSuccessCount ?? sum(rows.map(({ successCount }) => successCount)),
    failures,
    successRate: errorRate === null ? null : Math.max(0, 1 - errorRate),
    active: overview.activeSkillCount ?? rows.filter(({ callCount }) => callCount > 0).length,
    bound: overview.boundSkillCount ?? rows.filter(({ boundAgentCount }) => boundAgentCount > 0).length,
  };
}
