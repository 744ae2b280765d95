import {
  type ChatStreamEnvelope,
  endsTurn,
  isTaskEvent,
  kindOfEvent,
  RELAYED_REQUEST_PREFIX,
} from '../../shared/api/sessions/types';
import type { ChatMessage } from '../messages/records/chat_message';
import { isAnswer, isRunning, type Messages } from '../messages/records/message_reading';
import { isoTimeOr } from '../messages/stream/scene';
import type { ChatHistory } from './chat_history';
import { answerIdOf, type ChatState } from './chat_state';
import type { ChatStream } from './chat_stream';
import { withTurnId } from './messages/answer_changes';
import { noteSteers } from './steer_notices';

type EventEnvelope = Extract<ChatStreamEnvelope, { type: 'event' }>;

const beginAnswer = ({ sessionId, requestId, event }: EventEnvelope): ChatMessage => ({
  id: `${requestId}:${event.turnId}`,
  role: 'assistant',
  parts: [],
  createdAt: isoTimeOr(event.timestampUnixMs),
  status: 'streaming',
  sessionId,
  requestId,
  turnId: event.turnId,
  pendingStartedAtUnixMs: event.timestampUnixMs || Date.now(),
});

/** The turn was stopped or cut off before the window heard of its beginning. */
const isOver = (messages: Messages, turnId: string): boolean => {
  const answer = messages.findLast((message) => isAnswer(message) && message.turnId === turnId);
  return answer !== undefined && !isRunning(answer);
};

/**
 * Follows the session's turns that this window has no stream of its own of: those of project groups, of queued
 * messages, of other windows, and the one that ran while the page was loaded anew. Of a turn that was joined late, or of
 * which a part got lost, the history tells.
 */
export function createRelayedTurns(
  state: ChatState,
  stream: ChatStream,
  history: ChatHistory,
  projectId: string,
) {
  /** The window's own stream shows the turn. */
  function isOwnTurn(turnId?: string): boolean {
    const own = state.request.get();
    if (!own) return false;
    const answer = state.messages.get().find(({ id }) => id === answerIdOf(own.requestId));
    return !answer?.turnId || answer.turnId === turnId;
  }

  function followEvent(envelope: EventEnvelope): void {
    const { event, sessionId } = envelope;
    const kind = kindOfEvent(event);
    const isOfTask = isTaskEvent(event);
    if (!isOfTask && isOwnTurn(event.turnId)) {
      // Of a turn with a stream of its own, only these come here, too.
      if (kind === 'steer_pending' || kind === 'steer_pending_cleared')
        noteSteers(event, { sessionId, projectId });
      return;
    }

    let messages = state.messages.get();
    const isBeginning = kind === 'turn_started' && !event.memberId;
    let answer = messages.findLast(
      (message) =>
        message.requestId &&
        isRunning(message) &&
        (event.memberId || (message.turnId ? message.turnId === event.turnId : isBeginning)),
    );
    if (isBeginning && event.turnId) {
      // A question of this window waits for its turn to begin.
      if (answer?.requestId) messages = withTurnId(messages, answer.id, answer.requestId, event.turnId);
      else if (!isOver(messages, event.turnId)) {
        answer = beginAnswer(envelope);
        // A copy from the history would stand beside this answer, and the stream brings its text anyway.
        const isDraft = (message: ChatMessage) => isRunning(message) && message.turnId === event.turnId;
        messages = [...messages.filter((message) => !isDraft(message)), answer];
      }
    }
    const next = stream.take(messages, answer?.id ?? '', envelope);
    if (!next) return;
    const isFollowed = answer !== undefined && !stream.isBroken(event.turnId);
    if (isFollowed || isOfTask) state.messages.set(next);
    if (isOfTask || noteSteers(event, { sessionId, projectId })) return;
    // The history has what only the daemon knows: the question of a turn, and what became of it.
    const isBoundary = isBeginning || endsTurn(event);
    if (isBoundary || event.eventType === 'session.compaction.completed') void history.load();
    else if (kind && !isFollowed) history.loadSoon();
  }

  return function followRelayed(envelope: ChatStreamEnvelope): void {
    const sessionId = state.sessionId.get();
    if (!sessionId || envelope.requestId !== RELAYED_REQUEST_PREFIX + sessionId) return;
    if (envelope.type === 'event') followEvent(envelope);
  };
}
