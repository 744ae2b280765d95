import type { Team } from '../../shared/api/team_records';
import { latestCreatedAt } from '../messages/records/message_reading';
import type { GroupGoals } from './group_goals';
import type { GroupSessions } from './group_sessions';
import { type GroupSession, type GroupState, leadOf, type TeamSessionBinding } from './group_state';
import type { LeadChoice } from './lead_choice';
import type { MemberAgents } from './member_agents';
import { isMainOf, sessionLists } from './session_lists';

/** A running turn that the window hasn't heard of is looked after this often. */
const HISTORY_STALE_MS = 8000;

interface Services {
  state: GroupState;
  choice: LeadChoice;
  agents: MemberAgents;
  goals: GroupGoals;
  sessions: GroupSessions;
}

const saidAt = (session: GroupSession): number => latestCreatedAt(session.conversation.messages.get());

const hasMessages = (session: GroupSession | undefined): boolean =>
  session !== undefined && session.conversation.messages.get().length > 0;

/** The name under which it is told that they couldn't be read. */
const SESSIONS = 'sessions';

/** Until then nothing on the screen doesn't mean that nothing was said. */
const isRead = ({ conversation }: GroupSession): boolean => conversation.history.pages.get().isRead;

/** Points the store at a group, and tells it which sessions are the conversations of whom. */
export function createGroupProjection({ state, choice, agents, goals, sessions }: Services) {
  function clearShown(): void {
    for (const record of [state.agents, state.agentMessages, state.contextStatsByOwner]) record.set({});
    state.paginationByOwner.set({});
    state.tasks.set([]);
    state.goals.set([]);
    state.isListed.set(false);
    state.forgetFailure();
    state.talkFailure.set('');
  }

  function reset(spaceId: string | null, team: Team | null): void {
    const isSameSpace = spaceId !== null && state.spaceId === spaceId;
    // With another lead, the same names mean other conversations.
    const isSameTeam =
      isSameSpace &&
      team !== null &&
      state.team?.id === team.id &&
      leadOf(state.team)?.id === leadOf(team)?.id;
    // A message that was refused because the group was off would be taken now.
    if (state.team?.enabled !== team?.enabled) state.talkFailure.set('');
    state.generation += 1;
    state.spaceId = spaceId;
    state.team = team;
    if (!isSameSpace) {
      state.forget(() => true);
      state.teams.clear();
      state.profiles.set([]);
      state.profilesLoaded.set(false);
    }
    if (team) state.teams.set(team.id, team);
    if (isSameTeam) agents.projectAgents();
    else {
      sessions.dropOldSessions();
      clearShown();
      goals.adoptGoals(team?.goals ?? []);
      sessions.showAll();
    }
    if (spaceId) agents.followSpace(spaceId);
  }

  /** Reads what the window doesn't know of the session, or can't be sure of. */
  async function refresh({ conversation: { isTurnListed, history } }: GroupSession): Promise<void> {
    if (history.age() >= (isTurnListed.get() ? HISTORY_STALE_MS : Number.POSITIVE_INFINITY))
      await history.load();
  }

  /** The lead's conversation: a new one until it is used, else the latest in which something was said. */
  async function chooseLeadSession(
    team: Team,
    bound: readonly GroupSession[],
  ): Promise<GroupSession | undefined> {
    const lead = leadOf(team);
    const chosenId = choice.find(team);
    const chosen = lead?.agentId && chosenId ? sessions.open(chosenId, team.id, lead) : undefined;
    const latest = bound.findLast(({ memberId }) => memberId === lead?.id);
    if (!chosen || !latest || chosen === latest || choice.isNew(team)) return chosen ?? latest;
    await Promise.all([refresh(chosen), refresh(latest)]);
    // The daemon puts what is said to the lead into the latest; only an empty one may stand back.
    return isRead(latest) && saidAt(chosen) > saidAt(latest) ? chosen : latest;
  }

  async function showLead(
    team: Team,
    bound: readonly GroupSession[],
    isCurrent: () => boolean,
  ): Promise<void> {
    const lead = await chooseLeadSession(team, bound);
    if (!lead || !isCurrent()) return;
    if (!isSending(lead)) sessions.makeCurrent(lead);
    await refresh(lead);
    if (!isRead(lead) || hasMessages(lead) || choice.isNew(team)) return;
    for (const session of bound.toReversed()) {
      if (session === lead || session.memberId !== lead.memberId) continue;
      if (isCurrent()) await refresh(session);
      if (!isCurrent() || !isRead(session)) return;
      if (!hasMessages(session)) continue;
      choice.choose(team, session.conversation.sessionId.get() ?? '');
      sessions.makeCurrent(session);
      return;
    }
  }

  /** A first message is on its way to the member, and its conversation is yet to be named. */
  function isSending({ teamId, memberId }: GroupSession): boolean {
    const current = state.currentOf(teamId, memberId);
    return current?.conversation.sessionId.get() === null && current.conversation.isTurnRunning.get();
  }

  /** Resolves when the lead's conversation and those under way are shown; the others follow. */
  async function project(bindings: readonly TeamSessionBinding[] = []): Promise<void> {
    const { team } = state;
    if (!team) return;
    const isCurrent = state.watch();
    state.forgetFailure(SESSIONS);
    const bound = bindings.flatMap(({ memberId, sessionId, status = '' }) => {
      const member = state.findMember(memberId);
      if (!member?.agentId || !sessionId) return [];
      const session = sessions.open(sessionId, team.id, member);
      const isRunning = status === 'running' || status === 'waiting_lease';
      const { history, isTurnListed, isTurnRunning } = session.conversation;
      // The window has missed how the turn began or ended.
      if (isTurnRunning.get() !== isRunning) history.outdate();
      isTurnListed.set(isRunning);
      return session;
    });
    const latest = new Map(bound.map((session) => [session.memberId, session]));
    latest.delete(leadOf(team)?.id ?? '');
    for (const session of latest.values()) if (!isSending(session)) sessions.makeCurrent(session);
    const reads = [...latest.values()].map((session) => ({ session, end: refresh(session) }));
    const urgent = reads.filter(({ session }) => session.conversation.isTurnListed.get());
    await Promise.all([showLead(team, bound, isCurrent), ...urgent.map(({ end }) => end)]);
    if (isCurrent()) state.isListed.set(true);
  }

  return {
    reset,
    project,

    /** The daemon couldn't tell which conversations the group has. */
    noteUnlisted(error: unknown): void {
      if (!state.isListed.get())
        state.noteFailure(SESSIONS, { zh: '会话列表', en: 'the conversations' }, error);
    },

    /** Drops everything that the window holds of a deleted group. */
    forgetTeam(teamId: string): void {
      state.forget((session) => session.teamId === teamId);
      state.teams.delete(teamId);
      choice.forgetTeam(teamId);
      if (state.team?.id === teamId) reset(state.spaceId, null);
    },

    /** Reads ahead what the groups will show first. */
    async prewarmTopTeamsPrincipalHistory(spaceId: string, teams: readonly Team[]): Promise<void> {
      const { generation } = state;
      const isCurrent = () => state.generation === generation && state.spaceId === spaceId;
      for (const team of teams) {
        const lead = leadOf(team);
        if (!isCurrent()) return;
        if (!lead?.agentId || team.id === state.team?.id) continue;
        const listed = sessionLists.of(team.id);
        await listed.readAhead();
        const bound = (listed.known.get().value ?? [])
          .filter(isMainOf(lead))
          .map(({ sessionId }) => sessions.open(sessionId, team.id, lead));
        if (isCurrent()) await showLead(team, bound, isCurrent);
      }
    },
  };
}
