import type { ChatMessage, MessagePart } from './chat_message';

export type Messages = readonly ChatMessage[];

export const isToolCall = ({ type }: MessagePart): boolean => type === 'tool-call';
/** A call, or the result of one. */
export const isToolPart = ({ type }: MessagePart): boolean => type === 'tool-call' || type === 'tool-result';
export const isThought = ({ type }: MessagePart): boolean => type === 'reasoning' || type === 'thinking';

/** What the message says, without its thoughts and calls. */
export const messageText = ({ parts }: ChatMessage): string =>
  parts
    .map((part) => (part.type === 'text' ? (part.text ?? '') : ''))
    .join('')
    .trim();

/** In milliseconds; 0 when no message tells a time. */
export const latestCreatedAt = (messages: Messages): number =>
  messages.reduce((latest, { createdAt }) => Math.max(latest, Date.parse(createdAt) || 0), 0);

export const isAnswer = ({ role }: ChatMessage): boolean => role === 'assistant';
/** An answer to which more is to come. */
export const isRunning = (message: ChatMessage): boolean =>
  isAnswer(message) && message.status === 'streaming';
export const isOfUser = ({ role }: ChatMessage): boolean => role === 'user';
/** What the user said into a running turn. */
export const isSteer = ({ role, inputMode }: ChatMessage): boolean =>
  role === 'user' && inputMode === 'steer';

/** The first call in the message that waits for the user's word. */
export const findQuestion = ({ parts }: ChatMessage): MessagePart | undefined =>
  parts.find(({ type, state }) => type === 'tool-approval' && state === 'pending_approval');
