import { type ChatStreamEnvelope, RELAYED_REQUEST_PREFIX } from '../../shared/api/sessions/types';
import { isTaskEvent } from '../messages/stream/stream_message';
import { formatMessage } from '../texts/message_formatter';
import type { ChatHistory } from './chat_history';
import { answerIdOf, type ChatState, changeMessages } from './chat_state';
import {
  applyAssistantStreamEventWithPhase,
  targetMessageId,
  turnEventType,
} from './messages/assistant_stream_reducer';
import { noteSteers } from './steer_notices';

const turnEventTypes: ReadonlySet<string> = new Set([
  'turn_started',
  'text_delta',
  'thinking_delta',
  'tool_executing',
  'tool_result',
  'turn_suspended_for_approval',
  'turn_steered',
  'context_compacted',
  'model_fallback',
  'turn_completed',
  'turn_failed',
]);

/**
 * Follows the session's turns that this window has no stream of: those of queued messages, of other windows, and the
 * one that ran while the page was loaded anew.
 */
export function createRelayedTurns(state: ChatState, history: ChatHistory, projectId: string) {
  const reduce = (envelope: ChatStreamEnvelope) =>
    changeMessages(state, (messages) =>
      applyAssistantStreamEventWithPhase(messages, '', envelope, formatMessage),
    );

  /** The window's own stream shows the turn. */
  function isOwnTurn(turnId?: string): boolean {
    const own = state.request.get();
    if (!own) return false;
    const answer = state.messages.get().find(({ id }) => id === answerIdOf(own.requestId));
    return !answer?.turnId || answer.turnId === turnId;
  }

  return function followRelayedEvent(envelope: ChatStreamEnvelope): void {
    const sessionId = state.sessionId.get();
    const isOfSession =
      sessionId !== null &&
      envelope.sessionId === sessionId &&
      envelope.requestId === RELAYED_REQUEST_PREFIX + sessionId;
    if (!isOfSession || envelope.type !== 'event') return;
    const { event } = envelope;
    if (isTaskEvent(event.eventType)) {
      reduce(envelope);
      return;
    }
    const type = turnEventType(event);
    const isTurnEvent = turnEventTypes.has(type) && !isOwnTurn(event.turnId);
    const isSteerNotice = type.startsWith('steer_pending');
    if (!isTurnEvent && !isSteerNotice) return;
    if (noteSteers(event, { sessionId, projectId })) return;

    const answerId = targetMessageId(envelope, '');
    const isFollowed = type === 'turn_started' || state.messages.get().some(({ id }) => id === answerId);
    if (isFollowed) reduce(envelope);
    // The history has what only the daemon knows: the question of a turn, and the beginning of one that was joined
    // late.
    const isEdge = ['turn_started', 'turn_completed', 'turn_failed'].includes(type);
    if (isEdge) void history.load();
    else if (!isFollowed) history.loadSoon();
  };
}
