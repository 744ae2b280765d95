import {
  type ChatStreamEnvelope,
  type DeliveredStreamEvent,
  endsTurn,
  isTaskEvent,
  kindOfEvent,
  RELAYED_REQUEST_PREFIX,
} from '../../../shared/api/sessions/types';
import type { ChatMessage } from '../../messages/records/chat_message';
import { changeEach } from '../../messages/records/message_parts';
import { failAnswer } from '../../messages/stream/answer_end';
import { sessionChatRules } from '../../messages/stream/conversation_rules';
import { indexOfMessage, isoTimeOr } from '../../messages/stream/scene';
import { applyChatStreamEvent } from '../../messages/stream/stream_reducer';
import { formatMessage } from '../../texts/message_formatter';

type Messages = readonly ChatMessage[];
type EventEnvelope = Extract<ChatStreamEnvelope, { type: 'event' }>;

function reduce(messages: Messages, answerId: string, envelope: ChatStreamEnvelope): Messages {
  const options = { t: formatMessage, rules: sessionChatRules, requestId: envelope.requestId };
  return applyChatStreamEvent(messages, answerId, envelope, options).nextMessages;
}

/** The conversation after an envelope of the window's own request, which has an answer already. */
export function followOwnTurn(messages: Messages, answerId: string, envelope: ChatStreamEnvelope): Messages {
  const { type, requestId } = envelope;
  const turnId = type === 'event' && !envelope.event.memberId ? envelope.event.turnId : undefined;
  return reduce(turnId ? withTurnId(messages, answerId, requestId, turnId) : messages, answerId, envelope);
}

/** The first event tells the question and its answer which turn they are. */
function withTurnId(messages: Messages, answerId: string, requestId: string, turnId: string): Messages {
  const answer = messages[indexOfMessage(messages, answerId)];
  if (!answer || answer.turnId === turnId) return messages;
  return changeEach(messages, (message) =>
    message === answer || (message.requestId === requestId && !message.turnId)
      ? { ...message, turnId }
      : message,
  );
}

const isRelayed = ({ id }: ChatMessage): boolean => id.startsWith(RELAYED_REQUEST_PREFIX);

export const relayedAnswerId = ({ sessionId, event }: EventEnvelope): string =>
  event.turnId ? `${RELAYED_REQUEST_PREFIX}${sessionId}:${event.turnId}` : '';

/** The conversation after an event of a turn that this window has not started. */
export function followRelayedTurn(messages: Messages, envelope: EventEnvelope): Messages {
  const { event } = envelope;
  const answerId = relayedAnswerId(envelope);
  if (isTaskEvent(event) || event.memberId || !event.turnId) return reduce(messages, answerId, envelope);
  if (isShownByOtherAnswer(messages, event)) return messages;
  // The end of a turn that was never seen leaves nothing to show.
  const isOver = endsTurn(event) && kindOfEvent(event) !== 'turn_failed';
  const isKnown = isOver || indexOfMessage(messages, answerId) >= 0;
  return reduce(isKnown ? messages : [...messages, beginAnswer(answerId, envelope)], answerId, envelope);
}

/** The window's own stream, or the stored draft of its answer, already shows the turn. */
const isShownByOtherAnswer = (messages: Messages, { turnId }: DeliveredStreamEvent): boolean =>
  messages.some(
    (message) =>
      message.role === 'assistant' &&
      message.status === 'streaming' &&
      !isRelayed(message) &&
      (!message.turnId || message.turnId === turnId),
  );

const beginAnswer = (id: string, { sessionId, requestId, event }: EventEnvelope): ChatMessage => ({
  id,
  role: 'assistant',
  parts: [],
  createdAt: isoTimeOr(event.timestampUnixMs),
  status: 'streaming',
  sessionId,
  requestId,
  turnId: event.turnId,
  pendingStartedAtUnixMs: event.timestampUnixMs || Date.now(),
});

const INTERRUPTED = 'STREAM_WATCHDOG_IDLE';

/** The answer's stream has fallen silent or lost its connection. */
export const markStreamWatchdogInterrupted = (messages: Messages, answerId: string, text: string): Messages =>
  failAnswer(
    messages,
    answerId,
    { id: `p_err_watchdog_${answerId}`, errorCode: INTERRUPTED, errorText: text },
    ({ errorCode }) => errorCode === INTERRUPTED,
  );
