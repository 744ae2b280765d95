import type { ChatMessage } from '../../messages/records/chat_message';

/**
 * Tells one answer from the next, also after the page was loaded anew: by its turn, and with a mark of its own while it
 * is still being written. Empty for a conversation without an answer.
 */
export function latestAnswerMark(messages: readonly ChatMessage[]): string {
  const answer = messages.findLast(({ role }) => role === 'assistant');
  if (!answer) return '';
  const id = answer.turnId || answer.id;
  return answer.status === 'streaming' ? `${id}…` : id;
}
