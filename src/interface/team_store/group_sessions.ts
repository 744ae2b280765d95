import { failureDetails } from '../../shared/api/failure';
import { type ChatStreamEnvelope, endsTurn, kindOfEvent } from '../../shared/api/sessions/types';
import type { TeamMember } from '../../shared/api/team_records';
import { getPendingApprovals, getSessionHistory } from '../data/session_operations';
import { toastError } from '../design/notify';
import { groupChatRules } from '../messages/stream/conversation_rules';
import { createConversation } from '../session_chat/conversation';
import { readStoredConversation } from '../session_chat/messages/stored_conversation';
import { computeContextUsage } from './context_usage';
import { type GroupSession, type GroupState, ownerKeyOf, PRINCIPAL } from './group_state';
import type { MemberAgents } from './member_agents';
import type { MessageEnrichment } from './message_enrichment';
import { findCapacity } from './model_capacities';

/** So many sessions of other groups stay for when the user goes back. */
const MAX_OTHER_SESSIONS = 24;
const MAX_UNCLAIMED_EVENTS = 2000;

interface Services {
  state: GroupState;
  agents: MemberAgents;
  enrich: MessageEnrichment;
}

/** Keeps a conversation for each session of the groups, and shows those that are their members' present ones. */
export function createGroupSessions({ state, agents, enrich }: Services) {
  /** By session that nobody has claimed: what its running turn has told, for when it turns out to be a member's. */
  const unclaimed = new Map<string, ChatStreamEnvelope[]>();

  function showMessages(session: GroupSession): void {
    const ownerKey = state.ownerOf(session);
    if (!ownerKey) return;
    const messages = enrich(session.conversation.messages.get(), ownerKey === PRINCIPAL);
    if (state.agentMessages.get()[ownerKey] !== messages) state.agentMessages.setKey(ownerKey, messages);
  }

  function showPages(session: GroupSession): void {
    const ownerKey = state.ownerOf(session);
    const sessionId = session.conversation.sessionId.get() ?? undefined;
    const { isRead: isHistoryRead, hasMore, isLoadingEarlier } = session.conversation.history.pages.get();
    // There is nothing to read before the daemon has taken a first message.
    const isRead = isHistoryRead || sessionId === undefined;
    const pagination = { sessionId, isRead, hasMore, isLoadingEarlier };
    if (ownerKey) state.paginationByOwner.setKey(ownerKey, pagination);
  }

  function showContextUsage(session: GroupSession): void {
    const ownerKey = state.ownerOf(session);
    const sessionId = session.conversation.sessionId.get();
    if (!ownerKey || !sessionId) return;
    const agentId = state.findMember(session.memberId)?.agentId ?? '';
    const owner = { agentId, sessionId, agent: state.profileOf(agentId) };
    const stats = computeContextUsage(session.latestRecords, owner, findCapacity);
    state.contextStatsByOwner.setKey(ownerKey, stats ?? undefined);
  }

  function show(session: GroupSession): void {
    showMessages(session);
    showPages(session);
    showContextUsage(session);
  }

  function create(teamId: string, member: Pick<TeamMember, 'id' | 'agentId'>): GroupSession {
    const projectId = member.agentId ?? '';
    const session: GroupSession = {
      teamId,
      memberId: member.id,
      latestRecords: [],
      conversation: createConversation({
        sessionId: null,
        projectId,
        rules: groupChatRules,
        async readPage(request) {
          const page = await getSessionHistory({ ...request, projectId }).catch((error) => {
            // A run's conversation may be gone when somebody looks for it; a member's present one must be there.
            if (failureDetails(error).status === 404 && !state.ownerOf(session)) return { messages: [] };
            throw error;
          });
          const records = page.messages ?? [];
          if (!request.beforeCursor) session.latestRecords = records;
          return { ...page, messages: readStoredConversation(records, request.sessionId) };
        },
        getPendingApprovals,
        onHistoryRead: (id) => state.forgetFailure(id),
        onHistoryFailure(error) {
          // In Chinese, as the log has always had it.
          console.warn('拉取会话历史失败:', error);
          // Shown messages stay. An empty screen without a reason would look as if nothing had been said.
          const { messages, history, sessionId } = session.conversation;
          if (history.pages.get().isLoadingEarlier) toastError(error);
          const isBlank = messages.get().length === 0;
          if (isBlank && session.teamId === state.team?.id)
            state.noteFailure(sessionId.get() ?? '', { zh: '对话', en: 'the conversation' }, error);
        },
      }),
    };
    const { messages, sessionId, isTurnRunning, history } = session.conversation;
    messages.listen(() => showMessages(session));
    sessionId.listen(() => showPages(session));
    history.pages.listen(() => {
      showPages(session);
      showContextUsage(session);
    });
    isTurnRunning.listen(agents.projectAgents);
    return session;
  }

  /** The conversation has got its session: what that has told meanwhile belongs to it. */
  function name(session: GroupSession, sessionId: string): GroupSession {
    state.sessions.set(sessionId, session);
    session.conversation.sessionId.set(sessionId);
    for (const envelope of unclaimed.get(sessionId) ?? []) session.conversation.follow(envelope);
    unclaimed.delete(sessionId);
    return session;
  }

  return {
    create,
    name,

    open: (sessionId: string, teamId: string, member: Pick<TeamMember, 'id' | 'agentId'>): GroupSession =>
      state.sessions.get(sessionId) ?? name(create(teamId, member), sessionId),

    /** Makes it the conversation that the screens show for the member. */
    makeCurrent(session: GroupSession): void {
      state.setCurrent(session);
      show(session);
      agents.projectAgents();
    },

    /** Shows what the window knows of the selected group. */
    showAll(): void {
      for (const member of state.team?.members ?? []) {
        const session = state.team && state.sessionOf(ownerKeyOf(state.team, member));
        if (session) show(session);
      }
      agents.projectAgents();
    },

    keepForLater(envelope: ChatStreamEnvelope): void {
      const { sessionId, type } = envelope;
      if (type !== 'event') return;
      if (kindOfEvent(envelope.event) === 'turn_started') unclaimed.set(sessionId, []);
      const told = unclaimed.get(sessionId);
      told?.push(envelope);
      // By then it is nobody's in a group, or its history tells more.
      if (endsTurn(envelope.event) || told?.length === MAX_UNCLAIMED_EVENTS) unclaimed.delete(sessionId);
    },

    /** The daemon is gone, and with it whatever was running. */
    loseConnection(): void {
      unclaimed.clear();
      for (const { conversation } of state.sessions.values()) conversation.breakOff();
    },

    /** Nobody has followed the turns while the daemon was away. Other groups are read when they show again. */
    readAgain(): void {
      state.forgetFailure();
      for (const { teamId, conversation } of state.sessions.values()) {
        const { history } = conversation;
        if (teamId !== state.team?.id) history.outdate();
        else if (history.pages.get().isRead) void history.load();
      }
    },

    /** The user comes back to the window: the next projection reads what it shows once more. */
    outdateShown(): void {
      for (const member of state.team?.members ?? []) {
        state.currentOf(state.team?.id, member.id)?.conversation.history.outdate();
      }
    },

    /** Keeps of the other groups what shows them at once when the user goes back. */
    dropOldSessions(): void {
      const isOther = ({ teamId }: GroupSession) => teamId !== state.team?.id;
      const idle = [...state.sessions.values()].filter(
        (session) => isOther(session) && !session.conversation.isTurnRunning.get(),
      );
      const old = new Set(idle.slice(0, -MAX_OTHER_SESSIONS));
      state.forget((session) => old.has(session));
    },
  };
}

export type GroupSessions = ReturnType<typeof createGroupSessions>;
