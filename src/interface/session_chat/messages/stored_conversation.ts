import type { HistoryMessage } from '../../messages/history/history_message';
import { mapSessionHistoryToMessages } from '../../messages/history/session_history';
import type { ChatMessage } from '../../messages/records/chat_message';
import { foldFailedTurns } from './failed_turns';

/** The stored messages of a session, in the form that they would have if the window had followed them live. */
export const readStoredConversation = (
  records: readonly HistoryMessage[],
  sessionId: string,
): readonly ChatMessage[] => foldFailedTurns(joinAnswers(mapSessionHistoryToMessages(records, sessionId)));

/** Makes one message of what a turn has answered in a row, as the stream does. */
export function joinAnswers(messages: readonly ChatMessage[]): ChatMessage[] {
  const joined: ChatMessage[] = [];
  for (const message of messages) {
    const previous = joined.at(-1);
    if (previous && isContinued(previous, message)) joined[joined.length - 1] = join(previous, message);
    else joined.push(message);
  }
  return joined;
}

const isContinued = (previous: ChatMessage, next: ChatMessage): boolean =>
  previous.role === 'assistant' &&
  next.role === 'assistant' &&
  (previous.memberId ?? null) === (next.memberId ?? null) &&
  (!previous.turnId || !next.turnId || previous.turnId === next.turnId);

function join(first: ChatMessage, second: ChatMessage): ChatMessage {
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
