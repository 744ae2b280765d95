import type { AssistantHistory } from '../../shared/api/sessions/types';
import type { ChatMessage } from '../messages/records/chat_message';
import { readStoredConversation } from '../session_chat/messages/stored_conversation';

/** The messages of a stored history, each turn's answer in one piece. */
export function historyToAssistantMessages({
  sessionId,
  messages,
}: AssistantHistory): readonly ChatMessage[] {
  const records = messages.map((message) => ({ ...message, thinking: message.thought }));
  return readStoredConversation(records, sessionId);
}
