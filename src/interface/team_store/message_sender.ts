import { atom } from 'nanostores';
import type { ApprovalDecision, ChatContentPart } from '../../shared/api/sessions/types';
import type { Team, TeamAttachment, TeamMember, TeamMessageSendInput } from '../../shared/api/team_records';
import { stopChat } from '../data/chat_operations';
import { queueEnqueue } from '../data/queue_operations';
import { createTeamConversation, sendTeamMessage } from '../data/team_operations';
import { formatErrorMessage, notify } from '../design/notify';
import { userMessageIdOf } from '../session_chat/chat_state';
import type { ChatTurns } from '../session_chat/chat_turns';
import { createGroupTurns } from '../session_chat/group_turns';
import { type OutgoingMessage, toQueued } from '../session_chat/messages/outgoing_message';
import { isUnanswered } from '../session_chat/taken_messages';
import { type Renewal, windowNews } from '../stores/window_news';
import { inLocale } from '../texts/bilingual_text';
import type { GroupSessions } from './group_sessions';
import {
  findOwner,
  type GroupSession,
  type GroupState,
  leadOf,
  type OwnerKey,
  ownerKeyOf,
  PRINCIPAL,
} from './group_state';
import type { LeadChoice } from './lead_choice';
import { sessionLists } from './session_lists';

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

interface ConversationPlace {
  projectId: string;
  sessionId: string;
}

const toAttachments = (content: readonly ChatContentPart[]): TeamAttachment[] =>
  content.flatMap((part) =>
    part.type === 'text'
      ? []
      : { attachmentId: part.attachmentId, name: part.name ?? '', mimeType: part.mimeType ?? '' },
  );

/** Sends the user's messages to the lead and the members. */
export function createMessageSender({ state, choice, sessions }: Services) {
  const turnsOf = new WeakMap<GroupSession, ChatTurns>();
  /** Whom the user talks to there, as the group was then. */
  const addressees = new WeakMap<GroupSession, Addressee>();
  /** By group and member: the message or the search whose answer will tell in which session they go on. */
  const underWay = new Map<string, Promise<unknown>>();

  const keyOf = ({ team, member }: Addressee) => `${team.id}:${member.id}`;
  const arrivalFor = async (addressee: Addressee) => {
    await underWay.get(keyOf(addressee))?.catch(() => {});
  };
  const knownIdOf = ({ team, member }: Addressee) =>
    state.currentOf(team.id, member.id)?.conversation.sessionId.get();

  function noteUnderWay<Answer>(addressee: Addressee, answer: Promise<Answer>): Promise<Answer> {
    underWay.set(keyOf(addressee), answer);
    return answer;
  }

  function findAddressee(teamId: string, ownerKey: OwnerKey): Addressee | null {
    const { spaceId } = state;
    const team = state.teams.get(teamId);
    if (!spaceId || !team) {
      throw new Error(inLocale({ zh: '项目组尚未就绪', en: 'The group isn’t ready yet.' }));
    }
    const member = findOwner(team, ownerKey);
    return member ? { spaceId, team, member } : null;
  }

  function requireAddressee(teamId: string, ownerKey: OwnerKey): Addressee {
    const addressee = findAddressee(teamId, ownerKey);
    if (addressee) return addressee;
    throw new Error(
      inLocale({ zh: '项目组未配置对应智能体节点', en: 'Nobody in the group holds this post.' }),
    );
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

  /** Another group shows its own. */
  function tellTalkFailure(teamId: string, message: string): void {
    if (teamId === state.team?.id) state.talkFailure.set(message);
    else notify.error(message);
  }

  /** Looks for the member's conversation. That the window knows of none doesn't mean that there is none. */
  async function findSession(addressee: Addressee): Promise<string | undefined> {
    if (!knownIdOf(addressee)) await arrivalFor(addressee);
    return knownIdOf(addressee) ?? (await sessionLists.findMain(addressee.team.id, addressee.member));
  }

  async function findOrBegin(addressee: Addressee): Promise<string> {
    const found = await findSession(addressee);
    if (found) return found;
    const { spaceId, team, member } = addressee;
    const { sessionId } = await createTeamConversation({ spaceId, teamId: team.id, memberId: member.id });
    if (state.spaceId === spaceId) void goOnIn(sessionId, team, member).conversation.history.load();
    return sessionId;
  }

  /** The member's conversation, which begins here if need be: once, however many ask for it. */
  async function ensureSession(addressee: Addressee): Promise<string> {
    return knownIdOf(addressee) ?? noteUnderWay(addressee, findOrBegin(addressee));
  }

  function createTurns(session: GroupSession, first: Addressee): ChatTurns {
    const { conversation, teamId } = session;
    const projectId = first.member.agentId || first.member.id;
    const addresseeNow = () => addressees.get(session) ?? first;

    async function tell(mode: TeamMessageSendInput['mode'], { text, content }: OutgoingMessage) {
      const { spaceId, team, member } = addresseeNow();
      const attachments = toAttachments(content);
      const message = { spaceId, teamId, memberId: member.id, message: text, mode, attachments };
      const answer = await sendTeamMessage(message);
      // The user has changed the space meanwhile, and the conversations of the other one were forgotten.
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

    const report = (message: string) => tellTalkFailure(teamId, message);

    const turns = createGroupTurns(conversation, {
      projectId,
      client: {
        start: (message) => noteUnderWay(addresseeNow(), start(message)),
        steer: async (message) => ({ ...(await tell('steer', message)), success: true }),
        enqueue: (message) => queueEnqueue({ ...toQueued(message), sessionId: message.sessionId, projectId }),
        stop: ({ requestId }) => stopChat(requestId),
      },
      // Always tried: without a connection, the message comes back with the reason.
      isConnected: atom(true),
      requireSpace: () => addresseeNow().spaceId,
      async ensureSession() {
        const sessionId = conversation.sessionId.get();
        if (sessionId) return sessionId;
        return ensureSession(addresseeNow()).catch((error) => {
          report(formatErrorMessage(error));
          return null;
        });
      },
      getModel: () => null,
      report: (_failure, message) => report(message),
      joinsRunningTurn: true,
    });
    return {
      ...turns,
      /** A message on its way has no turn yet, and may begin it in another session. */
      async stop() {
        await arrivalFor(addresseeNow());
        const current = state.currentOf(teamId, session.memberId) ?? session;
        await (current === session ? turns : openTurns(current, addresseeNow())).stop();
      },
    };
  }

  function openTurns(session: GroupSession, addressee: Addressee): ChatTurns {
    addressees.set(session, addressee);
    const turns = turnsOf.get(session) ?? createTurns(session, addressee);
    turnsOf.set(session, turns);
    return turns;
  }

  return {
    tellTalkFailure,

    /** The turns of the owner's conversation: to send, steer, queue and stop. */
    talkTo(teamId: string, ownerKey: OwnerKey): ChatTurns {
      const addressee = requireAddressee(teamId, ownerKey);
      const { team, member } = addressee;
      let session = state.currentOf(team.id, member.id);
      if (!session) {
        session = sessions.create(team.id, member);
        sessions.makeCurrent(session);
      }
      return openTurns(session, addressee);
    },

    /** The session of the owner's conversation, which begins here if need be; null where nobody holds the post. */
    async ensureConversation(teamId: string, ownerKey: OwnerKey): Promise<ConversationPlace | null> {
      const addressee = findAddressee(teamId, ownerKey);
      const projectId = addressee?.member.agentId;
      return projectId ? { projectId, sessionId: await ensureSession(addressee) } : null;
    },

    /** The same for who only looks; the session is empty where none has begun. */
    async findConversation(teamId: string, ownerKey: OwnerKey): Promise<ConversationPlace> {
      const addressee = requireAddressee(teamId, ownerKey);
      return { projectId: addressee.member.agentId ?? '', sessionId: (await findSession(addressee)) ?? '' };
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

    /** The user has begun a conversation with the lead in another window. */
    renew({ ownerId, sessionId, nextId }: Renewal): void {
      const { team } = state;
      const lead = leadOf(team);
      const shownId = state.sessionOf(PRINCIPAL)?.conversation.sessionId.get() ?? '';
      // Other groups ask for their conversation when they show.
      if (!team || !lead || team.id !== ownerId || shownId !== sessionId) return;
      void goOnIn(nextId, team, lead, true).conversation.history.load();
    },

    /** Rejects when the daemon doesn't take the decision. */
    resolveToolApproval: async (sessionId: string | undefined, decision: ApprovalDecision): Promise<void> =>
      state.sessions.get(sessionId ?? '')?.conversation.decide(decision),
  };
}
