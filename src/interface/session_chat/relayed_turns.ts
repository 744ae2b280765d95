import {
  type ChatStreamEnvelope,
  endsTurn,
  isTaskEvent,
  kindOfEvent,
  RELAYED_REQUEST_PREFIX,
} from '../../shared/api/sessions/types';
import type { ChatHistory } from './chat_history';
import { answerIdOf, type ChatState, changeMessages } from './chat_state';
import { followRelayedTurn, relayedAnswerId } from './messages/followed_turns';
import { noteSteers } from './steer_notices';

/**
 * Follows the session's turns that this window has no stream of: those of queued messages, of other windows, and the
 * one that ran while the page was loaded anew.
 */
export function createRelayedTurns(state: ChatState, history: ChatHistory, projectId: string) {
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
    const reduce = () => changeMessages(state, (messages) => followRelayedTurn(messages, envelope));
    if (isTaskEvent(event)) {
      reduce();
      return;
    }
    const kind = kindOfEvent(event);
    const isSteerNotice = kind === 'steer_pending' || kind === 'steer_pending_cleared';
    if (!kind || event.memberId || (!isSteerNotice && isOwnTurn(event.turnId))) return;
    if (noteSteers(event, { sessionId, projectId })) return;

    const answerId = relayedAnswerId(envelope);
    const isFollowed = kind === 'turn_started' || state.messages.get().some(({ id }) => id === answerId);
    if (isFollowed) reduce();
    // The history has what only the daemon knows: the question of a turn, and the beginning of one that was joined
    // late.
    if (kind === 'turn_started' || endsTurn(event)) void history.load();
    else if (!isFollowed) history.loadSoon();
  };
}
