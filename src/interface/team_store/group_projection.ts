import type { Team } from '../../shared/api/team_records';
import { formatErrorMessage } from '../design/notify';
import { historyAwaitsReply } from '../messages/records/message_reading';
import type { GroupGoals } from './group_goals';
import {
  type GroupState,
  isBindingRunning,
  isProvisional,
  type OwnerKey,
  ownerKeyOf,
  PRINCIPAL,
  type TeamSessionBinding,
} from './group_state';
import { HISTORY_STALE_MS, type HistoryReader, type SessionPullJob } from './history_reader';
import type { LeadChoice } from './lead_choice';
import type { MemberAgents } from './member_agents';
import type { Publisher } from './publisher';

const OTHER_TEAM_HISTORY_LIMIT = 24;

interface Services {
  state: GroupState;
  choice: LeadChoice;
  agents: MemberAgents;
  goals: GroupGoals;
  history: HistoryReader;
  publisher: Publisher;
}

const isStreaming = ({ status }: { status: string }) => status === 'streaming';

/** Points the store at a group, and tells it which sessions are the conversations of whom. */
export function createGroupProjection({ state, choice, agents, goals, history, publisher }: Services) {
  let forcePull = false;
  let refreshes: Promise<void> = Promise.resolve();

  const hasMessages = (sessionId: string) => state.historyOf(sessionId).length > 0;
  const isSettled = (sessionId: string) =>
    hasMessages(sessionId) && state.histories.get(sessionId)?.status === 'complete';

  /** Keeps of the other groups what shows them at once when the user goes back. */
  function dropOldSessions(teamId: string | undefined): void {
    const isNew = (sessionId: string) => [undefined, teamId].includes(state.sessionTeams.get(sessionId));
    const isKept = (sessionId: string) =>
      isNew(sessionId) || isSettled(sessionId) || state.liveOf(sessionId).some(isStreaming);
    for (const sessionId of new Set([...state.sessionKeys.keys(), ...state.histories.keys()])) {
      if (!isKept(sessionId)) state.forgetSession(sessionId);
    }
    const others = [...state.histories.keys()].filter(
      (sessionId) => !isNew(sessionId) && !state.liveOf(sessionId).some(isStreaming),
    );
    for (const sessionId of others.slice(0, Math.max(0, others.length - OTHER_TEAM_HISTORY_LIMIT))) {
      state.forgetSession(sessionId);
    }
  }

  function dropSpace(): void {
    for (const sessionId of new Set([...state.sessionKeys.keys(), ...state.live.keys()])) {
      state.forgetSession(sessionId);
    }
    state.histories.clear();
    state.teamOwnerSessions.clear();
    state.latestBindings = [];
    state.profiles.set([]);
    state.profilesLoaded.set(false);
  }

  function clearShown(): void {
    state.activeSessionByOwner.clear();
    for (const record of [state.agents, state.agentMessages, state.contextStatsByOwner]) record.set({});
    state.paginationByOwner.set({});
    state.tasks.set([]);
    state.goals.set([]);
    state.isListed.set(false);
    state.error.set('');
  }

  /** What the window still knows of the group. */
  function showRemembered(teamId: string): void {
    for (const [ownerKey, sessionId] of state.teamOwnerSessions.get(teamId) ?? []) {
      state.activeSessionByOwner.set(ownerKey, sessionId);
    }
    const owners = [...state.sessionKeys]
      .filter(([sessionId]) => state.isOfCurrentTeam(sessionId) && hasMessages(sessionId))
      .map(([, ownerKey]) => ownerKey);
    for (const ownerKey of new Set(owners)) publisher.publishOwner(ownerKey);
  }

  function reset(spaceId: string | null, team: Team | null): void {
    const isSameSpace = spaceId !== null && state.spaceId === spaceId;
    // With another lead, the same names mean other conversations.
    const hasNewLead = team !== null && state.followLead(team);
    const isSameTeam = isSameSpace && team !== null && state.team?.id === team.id && !hasNewLead;
    state.generation += 1;
    history.dropRequests();
    state.lastHistoryPullAt.clear();
    publisher.dropPendingPublishes();
    state.spaceId = spaceId;
    state.team = team;

    if (isSameSpace && !isSameTeam) dropOldSessions(team?.id);
    if (!isSameSpace) dropSpace();
    if (isSameTeam) agents.projectAgents();
    else {
      state.latestBindings = [];
      clearShown();
      goals.adoptGoals(team?.goals ?? []);
      if (team && isSameSpace) showRemembered(team.id);
    }
    state.syncAllOwnerPagination();
    if (spaceId) void agents.followSpace(spaceId);
  }

  function jobOf(ownerKey: OwnerKey, sessionId: string, isRunning: boolean): SessionPullJob | null {
    const agentId = state.memberOf(ownerKey)?.agentId;
    if (!agentId || isProvisional(sessionId) || state.isOfOtherTeam(sessionId)) return null;
    return { ownerKey, sessionId, agentId, status: isRunning ? 'running' : 'complete' };
  }

  function listBoundJobs(bindings: readonly TeamSessionBinding[]): SessionPullJob[] {
    const { team } = state;
    return bindings.flatMap((binding) => {
      const member = state.findMember(binding.memberId);
      if (!team || !member || !binding.sessionId) return [];
      return jobOf(ownerKeyOf(team, member), binding.sessionId, isBindingRunning(binding)) ?? [];
    });
  }

  /** For a group whose sessions the daemon didn't tell: what the window knows of them. */
  function listKnownJobs(): SessionPullJob[] {
    const known = new Map<string, OwnerKey>(
      [...state.activeSessionByOwner].map(([ownerKey, sessionId]) => [sessionId, ownerKey]),
    );
    for (const [sessionId, ownerKey] of state.sessionKeys) known.set(sessionId, ownerKey);
    const chosen = choice.readConversationOverride();
    if (chosen) known.set(chosen, PRINCIPAL);
    return [...known].flatMap(([sessionId, ownerKey]) => {
      const held = state.histories.get(sessionId);
      const isRunning = !held || (held.status === 'running' && historyAwaitsReply(held.messages));
      return jobOf(ownerKey, sessionId, isRunning) ?? [];
    });
  }

  /** The lead's conversation: the one chosen before, until its latest one has more to show. */
  function chooseLeadSession(latest: string | undefined): string | undefined {
    const chosen = choice.readConversationOverride();
    const isOvertaken = chosen && latest && (!hasMessages(chosen) || hasMessages(latest));
    const isJustOpened = chosen !== null && state.explicitNewConversations.has(chosen);
    if (!latest || latest === chosen || (chosen && (!isOvertaken || isJustOpened)))
      return chosen ?? undefined;
    choice.writeConversationOverride(latest);
    return latest;
  }

  /** A session that the daemon doesn't count among the group's conversations was something else of the agent. */
  function dropForeignAdoptions(jobs: readonly SessionPullJob[]): void {
    for (const sessionId of state.adoptedSessionIds) {
      if (jobs.some((job) => job.sessionId === sessionId)) state.adoptedSessionIds.delete(sessionId);
      else if (state.isOfCurrentTeam(sessionId)) {
        const ownerKey = state.sessionKeys.get(sessionId);
        state.forgetSession(sessionId);
        if (ownerKey && state.activeSessionByOwner.get(ownerKey) === sessionId) {
          state.activeSessionByOwner.delete(ownerKey);
        }
      }
    }
  }

  async function runJob(job: SessionPullJob, isCurrent: () => boolean, isForced: boolean): Promise<void> {
    const { sessionId, status } = job;
    const running = history.findRequest(sessionId);
    if (running) {
      await running.catch(() => {});
      const known = state.histories.get(sessionId);
      if (isCurrent() && known && known.status !== status) await runJob(job, isCurrent, isForced);
      return;
    }
    if (!isCurrent()) return;
    const known = state.histories.get(sessionId);
    const isFresh =
      known?.status === status &&
      (status === 'complete' || !history.sessionHistoryStale(sessionId, HISTORY_STALE_MS));
    if (!isForced && isFresh && hasMessages(sessionId)) {
      history.prunePersistedLive(sessionId);
      history.updateContextStats(job);
      return;
    }
    try {
      await history.pullJob(job);
    } catch (error) {
      // In Chinese, as the log has always had it.
      console.warn('拉取会话历史失败:', error);
      // What is shown of the conversation stays; where nothing is, it must not look as if nothing had been said.
      if (isCurrent() && !hasMessages(sessionId)) state.error.set(formatErrorMessage(error));
    }
  }

  /** An empty conversation gives way to an earlier one that isn't, unless the user has just opened it. */
  async function findEarlierLeadSession(
    jobs: readonly SessionPullJob[],
    leadSessionId: string,
    run: (job: SessionPullJob) => Promise<void>,
    isCurrent: () => boolean,
  ): Promise<void> {
    if (hasMessages(leadSessionId) || state.explicitNewConversations.has(leadSessionId)) return;
    const others = jobs.filter(
      ({ ownerKey, sessionId }) => ownerKey === PRINCIPAL && sessionId !== leadSessionId,
    );
    for (const job of others.toReversed()) {
      if (!isCurrent() || !state.team) return;
      state.setOwner(job.sessionId, PRINCIPAL, state.team.id);
      await run(job);
      if (!isCurrent() || !hasMessages(job.sessionId)) continue;
      choice.writeConversationOverride(job.sessionId);
      state.recordActiveSessionOwner(state.team.id, PRINCIPAL, job.sessionId);
      return;
    }
  }

  async function projectBindings(team: Team, isCurrent: () => boolean): Promise<void> {
    const bound = listBoundJobs(state.latestBindings);
    if (state.latestBindings.length > 0) dropForeignAdoptions(bound);
    const latest = new Map(bound.map(({ ownerKey, sessionId }) => [ownerKey, sessionId]));
    const leadSessionId = chooseLeadSession(latest.get(PRINCIPAL));
    if (leadSessionId) latest.set(PRINCIPAL, leadSessionId);
    for (const [ownerKey, sessionId] of latest) {
      const activeId = state.activeSessionByOwner.get(ownerKey);
      const isSending = activeId !== undefined && isProvisional(activeId);
      if (!isSending) state.recordActiveSessionOwner(team.id, ownerKey, sessionId);
    }

    const isShown = ({ ownerKey, sessionId }: SessionPullJob) =>
      ownerKey !== PRINCIPAL || !leadSessionId || sessionId === leadSessionId;
    const jobs = bound.filter(isShown);
    if (jobs.length === 0) jobs.push(...listKnownJobs().filter(isShown));
    for (const { ownerKey, sessionId } of jobs) state.setOwner(sessionId, ownerKey, team.id);

    const isForced = forcePull;
    forcePull = false;
    const run = (job: SessionPullJob) => runJob(job, isCurrent, isForced);
    const isUrgent = ({ ownerKey, status }: SessionPullJob) => ownerKey === PRINCIPAL || status === 'running';
    const publishOwners = (owners: readonly SessionPullJob[]) => {
      if (!isCurrent()) return;
      for (const ownerKey of new Set(owners.map((job) => job.ownerKey))) publisher.publishOwner(ownerKey);
    };

    await Promise.all(jobs.filter(isUrgent).map(run));
    if (isCurrent() && leadSessionId) await findEarlierLeadSession(bound, leadSessionId, run, isCurrent);
    publishOwners(jobs.filter((job) => isUrgent(job) || hasMessages(job.sessionId)));
    const others = jobs.filter((job) => !isUrgent(job));
    void Promise.all(others.map(run)).then(() => publishOwners(others));
  }

  /** Resolves when the lead's conversation and those under way are shown; the others follow. */
  async function project(bindings: readonly TeamSessionBinding[] = []): Promise<void> {
    const { team } = state;
    if (!team) return;
    const isCurrent = state.watch();
    state.latestBindings = bindings;
    agents.projectAgents();
    try {
      await projectBindings(team, isCurrent);
    } catch (error) {
      if (isCurrent()) state.error.set(formatErrorMessage(error));
    }
    if (!isCurrent()) return;
    state.syncAllOwnerPagination();
    state.isListed.set(true);
  }

  return {
    reset,
    project,

    /** Drops everything that the window holds of a deleted group. */
    forgetTeam(teamId: string): void {
      for (const [sessionId, id] of state.sessionTeams) {
        if (id !== teamId) continue;
        history.dropSession(sessionId);
        state.forgetSession(sessionId);
      }
      state.teamOwnerSessions.delete(teamId);
      choice.forgetTeam(teamId);
      if (state.team?.id === teamId) reset(state.spaceId, null);
    },

    /** Reads everything anew after the daemon was away, one time after the other. */
    refreshAfterDisconnect(): Promise<void> {
      const isCurrent = state.watch();
      refreshes = refreshes.then(async () => {
        if (!state.team || !isCurrent()) return;
        forcePull = true;
        await project(state.latestBindings);
      });
      return refreshes;
    },
  };
}
