import type { ChatMessage } from '../messages/records/chat_message';
import { changeEach } from '../messages/records/message_parts';
import type { Messages } from '../messages/records/message_reading';

/** A message gets another id when the daemon has stored it; for the user it stays the same message. */
export function createFirstIds(firstIds: ReadonlyMap<string, string>) {
  const renamed = new WeakMap<ChatMessage, ChatMessage>();
  return (messages: Messages): Messages => {
    const used = new Set(messages.map(({ id }) => id));
    return changeEach(messages, (message) => {
      const id = firstIds.get(message.id);
      if (id === undefined || used.has(id)) return message;
      used.add(id);
      const known = renamed.get(message);
      if (known?.id === id) return known;
      const shown = { ...message, id };
      renamed.set(message, shown);
      return shown;
    });
  };
}
