import { daemonFailures, failureDetails } from '../../shared/api/failure';
import type { ApprovalDecision } from '../../shared/api/sessions/types';
import type { TeamAttachment, TeamMember, TeamMessageSendInput } from '../../shared/api/team_records';
import {
  applyApprovalDecision,
  submitApprovalDecision,
  withdrawApprovalDecision,
} from '../conversation/approvals/approval_decisions';
import { queueEnqueue } from '../data/queue_operations';
import { createTeamConversation, sendTeamMessage } from '../data/team_operations';
import type { ChatMessage } from '../messages/records/chat_message';
import { latestCreatedAt } from '../messages/records/message_reading';
import { classifySendOutcome } from '../messages/records/send_outcome';
import type { pendingSteerStore } from '../stores/pending_steer_store';
import { inLocale } from '../texts/bilingual_text';
import {
  type GroupState,
  isProvisional,
  type OwnerKey,
  PRINCIPAL,
  provisionalSessionId,
} from './group_state';
import type { LeadChoice } from './lead_choice';
import type { MemberAgents } from './member_agents';
import { appendLocalUserMessage } from './merge/local_user_message';
import type { Publisher } from './publisher';

export type TeamMessageMode = TeamMessageSendInput['mode'];

/** As the user sees it: a message that begins a turn, or one that waits to be taken into the running one. */
type ShownAs = 'start' | 'steer';

interface Services {
  state: GroupState;
  choice: LeadChoice;
  agents: MemberAgents;
  publisher: Publisher;
  steers: typeof pendingSteerStore;
}

interface Draft {
  ownerKey: OwnerKey;
  teamId: string;
  /** Where it is shown until the daemon names the session. */
  sessionId: string;
  text: string;
  attachments: readonly TeamAttachment[];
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

/** What the user says to the lead and the members. */
export function createMessageSender({ state, choice, agents, publisher, steers }: Services) {
  const listeners = new Set<(teamId: string) => void>();

  function requireAddressee(ownerKey: OwnerKey): { spaceId: string; teamId: string; member: TeamMember } {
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
    return { spaceId, teamId: team.id, member };
  }

  const bindingOf = (member: TeamMember) =>
    state.latestBindings.find(({ memberId }) => memberId === member.id)?.sessionId;

  /** The daemon has named the session that the owner's conversation goes on in. */
  function takeSession(teamId: string, ownerKey: OwnerKey, sessionId: string): void {
    state.setOwner(sessionId, ownerKey, teamId);
    state.recordActiveSessionOwner(teamId, ownerKey, sessionId);
    state.explicitNewConversations.delete(sessionId);
    if (ownerKey === PRINCIPAL && teamId === state.team?.id) choice.writeConversationOverride(sessionId);
  }

  /** Shows a message before the daemon has answered, in one of two forms or not at all. */
  function showDraft({ ownerKey, teamId, sessionId: firstSessionId, text, attachments }: Draft) {
    const previousId = state.activeSessionByOwner.get(ownerKey);
    const content = text.trim() || (attachments.length > 0 ? describeAttachments(attachments) : '');
    const createdAtUnixMs = Math.max(
      Date.now(),
      latestCreatedAt(state.historyOf(firstSessionId), state.liveOf(firstSessionId)) + 1,
    );
    let sessionId = firstSessionId;
    let messageId: string | undefined;
    let clientPendingId: string | undefined;

    /** Another message may have taken it along to the session that the daemon named. */
    function changeMessage(change: (message: ChatMessage) => ChatMessage | null): void {
      for (const [id, messages] of state.live) {
        if (!messages.some((message) => message.id === messageId)) continue;
        const changed = messages.map((message) => (message.id === messageId ? change(message) : message));
        state.setLive(
          id,
          changed.filter((message) => message !== null),
        );
      }
    }

    function removeMessage(): void {
      if (messageId) changeMessage(() => null);
      messageId = undefined;
    }

    function removeSteer(steerId?: string): void {
      if (clientPendingId) steers.consumePendingSteer({ sessionId, clientPendingId, steerId });
      clientPendingId = undefined;
    }

    function showMessage(): void {
      if (messageId) return;
      state.setOwner(sessionId, ownerKey, teamId);
      if (teamId === state.team?.id) state.activeSessionByOwner.set(ownerKey, sessionId);
      const live = state.liveOf(sessionId);
      const sent = appendLocalUserMessage(live, sessionId, text, createdAtUnixMs, attachments);
      if (sent === live) return;
      messageId = sent.at(-1)?.id;
      state.setLive(sessionId, sent);
      changeMessage((message) => ({ ...message, inputMode: 'start' }));
      state.lastHistoryPullAt.delete(sessionId);
    }

    function publish(): void {
      if (teamId !== state.team?.id) return;
      agents.projectAgents();
      publisher.flushPublishOwner(ownerKey);
    }

    return {
      show(form: ShownAs, steer: { steerId?: string; turnId?: string } = {}): void {
        if (form === 'start') {
          removeSteer(steer.steerId);
          showMessage();
          const { turnId } = steer;
          if (turnId) changeMessage((message) => ({ ...message, turnId }));
        } else {
          removeMessage();
          const pending = steers.upsertPendingSteer({
            ...steer,
            clientPendingId,
            sessionId,
            content,
            source: 'user',
            createdAtUnixMs,
          });
          if (pending) clientPendingId = pending.clientPendingId;
          // The turn was faster than the daemon's answer.
          else removeSteer();
        }
        publish();
      },

      /** The daemon has the message, or doesn't take it. */
      withdraw(steerId?: string): void {
        removeSteer(steerId);
        removeMessage();
        if (isProvisional(sessionId)) state.forgetSession(sessionId);
        if (teamId === state.team?.id && state.activeSessionByOwner.get(ownerKey) === sessionId) {
          if (previousId) state.activeSessionByOwner.set(ownerKey, previousId);
          else state.activeSessionByOwner.delete(ownerKey);
          state.syncOwnerPagination(ownerKey);
        }
        publish();
      },

      /** Takes what is shown along to the session that the daemon has named. */
      moveTo(nextId: string): void {
        if (nextId === sessionId) return;
        if (clientPendingId) steers.rekeyPendingSteers(sessionId, nextId, clientPendingId);
        const isMoved = ({ id }: { id: string }) => isProvisional(sessionId) || id === messageId;
        const live = state.liveOf(sessionId);
        const known = new Set(state.liveOf(nextId).map(({ id }) => id));
        const moved = live.filter((message) => isMoved(message) && !known.has(message.id));
        state.setLive(nextId, [...state.liveOf(nextId), ...moved]);
        state.setLive(
          sessionId,
          live.filter((message) => !isMoved(message)),
        );
        if (isProvisional(sessionId)) state.forgetSession(sessionId);
        sessionId = nextId;
      },
    };
  }

  /** The owner's conversation, which begins here if need be. */
  async function ensureConversation(ownerKey: OwnerKey): Promise<string> {
    const { spaceId, teamId, member } = requireAddressee(ownerKey);
    const known = state.activeSessionIdFor(ownerKey) ?? bindingOf(member);
    if (known && !isProvisional(known)) return known;
    const { sessionId } = await createTeamConversation({ spaceId, teamId, memberId: member.id });
    takeSession(teamId, ownerKey, sessionId);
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
      const { spaceId, teamId, member } = requireAddressee(ownerKey);
      const sessionId =
        state.activeSessionIdFor(ownerKey) ?? bindingOf(member) ?? provisionalSessionId(teamId, member.id);
      const shown = showDraft({ ownerKey, teamId, sessionId, text, attachments });
      const ask = (askedMode: TeamMessageMode) => {
        shown.show(askedMode === 'steer' ? 'steer' : 'start');
        return sendTeamMessage({
          spaceId,
          teamId,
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
          agents.setExecuting(ownerKey, otherMode === 'steer');
          return ask(otherMode);
        })
        .catch((error) => {
          shown.withdraw();
          throw error;
        });

      // What belongs to another space was forgotten meanwhile.
      if (state.spaceId !== spaceId) return;
      const { outcome, turnId } = answer;
      const steerId = answer.steerId ?? (typeof outcome === 'object' ? outcome.steerId : undefined);
      const became = classifySendOutcome(answer) ?? (turnId?.trim() ? 'start' : null);
      if (became === 'queued') shown.withdraw(steerId);
      else {
        shown.moveTo(answer.sessionId);
        if (became) shown.show(became, { steerId, turnId });
      }
      takeSession(teamId, ownerKey, answer.sessionId);
      publisher.flushPublishOwner(ownerKey);
      for (const listener of listeners) listener(teamId);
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

    /** Opens an empty conversation with the lead and answers its session. */
    async startNewConversation(): Promise<string> {
      const { spaceId, team, leadMember: lead } = state;
      if (!spaceId || !team || !lead) {
        throw new Error(
          inLocale({
            zh: '请先添加真实成员并指定主理人。',
            en: 'Add members to the group and choose its lead first.',
          }),
        );
      }
      const isCurrent = state.watch();
      const { sessionId } = await createTeamConversation({ spaceId, teamId: team.id, memberId: lead.id });
      if (!isCurrent()) return sessionId;
      takeSession(team.id, PRINCIPAL, sessionId);
      state.explicitNewConversations.add(sessionId);
      state.histories.set(sessionId, {
        status: 'complete',
        hasMore: false,
        loadingEarlier: false,
        messages: [],
      });
      state.contextStatsByOwner.setKey(PRINCIPAL, undefined);
      publisher.flushPublishOwner(PRINCIPAL);
      return sessionId;
    },

    /** Shows the user's decision at once; takes it back and rejects when the daemon doesn't take it. */
    async resolveToolApproval(sessionId: string | undefined, decision: ApprovalDecision): Promise<void> {
      function show(change: typeof applyApprovalDecision): void {
        if (!sessionId) return;
        state.setLive(sessionId, change(state.liveOf(sessionId), decision));
        const held = state.histories.get(sessionId);
        if (held) state.histories.set(sessionId, { ...held, messages: change(held.messages, decision) });
        const ownerKey = state.sessionKeys.get(sessionId);
        if (ownerKey) publisher.flushPublishOwner(ownerKey);
      }
      show(applyApprovalDecision);
      try {
        await submitApprovalDecision(decision);
      } catch (error) {
        show(withdrawApprovalDecision);
        throw error;
      }
    },
  };
}
