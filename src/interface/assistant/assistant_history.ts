import type { AssistantHistory } from '../../shared/api/sessions/types';
import { mapSessionHistoryToMessages } from '../messages/history/session_history';
import type { ChatMessage } from '../messages/records/chat_message';
import { joinAnswers } from '../session_chat/messages/joined_answers';

/** The messages of a stored history, each turn's answer in one piece. */
export function historyToAssistantMessages({ sessionId, messages }: AssistantHistory): ChatMessage[] {
  const records = messages.map((message) => ({ ...message, thinking: message.thought }));
  return joinAnswers(mapSessionHistoryToMessages(records, sessionId));
}
