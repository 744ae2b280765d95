/*
 * Works out the parts of the usage breakdown that go beyond plain token totals: context,
 * compactions, tool runs, memory and group work. Two of the functions take sums that the caller
 * has already selected; the others read the daemon's stores directly. Just the compactions are
 * narrowed to a period here, while memory and group work are counted as they stand at the moment
 * of the call. Nothing is stored or changed, so the functions can be called in any order.
 */
import type {
  CollaborationUsage,
  CompactionStats,
  ContextComposition,
  ExecutionUsage,
  MemoryUsage,
} from '../../shared/api/usage_records';
import { sum } from '../../shared/sum';
import type { AgentStore } from '../agents/agent_store';
import type { SessionStore } from '../sessions/session_store';
import type { SpaceStore } from '../spaces/space_store';
import type { TaskStore } from '../tasks/task_store';
import type { ConnectorStore } from '../teams/connector_store';
import type { ScheduleService } from '../teams/schedule_service';
import type { TeamSessions } from '../teams/team_sessions';
import type { TeamStore } from '../teams/team_store';
import { contextSources } from './model_call';
import type { ToolSum, UsageSum } from './usage_sums';

export interface ContextParts {
  agents: AgentStore;
  connectors: ConnectorStore;
  schedules: ScheduleService;
  sessions: SessionStore;
  spaces: SpaceStore;
  tasks: TaskStore;
  teamSessions: TeamSessions;
  teams: TeamStore;
}

/**
 * Limits the `recent` list alone; the totals count every compaction in the period.
 */
const RECENT_COMPACTIONS = 20;

/** The context of an average call in the period. */
export function composeContext(calls: readonly UsageSum[]): ContextComposition {
  // Sums without a context drop out here, so they don't pull the average down.
  const contexts = calls.flatMap(({ context }) => context ?? []);
  // Divides by the calls behind the contexts, not by the number of sums: 900 tokens from two calls
  // and 300 from one give 1200 / 3 = 400. The floor of 1 turns an empty period into zeros instead
  // of NaN.
  const count = Math.max(1, sum(contexts.map(({ requestCount }) => requestCount)));
  // The names on the left follow the order of `contextSources`; a change of order there would
  // silently swap the figures.
  const [systemTokens, historyTokens, toolTokens, referenceTokens, currentUserTokens] = contextSources.map(
    (source) => Math.round(sum(contexts.map((context) => context[source])) / count),
  );
  return { systemTokens, historyTokens, toolTokens, referenceTokens, currentUserTokens };
}

export function summariseCompactions(daemon: ContextParts, from: number, to: number): CompactionStats {
  // Both ends of the period count as inside. A compaction that made the context longer, say from
  // 100 to 120 tokens, has saved 0, so it takes nothing from the others' savings.
  const compactions = daemon.sessions
    .all()
    .flatMap(({ sessionId, compactions = [] }) =>
      compactions.map(({ id, ...compaction }) => ({
        ...compaction,
        compactionId: id,
        sessionId,
        savedTokens: Math.max(0, compaction.tokensBefore - compaction.tokensAfter),
      })),
    )
    .filter(({ createdAtUnixMs }) => createdAtUnixMs >= from && createdAtUnixMs <= to)
    .sort((left, right) => right.createdAtUnixMs - left.createdAtUnixMs);
  // Without a strategy it adds up the whole period.
  const savedBy = (strategy?: string) =>
    sum(
      compactions
        .filter((compaction) => strategy === undefined || compaction.strategy === strategy)
        .map(({ savedTokens }) => savedTokens),
    );
  // The list is sorted newest first and a Set keeps the order of insertion, so the strategies
  // stand in the order of their latest use.
  return {
    totalCompactions: compactions.length,
    totalSavedTokens: savedBy(),
    byStrategy: [...new Set(compactions.map(({ strategy }) => strategy))].map((strategy) => ({
      strategy,
      count: compactions.filter((compaction) => compaction.strategy === strategy).length,
      savedTokens: savedBy(strategy),
    })),
    recent: compactions.slice(0, RECENT_COMPACTIONS),
  };
}

export function summariseExecutions(uses: readonly ToolSum[]): ExecutionUsage {
  // Async calls are counted and the rest taken as sync: 4 calls with 1 async leave 3. The two
  // therefore add up to the total.
  const totalExecutions = sum(uses.map(({ callCount }) => callCount));
  const asyncCounted = sum(uses.map(({ asyncCount }) => asyncCount));
  return {
    totalExecutions,
    syncCount: totalExecutions - asyncCounted,
    asyncCount: asyncCounted,
    interactiveCount: 0,
    truncatedCount: 0,
    truncationRate: 0,
    savedContextBytes: 0,
    totalBytes: sum(uses.map(({ resultBytes }) => resultBytes)),
  };
}

/** The long-term memory of all agents; nothing before the first entry. */
export function summariseMemories(daemon: ContextParts): MemoryUsage | undefined {
  const agents = daemon.agents.list(daemon.spaces.require(null).id);
  const memories = agents.flatMap(({ id }) => daemon.agents.memoriesOf(id));
  // Returning here also keeps the coverage rate below from dividing by zero.
  if (memories.length === 0) return undefined;
  const countOf = (tier: string) => memories.filter((memory) => memory.tier === tier).length;
  // Counts memories, whereas `totalRecalls` adds up recalls: with 0, 1 and 3 recalls, 2 memories
  // are recalled, the total is 4 and the coverage 2 / 3. A missing count is taken as 0.
  const recalled = memories.filter(({ recallCount = 0 }) => recallCount > 0).length;
  return {
    agentsWithMemory: new Set(memories.map(({ agentId }) => agentId)).size,
    totalMemories: memories.length,
    episodicCount: countOf('episodic'),
    semanticCount: countOf('semantic'),
    proceduralCount: countOf('procedural'),
    totalRecalls: sum(memories.map(({ recallCount = 0 }) => recallCount)),
    recalledMemories: recalled,
    recallCoverageRate: recalled / memories.length,
    neverRecalledMemories: memories.length - recalled,
  };
}

/** The project groups' work in figures; nothing as long as none has a session. */
export function summariseCollaboration(daemon: ContextParts): CollaborationUsage | undefined {
  const teams = daemon.teams.list(daemon.spaces.require(null).id);
  const sessions = teams.flatMap((team) => daemon.teamSessions.list(team.id));
  // Schedules, connectors and tasks alone don't bring up the section.
  if (sessions.length === 0) return undefined;
  // These are the tasks of the whole store, not narrowed to the groups listed above.
  const tasks = daemon.tasks.list();
  const completedTasks = tasks.filter(({ status }) => status === 'completed').length;
  const schedules = sum(teams.map((team) => daemon.schedules.list(team.id).length));
  const connectors = teams.flatMap((team) => daemon.connectors.list(team.id));
  // Without tasks the rate is null, which differs from 0 for tasks of which none is completed. Any
  // role but `main` counts as a worker, so the two session counts add up to all sessions.
  // Schedules count as channels, but the message total comes from the connectors' events alone.
  return {
    planCompletionRate: tasks.length > 0 ? completedTasks / tasks.length : null,
    completedPlanItems: completedTasks,
    totalPlanItems: tasks.length,
    activePlanItems: tasks.filter(({ status }) => status === 'running').length,
    blockedPlanItems: 0,
    routerSessionCount: sessions.filter(({ role }) => role === 'main').length,
    workerSessionCount: sessions.filter(({ role }) => role !== 'main').length,
    totalChannels: connectors.length + schedules,
    scheduleChannelCount: schedules,
    channelMessageTotal: sum(connectors.map((connector) => daemon.connectors.events.count(connector.id))),
  };
}
