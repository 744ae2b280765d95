/*
 * Folds neighbouring assistant messages into one in a single pass, where only the last entry of
 * the result can still grow, and leaves the messages passed in unchanged.
 */
import type { ChatMessage } from '../../messages/records/chat_message';

/** Makes one message of what a turn has answered in a row, as the window does when it follows the turn. */
export function joinAnswers(messages: readonly ChatMessage[]): ChatMessage[] {
  const joined: ChatMessage[] = [];
  for (const message of messages) {
    const previous = joined.at(-1);
    if (previous && isContinued(previous, message)) joined[joined.length - 1] = join(previous, message);
    else joined.push(message);
  }
  return joined;
}

/**
 * A turnId missing on either side counts as a match; only two different ones keep answers apart.
 */
const isContinued = (previous: ChatMessage, next: ChatMessage): boolean =>
  previous.role === 'assistant' &&
  next.role === 'assistant' &&
  (!previous.turnId || !next.turnId || previous.turnId === next.turnId);

function join(first: ChatMessage, second: ChatMessage): ChatMessage {
  // The spread keeps the id and createdAt of the first message, so the joined answer stays where
  // it began. A failure sticks: 'error' followed by 'complete' gives 'error'.
  return {
    ...first,
    status: first.status === 'error' ? 'error' : second.status,
    error: second.error ?? first.error,
    seq: second.seq ?? first.seq,
    servingProvider: second.servingProvider ?? first.servingProvider ?? null,
    servingModelId: second.servingModelId ?? first.servingModelId ?? null,
    parts: [...first.parts, ...second.parts],
  };
}
