import { type ChatMessage, type MessagePart, makeMessagePart } from '../records/chat_message';
import { changeEach, closeOpenParts } from '../records/message_parts';
import { isText, type Messages } from '../records/message_reading';
import { isOfAnswer } from './scene';

type EndMode = Parameters<typeof closeOpenParts>[1];

/** A message to which nothing more comes; one that has failed stays failed. */
export function closeMessage(message: ChatMessage, mode: EndMode): ChatMessage {
  const parts = closeOpenParts(message.parts, mode);
  if (message.status !== 'streaming') return parts === message.parts ? message : { ...message, parts };
  const { pendingPhase: _phase, pendingToolName: _tool, pendingStartedAtUnixMs: _time, ...rest } = message;
  return { ...rest, status: 'complete', parts };
}

/** Settles what is still open in an answer, also in the parts of it that steers have closed. */
export function endAnswer(
  messages: Messages,
  answerId: string,
  mode: EndMode,
  change: (answer: ChatMessage) => ChatMessage = (answer) => answer,
): Messages {
  return changeEach(messages, (message) => {
    if (!isOfAnswer(message, answerId)) return message;
    const closed = closeMessage(message, mode);
    return message.id === answerId ? change(closed) : closed;
  });
}

/** The last part of an answer that the user has stopped. */
export const stopMark = (key: string): MessagePart =>
  makeMessagePart({ id: `p_stop_${key}`, type: 'status', state: 'canceled' });

export function stopAnswer(messages: Messages, answerId: string): Messages {
  const isRunning = messages.some(({ id, status }) => id === answerId && status === 'streaming');
  return endAnswer(messages, answerId, 'cancel_or_error', (answer) =>
    isRunning ? { ...answer, parts: [...answer.parts, stopMark(answerId)] } : answer,
  );
}

interface AnswerError {
  id: string;
  errorCode: string;
  errorText: string;
}

/** The message with the reason for its early end, which it tells only once. */
export function withError(message: ChatMessage, error: AnswerError): ChatMessage {
  const isEmptyText = (part: MessagePart) => isText(part) && !part.text;
  return {
    ...message,
    status: 'error',
    parts: [
      ...message.parts.filter((part) => !isEmptyText(part)),
      makeMessagePart({ ...error, type: 'error', state: 'error' }),
    ],
  };
}

/** An answer that has told already why it failed is left as it is. */
export function failAnswer(
  messages: Messages,
  answerId: string,
  error: AnswerError,
  isTold: (part: MessagePart) => boolean = ({ type }) => type === 'error',
): Messages {
  return endAnswer(messages, answerId, 'cancel_or_error', (answer) =>
    answer.parts.some(isTold) ? { ...answer, status: 'error' } : withError(answer, error),
  );
}
