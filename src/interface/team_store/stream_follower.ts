import {
  type ChatStreamEnvelope,
  type DeliveredStreamEvent,
  endsAnyTurn,
  endsTurn,
  isChunk,
  isTaskEvent,
  kindOfEvent,
  RELAYED_REQUEST_PREFIX,
} from '../../shared/api/sessions/types';
import type { TeamMember } from '../../shared/api/team_records';
import { QUEUE_REFRESH_EVENT } from '../composer/queue/queue_tray';
import { stopChat } from '../data/chat_operations';
import { extractOriginSource } from '../messages/executions/origin_source';
import type { ChatMessage, MessagePart } from '../messages/records/chat_message';
import { changeEach } from '../messages/records/message_parts';
import {
  isAnswer,
  isOfUser,
  isSteer,
  latestCreatedAt,
  type Messages,
} from '../messages/records/message_reading';
import { groupChatRules } from '../messages/stream/conversation_rules';
import { applyChatStreamEvent } from '../messages/stream/stream_reducer';
import { firePageEvent, pageEvents } from '../stores/page_events';
import { type pendingSteerStore, steerEventText } from '../stores/pending_steer_store';
import { formatMessage } from '../texts/message_formatter';
import type { GroupGoals } from './group_goals';
import { type GroupState, isBindingRunning, ownerKeyOf } from './group_state';
import type { HistoryReader } from './history_reader';
import type { MemberAgents } from './member_agents';
import {
  countTurnSteerSplits,
  liveAssistantId,
  liveSegmentOrdinal,
  nextLiveAssistantId,
} from './merge/live_segments';
import { settledSteerIds } from './merge/settled_messages';
import type { Publisher } from './publisher';
import { createStreamOrder } from './stream_order';

const PROFILE_TOOLS: ReadonlySet<unknown> = new Set([
  '@tessarin.core:agent.profile.update',
  '@tessarin/core/agent.profile.update',
]);

interface Services {
  state: GroupState;
  agents: MemberAgents;
  goals: GroupGoals;
  history: HistoryReader;
  publisher: Publisher;
  steers: typeof pendingSteerStore;
}

/** Live messages with the one that an event's output goes into. */
interface Target {
  messages: Messages;
  assistantId: string;
  /** The answer begins with this event. */
  isNew: boolean;
}

type EventEnvelope = Extract<ChatStreamEnvelope, { type: 'event' }>;

const isWritten = (message: ChatMessage): boolean => isAnswer(message) && message.status === 'streaming';

/** An answer to which nothing more comes. */
function closeAnswer(message: ChatMessage, openStates: readonly MessagePart['state'][]): ChatMessage {
  if (!isWritten(message)) return message;
  const { pendingPhase: _phase, ...answer } = message;
  const parts = changeEach(message.parts, (part) =>
    openStates.includes(part.state) ? { ...part, state: 'done' as const } : part,
  );
  return { ...answer, parts, status: 'complete' };
}

/** Inside the principal's turn those of its members may run; a member's own turn is nobody's part. */
function withoutOwnMember(event: DeliveredStreamEvent, owner: TeamMember | undefined): DeliveredStreamEvent {
  const isOwn = event.memberId && (event.memberId === owner?.id || event.memberId === owner?.agentId);
  return isOwn ? { ...event, memberId: null, memberName: null } : event;
}

/** Follows the turns of the group's members, whoever has started them. */
export function createStreamFollower({ state, agents, goals, history, publisher, steers }: Services) {
  const placeEvent = createStreamOrder();
  /** By session: the last turn that is over. What its events still tell concerns no answer. */
  const endedTurns = new Map<string, string>();

  function settleBinding(sessionId: string): void {
    state.latestBindings = changeEach(state.latestBindings, (binding) =>
      binding.sessionId === sessionId && isBindingRunning(binding)
        ? { ...binding, status: 'complete' }
        : binding,
    );
    const held = state.histories.get(sessionId);
    if (held?.status === 'running') state.histories.set(sessionId, { ...held, status: 'complete' });
  }

  function closeLiveAnswers(sessionId: string): void {
    const live = state.liveOf(sessionId).filter((message) => !isAnswer(message) || message.parts.length > 0);
    state.setLive(
      sessionId,
      changeEach(live, (message) => closeAnswer(message, ['streaming', 'running'])),
    );
    settleBinding(sessionId);
  }

  function freezeLiveStream(sessionId: string): void {
    steers.clearPendingSteers(sessionId);
    const ownerKey = state.sessionKeys.get(sessionId);
    if (!ownerKey) {
      // Nobody's conversation here; should it turn out to be one, its history tells everything.
      state.forgetSession(sessionId);
      return;
    }
    closeLiveAnswers(sessionId);
    agents.projectAgents();
    if (!state.isOfOtherTeam(sessionId)) publisher.flushPublishOwner(ownerKey);
    void history.pullHistory(sessionId);
  }

  /** A turn of a member in a session that isn't known yet: its conversation in the group has just begun. */
  function adoptSession(sessionId: string, event: DeliveredStreamEvent): void {
    const { team } = state;
    const member = team?.members?.find(({ agentId }) => agentId && agentId === event.agentId);
    if (!team || !member || state.sessionKeys.has(sessionId) || extractOriginSource(event)) return;
    state.setOwner(sessionId, ownerKeyOf(team, member), team.id);
    state.adoptedSessionIds.add(sessionId);
  }

  /** Answers whether the event only tells what became of the user's interjections. */
  function followSteers(sessionId: string, event: DeliveredStreamEvent): boolean {
    const { turnId, steerId } = event;
    const kind = kindOfEvent(event);
    if (kind === 'steer_pending') {
      steers.applySteerEvent({ ...event, sessionId });
      return true;
    }
    if (kind === 'steer_pending_cleared') {
      steers.consumeTurnSteers({ sessionId, turnId, steerIds: event.steerIds });
      if (event.recycledToQueue) firePageEvent(pageEvents, QUEUE_REFRESH_EVENT, { sessionId });
      return true;
    }
    if (kind === 'turn_steered') {
      steers.consumePendingSteer({ sessionId, steerId, turnId, content: steerEventText(event) });
    }
    return false;
  }

  /** Has the history read where it knows more than the stream tells. */
  function followHistory(sessionId: string, event: DeliveredStreamEvent): void {
    const { turnId = '' } = event;
    const kind = kindOfEvent(event);
    if (kind === 'turn_steered') void history.pullHistory(sessionId);
    else if (kind === 'step_started' || state.brokenTurns.get(sessionId) === turnId) {
      history.scheduleThrottledHistoryPull(sessionId);
    } else if (turnId && !isChunk(event) && !endsAnyTurn(event)) {
      // Someone else has started the turn, and the stream doesn't carry the prompt.
      const knowsPrompt = state
        .historyOf(sessionId)
        .some((message) => isOfUser(message) && message.turnId === turnId);
      if (!knowsPrompt) void history.pullHistory(sessionId);
    }
  }

  /** How often the user has interjected in the turn, as far as the history and the live messages tell. */
  function countSplits(sessionId: string, turnId: string): number {
    const stored = state.historyOf(sessionId);
    const live = state.liveOf(sessionId);
    if (!live.some(isSteer)) return countTurnSteerSplits(stored, turnId).splits;
    const settled = settledSteerIds(stored, live);
    const unsettled = live.filter((message) => isSteer(message) && !settled.has(message.id));
    return countTurnSteerSplits(stored, turnId).splits + unsettled.length;
  }

  function reduce(envelope: EventEnvelope, messages: Messages, assistantId: string) {
    const { sessionId, requestId } = envelope;
    const options = { targetSessionId: sessionId, requestId, t: formatMessage, rules: groupChatRules };
    return applyChatStreamEvent(messages, assistantId, envelope, options);
  }

  function endTurn(envelope: EventEnvelope): void {
    const { sessionId, event } = envelope;
    const { turnId = '' } = event;
    const live = state.liveOf(sessionId);
    if (live.length > 0) {
      const baseId = turnId ? liveAssistantId(sessionId, turnId) : (live.at(-1)?.id ?? '');
      const assistantId = nextLiveAssistantId(live, baseId, countSplits(sessionId, turnId));
      state.setLive(sessionId, reduce(envelope, live, assistantId).nextMessages);
    }
    endedTurns.set(sessionId, turnId);
    freezeLiveStream(sessionId);
  }

  /** News of a background task, whose call may be stored already and whose turn may be over. */
  function followTask(envelope: EventEnvelope): void {
    const { sessionId } = envelope;
    const takeNews = (messages: Messages): Messages => {
      const { nextMessages } = reduce(envelope, messages, '');
      return nextMessages.length === messages.length ? nextMessages : messages;
    };
    state.setLive(sessionId, takeNews(state.liveOf(sessionId)));
    const held = state.histories.get(sessionId);
    if (held) state.histories.set(sessionId, { ...held, messages: takeNews(held.messages) });
    history.scheduleThrottledHistoryPull(sessionId);
    const ownerKey = state.sessionKeys.get(sessionId);
    if (ownerKey && !state.isOfOtherTeam(sessionId)) publisher.schedulePublishOwner(ownerKey);
  }

  function findTarget(sessionId: string, turnId: string): Target | null {
    const live = state.liveOf(sessionId);
    const position = live.findLastIndex(isWritten);
    const current = live[position];
    if (turnId === '' && !current) return null;

    const splits = countSplits(sessionId, turnId);
    const ordinal = current && liveSegmentOrdinal(current.id, turnId);
    const isContinued =
      current !== undefined &&
      (turnId === '' || !current.turnId || current.turnId === turnId) &&
      !live.slice(position + 1).some(isOfUser) &&
      (splits === 0 || typeof ordinal !== 'number' || ordinal >= splits);
    if (isContinued) return { messages: live, assistantId: current.id, isNew: false };

    const baseId = turnId || !current ? liveAssistantId(sessionId, turnId) : current.id;
    const assistantId = nextLiveAssistantId(live, baseId, splits);
    const messages =
      current && current.id !== assistantId ? live.with(position, closeAnswer(current, ['streaming'])) : live;
    if (messages.some(({ id }) => id === assistantId)) return { messages, assistantId, isNew: false };
    const latest = latestCreatedAt(state.historyOf(sessionId), live);
    const answer: ChatMessage = {
      id: assistantId,
      sessionId,
      turnId,
      role: 'assistant',
      status: 'streaming',
      parts: [],
      createdAt: new Date(Math.max(Date.now(), latest + 1)).toISOString(),
    };
    return { messages: [...messages, answer], assistantId, isNew: true };
  }

  function continueTurn(envelope: EventEnvelope): void {
    const { sessionId, event } = envelope;
    const target = findTarget(sessionId, event.turnId?.trim() ?? '');
    if (!target) return;
    const { nextMessages, nextAssistantMessageId } = reduce(envelope, target.messages, target.assistantId);
    const currentId = nextAssistantMessageId ?? target.assistantId;
    const hasOutput = nextMessages.some((message) => isAnswer(message) && message.parts.length > 0);
    const isLeftOver = (message: ChatMessage) =>
      isWritten(message) && message.parts.length === 0 && message.id !== currentId;
    state.setLive(
      sessionId,
      hasOutput ? nextMessages.filter((message) => !isLeftOver(message)) : nextMessages,
    );

    const ownerKey = state.sessionKeys.get(sessionId);
    if (!ownerKey || !state.team || state.isOfOtherTeam(sessionId)) return;
    const activeId = state.activeSessionByOwner.get(ownerKey);
    // A conversation that the user has just opened stays, whatever goes on in an earlier one.
    if (activeId !== sessionId && !(activeId && state.explicitNewConversations.has(activeId))) {
      state.recordActiveSessionOwner(state.team.id, ownerKey, sessionId);
    }
    if (target.isNew) agents.projectAgents();
    if (kindOfEvent(event) === 'tool_result' && !event.isError) {
      const agentId = state.agents.get()[ownerKey]?.id;
      if (PROFILE_TOOLS.has(event.toolName) && agentId && event.agentId === agentId) {
        void agents.refreshMemberProfile(agentId);
      }
      goals.handleGoalToolResult(event, nextMessages);
    }
    if (kindOfEvent(event) === 'turn_steered') publisher.flushPublishOwner(ownerKey);
    else publisher.schedulePublishOwner(ownerKey);
  }

  function followEvent(received: EventEnvelope): void {
    const { sessionId } = received;
    adoptSession(sessionId, received.event);
    const owner = state.memberOf(state.sessionKeys.get(sessionId) ?? '');
    const envelope = { ...received, event: withoutOwnMember(received.event, owner) };
    const { event } = envelope;
    const { turnId = '' } = event;
    if (isTaskEvent(event)) {
      followTask(envelope);
      return;
    }
    if (turnId) {
      const place = placeEvent(sessionId, event);
      if (place === 'repeated' && isChunk(event)) return;
      if (place === 'missing') {
        state.brokenTurns.set(sessionId, turnId);
        void history.pullHistory(sessionId);
      }
    }
    if (followSteers(sessionId, event)) return;
    if (event.eventType === 'session.compaction.completed') void history.pullHistory(sessionId);
    if (!kindOfEvent(event)) return;
    if (turnId && endedTurns.get(sessionId) === turnId) return;
    followHistory(sessionId, event);
    // The end of a member's turn inside the lead's isn't the end of that.
    if (endsTurn(event)) endTurn(envelope);
    else continueTurn(envelope);
  }

  return {
    /** Stops the session's turn. It ends here at once; what the daemon still tells of it is not wanted. */
    async stopTurn(sessionId: string): Promise<void> {
      const turnId = state.liveOf(sessionId).findLast(isWritten)?.turnId;
      if (turnId) endedTurns.set(sessionId, turnId);
      freezeLiveStream(sessionId);
      try {
        await stopChat(RELAYED_REQUEST_PREFIX + sessionId);
      } catch (error) {
        endedTurns.delete(sessionId);
        throw error;
      } finally {
        void history.pullHistory(sessionId);
      }
    },

    /** The daemon was away: what it was doing may have ended without a word. Where it goes on, it will be heard. */
    interruptTurns(): void {
      state.interruptedAt = Date.now();
      const running = state.latestBindings.map(({ sessionId }) => sessionId);
      for (const sessionId of new Set([...state.live.keys(), ...running])) closeLiveAnswers(sessionId);
      agents.projectAgents();
    },

    /** Takes what the host pushes for any session, and leaves what belongs to no group. */
    follow(envelope: ChatStreamEnvelope): void {
      const { sessionId, requestId, type } = envelope;
      const isRelayed = requestId === `${RELAYED_REQUEST_PREFIX}${sessionId}`;
      if (!sessionId || !(isRelayed || state.sessionKeys.has(sessionId))) return;
      if (type === 'completed' || type === 'error' || type === 'cancelled') freezeLiveStream(sessionId);
      else if (type === 'event') followEvent(envelope);
    },
  };
}
