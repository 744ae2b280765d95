import { atom } from 'nanostores';
import type { ApprovalDecision, ChatContentPart } from '../../shared/api/sessions/types';
import type { Team, TeamAttachment, TeamMember, TeamMessageSendInput } from '../../shared/api/team_records';
import { stopChat } from '../data/chat_operations';
import { queueEnqueue } from '../data/queue_operations';
import { createTeamConversation, sendTeamMessage } from '../data/team_operations';
import { formatErrorMessage, notify } from '../design/notify';
import { userMessageIdOf } from '../session_chat/chat_state';
import type { ChatTurns, OutgoingMessage } from '../session_chat/chat_turns';
import { createGroupTurns } from '../session_chat/group_turns';
import { toQueued } from '../session_chat/messages/outgoing_message';
import { isUnanswered } from '../session_chat/taken_messages';
import { windowNews } from '../stores/window_news';
import { inLocale } from '../texts/bilingual_text';
import type { GroupSessions } from './group_sessions';
import {
  type GroupSession,
  type GroupState,
  leadOf,
  type OwnerKey,
  ownerKeyOf,
  PRINCIPAL,
} from './group_state';
import type { LeadChoice } from './lead_choice';

interface Services {
  state: GroupState;
  choice: LeadChoice;
  sessions: GroupSessions;
}

interface Addressee {
  spaceId: string;
  team: Team;
  member: TeamMember;
}

const toAttachments = (content: readonly ChatContentPart[]): TeamAttachment[] =>
  content.flatMap((part) =>
    part.type === 'text'
      ? []
      : { attachmentId: part.attachmentId, name: part.name ?? '', mimeType: part.mimeType ?? '' },
  );

/** What the user says to the lead and the members. */
export function createMessageSender({ state, choice, sessions }: Services) {
  const turnsOf = new WeakMap<GroupSession, ChatTurns>();
  /** Whom the user talks to there, as the group was then. */
  const addressees = new WeakMap<GroupSession, Addressee>();

  function requireAddressee(ownerKey: OwnerKey): Addressee {
    const { spaceId, team } = state;
    if (!spaceId || !team) {
      throw new Error(inLocale({ zh: '项目组尚未就绪', en: 'The group isn’t ready yet.' }));
    }
    const member = state.memberOf(ownerKey);
    if (!member) {
      throw new Error(
        inLocale({ zh: '项目组未配置对应智能体节点', en: 'Nobody in the group holds this post.' }),
      );
    }
    return { spaceId, team, member };
  }

  /** The daemon has named the session that the member's conversation goes on in. */
  function goOnIn(sessionId: string, team: Team, member: TeamMember, isNew = false): GroupSession {
    const current = state.currentOf(team.id, member.id);
    const isUnnamed = current?.conversation.sessionId.get() === null && !state.sessions.has(sessionId);
    const session = isUnnamed ? sessions.name(current, sessionId) : sessions.open(sessionId, team.id, member);
    sessions.makeCurrent(session);
    if (ownerKeyOf(team, member) === PRINCIPAL) choice.choose(team, sessionId, isNew);
    return session;
  }

  /** The owner's conversation, which begins here if need be. */
  async function ensureConversation(ownerKey: OwnerKey): Promise<string> {
    const { spaceId, team, member } = requireAddressee(ownerKey);
    const known = state.sessionOf(ownerKey)?.conversation.sessionId.get();
    if (known) return known;
    const { sessionId } = await createTeamConversation({ spaceId, teamId: team.id, memberId: member.id });
    goOnIn(sessionId, team, member);
    return sessionId;
  }

  function createTurns(session: GroupSession, first: Addressee): ChatTurns {
    const { conversation, teamId } = session;
    const projectId = first.member.agentId || first.member.id;
    const findAddressee = () => addressees.get(session) ?? first;

    async function tell(mode: TeamMessageSendInput['mode'], { text, content }: OutgoingMessage) {
      const { spaceId, team, member } = findAddressee();
      const attachments = toAttachments(content);
      const message = { spaceId, teamId, memberId: member.id, message: text, mode, attachments };
      const answer = await sendTeamMessage(message);
      // What belongs to another space was forgotten meanwhile.
      if (state.spaceId !== spaceId) return answer;
      const next = goOnIn(answer.sessionId, team, member);
      if (next !== session) void next.conversation.history.load();
      return answer;
    }

    async function start(message: OutgoingMessage & { requestId: string }): Promise<unknown> {
      const { history, messages } = conversation;
      try {
        return await tell('queue', message);
      } catch (error) {
        if (!isUnanswered(error)) throw error;
        await history.load();
        const question = messages.get().find(({ id }) => id === userMessageIdOf(message.requestId));
        // Only the history can have told its turn.
        if (!question?.turnId) throw error;
        return { sessionId: conversation.sessionId.get(), turnId: question.turnId };
      }
    }

    const report = (message: string) => {
      if (teamId === state.team?.id) state.talkFailure.set(message);
      else notify.error(message);
    };

    return createGroupTurns(conversation, {
      projectId,
      client: {
        start,
        steer: async (message) => ({ ...(await tell('steer', message)), success: true }),
        enqueue: (message) => queueEnqueue({ ...toQueued(message), sessionId: message.sessionId, projectId }),
        stop: ({ requestId }) => stopChat(requestId),
      },
      // Where there is no connection, the message comes back with the reason.
      isConnected: atom(true),
      requireSpace: () => findAddressee().spaceId,
      async ensureSession() {
        const { team, member } = findAddressee();
        const sessionId = conversation.sessionId.get();
        if (sessionId) return sessionId;
        return ensureConversation(ownerKeyOf(team, member)).catch((error) => {
          report(formatErrorMessage(error));
          return null;
        });
      },
      getModelName: () => null,
      report: (_failure, message) => report(message),
      joinsRunningTurn: true,
    });
  }

  return {
    ensureConversation,

    /** What the user can say in the owner's conversation, and do with its turns. */
    talkTo(ownerKey: OwnerKey): ChatTurns {
      const addressee = requireAddressee(ownerKey);
      let session = state.sessionOf(ownerKey);
      if (!session) {
        session = sessions.create(addressee.team.id, addressee.member);
        sessions.makeCurrent(session);
      }
      addressees.set(session, addressee);
      const turns = turnsOf.get(session) ?? createTurns(session, addressee);
      turnsOf.set(session, turns);
      return turns;
    },

    /** Opens an empty conversation with the lead, unless the present one is. */
    async startNewConversation(): Promise<void> {
      const { spaceId, team } = state;
      const lead = state.memberOf(PRINCIPAL);
      if (!spaceId || !team || !lead) {
        throw new Error(
          inLocale({
            zh: '请先添加真实成员并指定主理人。',
            en: 'Add members to the group and choose its lead first.',
          }),
        );
      }
      const present = state.sessionOf(PRINCIPAL)?.conversation;
      if (present?.isEmpty()) return;
      const before = present?.sessionId.get() ?? '';
      const { sessionId } = await createTeamConversation({ spaceId, teamId: team.id, memberId: lead.id });
      windowNews.tellRenewal({ ownerId: team.id, sessionId: before, nextId: sessionId });
      if (state.spaceId === spaceId) await goOnIn(sessionId, team, lead, true).conversation.history.load();
    },

    /** Begins to follow what the user does in other windows; the answer ends that. */
    followWindows(): () => void {
      const removals = [
        windowNews.onDecision((decision) =>
          state.sessions.get(decision.sessionId)?.conversation.takeDecision(decision),
        ),
        windowNews.onRenewal(({ ownerId, sessionId, nextId }) => {
          const { team } = state;
          const lead = leadOf(team);
          const shownId = state.sessionOf(PRINCIPAL)?.conversation.sessionId.get() ?? '';
          // Other groups ask for their conversation when they show.
          if (!team || !lead || team.id !== ownerId || shownId !== sessionId) return;
          void goOnIn(nextId, team, lead, true).conversation.history.load();
        }),
      ];
      return () => {
        for (const remove of removals) remove();
      };
    },

    /** Rejects when the daemon doesn't take the decision. */
    resolveToolApproval: async (sessionId: string | undefined, decision: ApprovalDecision): Promise<void> =>
      state.sessions.get(sessionId ?? '')?.conversation.decide(decision),
  };
}
