/*
 * Keeps one message where a draft and a final answer of the same turn hold the same content. Each
 * draft looks for a final answer that `isCopy` accepts, and the loser of each pair is filtered out
 * at the end.
 */
import type { ChatMessage } from '../records/chat_message';
import { isAnswer, isToolCall, type Messages, messageText } from '../records/message_reading';

const isDraft = ({ id }: ChatMessage): boolean => id.startsWith('draft-');

const callIdsOf = ({ parts }: ChatMessage): unknown[] => parts.filter(isToolCall).map(({ callId }) => callId);

function isCopy(draft: ChatMessage, final: ChatMessage): boolean {
  const text = messageText(draft);
  const finalText = messageText(final);
  // Either text may be the shorter one. An empty final text is ruled out first, because every text
  // starts with the empty one.
  if (text !== '') return finalText !== '' && (finalText.startsWith(text) || text.startsWith(finalText));
  const callIds = callIdsOf(draft);
  // A draft without text is compared by its calls; the length check is needed because `every`
  // holds for an empty list.
  return callIds.length > 0 && callIds.every((callId) => callIdsOf(final).includes(callId));
}

/** While an answer is being stored, the history may hold it twice: as a draft and in its final form. */
export function dropDraftCopies(messages: Messages): Messages {
  const dropped = new Set<ChatMessage>();
  for (const draft of messages.filter(isDraft)) {
    const final = messages.find(
      (other) => isAnswer(other) && !isDraft(other) && other.turnId === draft.turnId && isCopy(draft, other),
    );
    // The longer text stays, and at equal length the draft goes.
    if (final) dropped.add(messageText(final).length < messageText(draft).length ? final : draft);
  }
  return dropped.size > 0 ? messages.filter((message) => !dropped.has(message)) : messages;
}
