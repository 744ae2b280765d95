import type {
  ChatMessage,
  FilePart,
  MessagePart,
  TextPart,
  ThoughtPart,
  ToolApprovalPart,
  ToolCallPart,
  ToolPart,
} from './chat_message';

export type Messages = readonly ChatMessage[];

export const isText = (part: MessagePart): part is TextPart => part.type === 'text';
export const isThought = (part: MessagePart): part is ThoughtPart =>
  part.type === 'reasoning' || part.type === 'thinking';
export const isToolCall = (part: MessagePart): part is ToolCallPart => part.type === 'tool-call';
/** A call, or the result of one. */
export const isToolPart = (part: MessagePart): part is ToolPart =>
  part.type === 'tool-call' || part.type === 'tool-result';
/** The question about a call, decided or not. */
export const isApproval = (part: MessagePart): part is ToolApprovalPart => part.type === 'tool-approval';
/** For a call, its result and the question about it. */
export const isOfCall =
  (callId: string) =>
  (part: MessagePart): part is ToolPart | ToolApprovalPart =>
    'callId' in part && part.callId === callId;
export const isFile = (part: MessagePart): part is FilePart =>
  part.type === 'image' || part.type === 'attachment';

/** The message's words, without thoughts and calls. */
export const messageText = ({ parts }: ChatMessage): string =>
  parts
    .map((part) => (isText(part) ? part.text : ''))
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
/** A message of the user for a turn that was running already. */
export const isSteer = ({ role, inputMode }: ChatMessage): boolean =>
  role === 'user' && inputMode === 'steer';

/** The first call in the message that waits for the user's word. */
export const findQuestion = ({ parts }: ChatMessage): ToolApprovalPart | undefined =>
  parts.filter(isApproval).find(({ state }) => state === 'pending_approval');
