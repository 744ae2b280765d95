import { keepSame, keepSameItems } from '../../stores/share_unchanged';
import type { ChatMessage } from './chat_message';
import type { Messages } from './message_reading';

/** For messages, which keep their ids but not their places, and of which mostly one part changes. */
export function keepSameMessages(known: Messages, next: Messages): Messages {
  if (known === next || known.length === 0) return next;
  const byId = new Map(known.map((message) => [message.id, message]));
  const messages = next.map((message): ChatMessage => {
    const before = byId.get(message.id);
    if (!before || before === message) return message;
    if (keepSame(before, message) === before) return before;
    return { ...message, parts: keepSameItems(before.parts, message.parts) };
  });
  const isSame =
    messages.length === known.length && messages.every((message, index) => message === known[index]);
  return isSame ? known : messages;
}
