import type { ChatMessage, MessagePart } from '../../messages/records/chat_message';
import { isTextLike } from '../../messages/records/message_parts';

type Messages = readonly ChatMessage[];

/** Whether the message came from this window's composer or stream rather than from the stored history. */
const isLive = ({ requestId, id }: ChatMessage): boolean => Boolean(requestId) || id.startsWith('system_');
const isSteer = ({ inputMode }: ChatMessage): boolean => inputMode === 'steer';

export function messagePlainText({ parts }: ChatMessage): string {
  return parts
    .map(({ type, text }) => (type === 'text' ? (text ?? '') : ''))
    .join('')
    .trim();
}

/**
 * The conversation after its history was read anew. What the window has sent or followed itself keeps its record as
 * long as the history tells the same, so that nothing on the screen is drawn again; a turn that still runs is ahead of
 * its history, and a message that never reached the daemon stays where it was.
 */
export function mergeLiveMessagesIntoHistory(history: Messages, shown: Messages): Messages {
  const shownById = new Map(shown.map((message) => [message.id, message]));
  const live = new Set(shown.filter(isLive));
  const merged = history.map((stored, index) => {
    const known = shownById.get(stored.id);
    if (known) return isSameValue(known, stored) ? known : stored;
    const own = [...live].find((message) => isCounterpart(message, stored));
    if (!own) return stored;
    live.delete(own);
    if (own.role === 'user')
      return own.failedReason && history[index + 1]?.role === 'assistant' ? stored : own;
    return own.status === 'streaming' || isMarked(own, stored) || tellsTheSame(own, stored) ? own : stored;
  });

  for (const message of live) {
    if (message.status === 'streaming') merged.push(message);
    // A notice is never stored; and the daemon may not have had the question, or died before it kept its answer.
    else if (message.role !== 'assistant' || message.status === 'error') insertByTime(merged, message);
  }
  return merged;
}

/** Where a stored message stands on the screen, under whichever id; -1 when it doesn't. */
export const indexOfStored = (shown: Messages, stored: ChatMessage): number =>
  shown.findIndex(
    (message) => message.id === stored.id || (isLive(message) && isCounterpart(message, stored)),
  );

/** Both tell of the same: each steer has its id, and apart from those a turn has one message of the user. */
function isCounterpart(own: ChatMessage, stored: ChatMessage): boolean {
  if (own.role !== stored.role || own.role === 'system' || isSteer(own) !== isSteer(stored)) return false;
  if (isSteer(own)) return own.steerId === stored.steerId;
  if (own.turnId && stored.turnId) return own.turnId === stored.turnId;
  return own.role === 'user' && contentOf(own) === contentOf(stored);
}

/** What the user has said, to recognise it by. */
export const contentOf = (message: ChatMessage): string =>
  JSON.stringify([
    messagePlainText(message),
    message.parts.flatMap(({ attachmentId }) => attachmentId ?? []),
  ]);

const hasError = ({ error, parts }: ChatMessage): boolean =>
  Boolean(error) || parts.some(({ type }) => type === 'error');

/** The window knows that the answer broke off, and the history has nothing beyond that. */
const isMarked = (own: ChatMessage, stored: ChatMessage): boolean =>
  hasError(own) && !hasError(stored) && messagePlainText(stored).length <= messagePlainText(own).length;

function tellsTheSame(own: ChatMessage, stored: ChatMessage): boolean {
  const lasting = ({ parts }: ChatMessage) => parts.filter(({ type }) => type !== 'tool-approval');
  const others = lasting(stored);
  return (
    hasError(own) === hasError(stored) &&
    lasting(own).length === others.length &&
    lasting(own).every((part, index) => isSamePart(part, others[index]))
  );
}

function isSamePart(part: MessagePart, other: MessagePart | undefined): boolean {
  if (isTextLike(part)) return part.text?.trim() === other?.text?.trim();
  return (
    part.type === other?.type &&
    part.callId === other.callId &&
    (part.isError ?? false) === (other.isError ?? false)
  );
}

function insertByTime(messages: ChatMessage[], message: ChatMessage): void {
  const index = messages.findIndex(({ createdAt }) => createdAt > message.createdAt);
  messages.splice(index < 0 ? messages.length : index, 0, message);
}

function isSameValue(left: unknown, right: unknown): boolean {
  if (Object.is(left, right)) return true;
  if (typeof left !== 'object' || typeof right !== 'object' || !left || !right) return false;
  const entries = Object.entries(left).filter(([, value]) => value !== undefined);
  const others = new Map(Object.entries(right).filter(([, value]) => value !== undefined));
  return (
    entries.length === others.size &&
    entries.every(([name, value]) => others.has(name) && isSameValue(value, others.get(name)))
  );
}
