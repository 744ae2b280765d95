import { changeEach } from '../../messages/records/message_parts';
import type { Messages } from '../../messages/records/message_reading';
import { failAnswer } from '../../messages/stream/answer_end';
import { indexOfMessage } from '../../messages/stream/scene';

/** The first event of a request tells its question and its answer which turn they are. */
export function withTurnId(
  messages: Messages,
  answerId: string,
  requestId: string,
  turnId: string,
): Messages {
  const answer = messages[indexOfMessage(messages, answerId)];
  if (!answer || answer.turnId === turnId) return messages;
  return changeEach(messages, (message) =>
    message === answer || (message.requestId === requestId && !message.turnId)
      ? { ...message, turnId }
      : message,
  );
}

const INTERRUPTED = 'STREAM_WATCHDOG_IDLE';

/** The answer's stream has fallen silent or lost its connection. */
export const breakOffAnswer = (messages: Messages, answerId: string, text: string): Messages =>
  failAnswer(
    messages,
    answerId,
    { id: `p_err_watchdog_${answerId}`, errorCode: INTERRUPTED, errorText: text },
    (part) => part.type === 'error' && part.errorCode === INTERRUPTED,
  );
