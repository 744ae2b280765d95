/*
 * Settles the messages of an answer that has ended, and records an error on it if it failed. Both
 * ways to fail differ only in which earlier error keeps a new one out; they share one path, which
 * first closes the answer with its segments and then marks the answer itself. The functions return
 * lists and change nothing in place.
 */
import { formatChatErrorText } from '../../messages/records/chat_errors';
import { type ChatMessage, type MessagePart, makeMessagePart } from '../../messages/records/chat_message';
import { changeEach, closeOpenParts } from '../../messages/records/message_parts';
import { changeAt, indexOfMessage } from '../../messages/stream/scene';
import type { FormatMessage } from '../../texts/message_formatter';

type Messages = readonly ChatMessage[];
type EndMode = Parameters<typeof closeOpenParts>[1];

/** After a steer the answer goes on in a new message; its closed segments stand above, under ids of their own. */
export const segmentPrefix = (answerId: string): string => `${answerId}_seg_`;

/**
 * The separator in the prefix keeps similar ids apart: for "a1", "a1_seg_0" belongs to the answer
 * and "a12" doesn't.
 */
export const isOfAnswer = ({ id }: ChatMessage, answerId: string): boolean =>
  id === answerId || id.startsWith(segmentPrefix(answerId));

/** Settles what is still open in an answer; one that has failed stays failed. */
export function endAnswer(messages: Messages, answerId: string, mode: EndMode): Messages {
  return changeEach(messages, (message) => {
    if (!isOfAnswer(message, answerId)) return message;
    const status = message.status === 'streaming' ? 'complete' : message.status;
    const parts = closeOpenParts(message.parts, mode);
    // Both comparisons go by identity, so a message with nothing left to settle stays the same
    // object.
    return status === message.status && parts === message.parts ? message : { ...message, status, parts };
  });
}

export function failAnswer(
  messages: Messages,
  answerId: string,
  errorCode: string,
  text: string,
  t: FormatMessage,
): Messages {
  // Whatever error the answer already shows stays the only one.
  const hasError = ({ parts }: ChatMessage) => parts.some(({ type }) => type === 'error');
  return withError(messages, answerId, hasError, {
    id: `p_err_${Date.now()}`,
    errorCode,
    errorText: formatChatErrorText(text, t),
  });
}

const INTERRUPTED = 'STREAM_WATCHDOG_IDLE';

/** The answer's stream has fallen silent or lost its connection. */
export function markStreamWatchdogInterrupted(messages: Messages, answerId: string, text: string): Messages {
  // Only an earlier interruption counts here, so an answer with another error still gets this one
  // added.
  const isMarked = ({ parts }: ChatMessage) => parts.some(({ errorCode }) => errorCode === INTERRUPTED);
  return withError(messages, answerId, isMarked, {
    id: `p_err_watchdog_${answerId}`,
    errorCode: INTERRUPTED,
    errorText: text,
  });
}

function withError(
  messages: Messages,
  answerId: string,
  isKnown: (answer: ChatMessage) => boolean,
  error: Pick<MessagePart, 'id' | 'errorCode' | 'errorText'>,
): Messages {
  // Closing comes first and covers the segments too: a streaming segment ends as "complete", while
  // the answer itself goes on to "error" below.
  const ended = endAnswer(messages, answerId, 'cancel_or_error');
  return changeAt(ended, indexOfMessage(ended, answerId), (answer) => ({
    ...answer,
    status: 'error',
    parts: isKnown(answer)
      ? answer.parts
      : [...answer.parts, makeMessagePart({ ...error, type: 'error', state: 'error' })],
  }));
}
