import type { ChatMessage, MessagePart } from './chat_message';

export type Messages = readonly ChatMessage[];

export const isToolCall = ({ type }: MessagePart): boolean => type === 'tool-call';
export const isThought = ({ type }: MessagePart): boolean => type === 'reasoning' || type === 'thinking';

/** The texts of the message as they stand. */
export const joinedText = ({ parts }: ChatMessage): string =>
  parts.map((part) => (part.type === 'text' ? (part.text ?? '') : '')).join('');

export const messageText = (message: ChatMessage): string => joinedText(message).trim();

export const callIdsOf = ({ parts }: ChatMessage): string[] =>
  parts.flatMap((part) => (isToolCall(part) && part.callId ? part.callId : []));

/** The time in milliseconds, or 0 when the message tells none. */
export function createdAtMs({ createdAt }: ChatMessage): number {
  const time = Date.parse(createdAt) || 0;
  return Math.max(time, 0);
}

export const latestCreatedAt = (...lists: Messages[]): number =>
  lists.flat().reduce((latest, message) => Math.max(latest, createdAtMs(message)), 0);

/** The history's copy of an answer that is still being written. */
export const isDraft = ({ id }: ChatMessage): boolean => id.startsWith('draft-');

export const isDraftOrStreaming = (message: ChatMessage): boolean =>
  isDraft(message) || message.status === 'streaming';

export const isAnswer = ({ role }: ChatMessage): boolean => role === 'assistant';
export const isOfUser = ({ role }: ChatMessage): boolean => role === 'user';
/** What the user said into a running turn. */
export const isSteer = ({ role, inputMode }: ChatMessage): boolean =>
  role === 'user' && inputMode === 'steer';

/** Whether the last thing that the user said has no finished answer yet. */
export function historyAwaitsReply(messages: Messages): boolean {
  const lastUser = messages.findLastIndex(isOfUser);
  if (lastUser < 0) return false;
  const answer = messages.slice(lastUser + 1).find(isAnswer);
  return answer === undefined || isDraftOrStreaming(answer);
}

/** The first call in the message that waits for the user's word. */
export const findQuestion = ({ parts }: ChatMessage): MessagePart | undefined =>
  parts.find(({ type, state }) => type === 'tool-approval' && state === 'pending_approval');
