import { getSessionHistory } from '../data/session_operations';
import type { HistorySource } from './chat_history';
import { readStoredConversation } from './messages/stored_conversation';

/** Reads the stored messages of a project's sessions page by page. */
export const sessionPagesOf =
  (projectId: string): HistorySource['readPage'] =>
  async (request) => {
    const page = await getSessionHistory({ ...request, projectId });
    return { ...page, messages: readStoredConversation(page.messages ?? [], request.sessionId) };
  };
