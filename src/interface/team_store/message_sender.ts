import { daemonFailures, failureDetails } from '../../shared/api/failure';
import type { ApprovalDecision, ChatContentPart } from '../../shared/api/sessions/types';
import { RELAYED_REQUEST_PREFIX } from '../../shared/api/sessions/types';
import type { Team, TeamAttachment, TeamMember, TeamMessageSendInput } from '../../shared/api/team_records';
import { stopChat } from '../data/chat_operations';
import { queueEnqueue } from '../data/queue_operations';
import { createTeamConversation, sendTeamMessage } from '../data/team_operations';
import { latestCreatedAt } from '../messages/records/message_reading';
import { classifySendOutcome } from '../messages/records/send_outcome';
import { isImageAttachment } from '../resources/attachment_kind';
import { withTurnId } from '../session_chat/messages/answer_changes';
import { beginTurn, makeRequestId } from '../session_chat/messages/outgoing_message';
import { consumePendingSteer, upsertPendingSteer } from '../stores/pending_steer_store';
import { inLocale } from '../texts/bilingual_text';
import type { GroupSessions } from './group_sessions';
import { type GroupSession, type GroupState, type OwnerKey, ownerKeyOf, PRINCIPAL } from './group_state';
import type { LeadChoice } from './lead_choice';
import type { MemberAgents } from './member_agents';

export type TeamMessageMode = TeamMessageSendInput['mode'];

interface Services {
  state: GroupState;
  choice: LeadChoice;
  agents: MemberAgents;
  sessions: GroupSessions;
}

const IMAGE_PLACEHOLDER = /^[(（]图片\s+[^)）]+[)）]$/;

/** In Chinese, as the log has always had it. */
const STEER_CONFLICT = '[send] 引导消息命中无活跃回合冲突 (409)，自动标记非执行态并降级为新回合重试:';

function contentOf(text: string, attachments: readonly TeamAttachment[]): ChatContentPart[] {
  const words = text.trim();
  const files = attachments.map(
    (file): ChatContentPart => ({ ...file, type: isImageAttachment(file) ? 'image' : 'file' }),
  );
  const isNamed = files.length > 0 && IMAGE_PLACEHOLDER.test(words);
  return words === '' || isNamed ? files : [...files, { type: 'text', text: words }];
}

function describeAttachments(attachments: readonly TeamAttachment[]): string {
  const names = attachments.map(({ name }) => name.trim()).filter(Boolean);
  if (names.length > 0) return names.join(', ');
  return attachments.every(({ mimeType }) => mimeType.startsWith('image/'))
    ? inLocale({ zh: '[图片]', en: '[Image]' })
    : inLocale({ zh: '[附件]', en: '[Attachment]' });
}

/** The mode that the daemon wants instead: the turn has ended, or has begun, without the window knowing. */
function modeAfterConflict(error: unknown, mode: TeamMessageMode): TeamMessageMode | null {
  const { code, status } = failureDetails(error);
  const reason = mode === 'steer' ? daemonFailures.noActiveTurn : daemonFailures.sessionBusy;
  if (code !== reason && status !== 409) return null;
  return mode === 'steer' ? 'queue' : 'steer';
}

/** As the user sees it: a message that begins a turn, one that waits to be taken into the running one, or none. */
type ShownAs = 'start' | 'steer' | 'nothing';

/** What the user says to the lead and the members. */
export function createMessageSender({ state, choice, agents, sessions }: Services) {
  const listeners = new Set<(teamId: string) => void>();

  function requireAddressee(ownerKey: OwnerKey): { spaceId: string; team: Team; member: TeamMember } {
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

  /** Shows a message before the daemon has answered. */
  function showDraft(first: GroupSession, text: string, attachments: readonly TeamAttachment[]) {
    const requestId = makeRequestId();
    const latest = latestCreatedAt(first.conversation.messages.get());
    const createdAtUnixMs = Math.max(Date.now(), latest + 1);
    const [question, answer] = beginTurn(requestId, contentOf(text, attachments), createdAtUnixMs);
    const isOwn = ({ id, turnId }: { id: string; turnId?: string | null }) =>
      id === question.id || (id === answer.id && !turnId);
    let session = first;
    let clientPendingId: string | undefined;

    function show(form: ShownAs, { steerId, turnId }: { steerId?: string; turnId?: string } = {}): void {
      const { messages, sessionId: id } = session.conversation;
      const sessionId = id.get();
      const isShown = messages.get().some(isOwn);
      if (form === 'start') {
        if (!isShown) messages.set([...messages.get(), question, answer]);
        if (turnId) messages.set(withTurnId(messages.get(), answer.id, requestId, turnId));
      } else if (isShown) messages.set(messages.get().filter((message) => !isOwn(message)));
      const content = text.trim() || describeAttachments(attachments);
      const steer = { steerId, turnId, clientPendingId, content, source: 'user', createdAtUnixMs };
      const pending = form === 'steer' ? upsertPendingSteer({ ...steer, sessionId }) : null;
      // Also when the turn was faster than the daemon's answer.
      if (!pending && clientPendingId) consumePendingSteer({ sessionId, clientPendingId, steerId });
      clientPendingId = pending?.clientPendingId;
    }

    return {
      show,
      /** The daemon has put it into another session. */
      moveTo(next: GroupSession): void {
        if (next === session) return;
        show('nothing');
        session = next;
      },
    };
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

  return {
    ensureConversation,

    /** Calls back with the group's id after every message that the daemon has taken. */
    onLocalSend(listener: (teamId: string) => void): () => void {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },

    /** Rejects when the daemon doesn't take the message; nothing of it is shown then. */
    async send(
      ownerKey: OwnerKey,
      text: string,
      mode: TeamMessageMode,
      attachments: readonly TeamAttachment[] = [],
    ): Promise<void> {
      const { spaceId, team, member } = requireAddressee(ownerKey);
      const session = state.sessionOf(ownerKey) ?? sessions.create(team.id, member);
      sessions.makeCurrent(session);
      const draft = showDraft(session, text, attachments);
      const ask = (askedMode: TeamMessageMode) => {
        draft.show(askedMode === 'steer' ? 'steer' : 'start');
        return sendTeamMessage({
          spaceId,
          teamId: team.id,
          memberId: member.id,
          message: text,
          mode: askedMode,
          attachments: [...attachments],
        });
      };
      const answer = await ask(mode)
        .catch((error) => {
          const otherMode = modeAfterConflict(error, mode);
          if (!otherMode) throw error;
          if (mode === 'steer') console.warn(STEER_CONFLICT, error);
          session.isRunning = otherMode === 'steer';
          agents.projectAgents();
          return ask(otherMode);
        })
        .catch((error) => {
          draft.show('nothing');
          throw error;
        });

      // What belongs to another space was forgotten meanwhile.
      if (state.spaceId !== spaceId) return;
      const { outcome, turnId } = answer;
      const steerId = answer.steerId ?? (typeof outcome === 'object' ? outcome.steerId : undefined);
      const became = classifySendOutcome(answer) ?? (turnId?.trim() ? 'start' : null);
      if (became === 'queued') draft.show('nothing', { steerId });
      draft.moveTo(goOnIn(answer.sessionId, team, member));
      if (became && became !== 'queued') draft.show(became, { steerId, turnId });
      for (const listener of listeners) listener(team.id);
    },

    /** Puts a message behind what the member has to do, whether or not it is at work. */
    async enqueuePending(
      ownerKey: OwnerKey,
      text: string,
      attachments: readonly TeamAttachment[] = [],
    ): Promise<void> {
      const { member } = requireAddressee(ownerKey);
      const content = text.trim();
      const attachmentIds = attachments.map(({ attachmentId }) => attachmentId).filter(Boolean);
      if (content === '' && attachmentIds.length === 0) {
        throw new Error(inLocale({ zh: '排队消息内容不能为空', en: 'The message is empty.' }));
      }
      await queueEnqueue({
        sessionId: await ensureConversation(ownerKey),
        projectId: member.agentId || member.id,
        content,
        ...(attachmentIds.length > 0 && { attachmentIds }),
      });
    },

    /** Opens an empty conversation with the lead. */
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
      const { sessionId } = await createTeamConversation({ spaceId, teamId: team.id, memberId: lead.id });
      if (state.spaceId === spaceId) await goOnIn(sessionId, team, lead, true).conversation.history.load();
    },

    async stopTurn(ownerKey: OwnerKey): Promise<void> {
      const session = state.sessionOf(ownerKey);
      const sessionId = session?.conversation.sessionId.get();
      if (!session || !sessionId) return;
      session.isRunning = false;
      try {
        await session.conversation.stopTurn(() => stopChat(RELAYED_REQUEST_PREFIX + sessionId));
      } finally {
        agents.projectAgents();
        void session.conversation.history.load();
      }
    },

    /** Rejects when the daemon doesn't take the decision. */
    resolveToolApproval: async (sessionId: string | undefined, decision: ApprovalDecision): Promise<void> =>
      state.sessions.get(sessionId ?? '')?.conversation.decide(decision),
  };
}
