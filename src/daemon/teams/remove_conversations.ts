import { setImmediate as nextTurn } from 'node:timers/promises';
import { parseRecord } from '../../shared/api/json_record';
import type { ChatService } from '../chat/chat_service';
import type { QueueService } from '../queue/queue_service';
import type { SessionRecord } from '../sessions/session_records';
import type { SessionStore } from '../sessions/session_store';

export interface RunConversationParts {
  chats: ChatService;
  queues: QueueService;
  sessions: SessionStore;
  removeSessions(sessions: readonly SessionRecord[]): void;
}

/** There may be thousands, and everybody else waits for as long as a stretch takes. */
const AT_A_STRETCH = 50;

/** Whether it still runs, asks something, or holds what the user has said there. What can't be read may hold anything. */
function isNeeded({ chats, queues, sessions }: RunConversationParts, session: SessionRecord): boolean {
  if (chats.isBusy(session) || queues.hasWaiting(session)) return true;
  const history = sessions.findHistory(session);
  const isOfUser = (metadataJson = '') => parseRecord(metadataJson)?.originSourceType === undefined;
  return (
    !history || history.messages.some(({ role, metadataJson }) => role === 'user' && isOfUser(metadataJson))
  );
}

/** Resolves when all of them are gone that aren't kept. */
export async function removeConversations(
  daemon: Pick<RunConversationParts, 'removeSessions'>,
  sessions: readonly SessionRecord[],
  isKept: (session: SessionRecord) => boolean = () => false,
): Promise<void> {
  for (let start = 0; start < sessions.length; start += AT_A_STRETCH) {
    if (start > 0) await nextTurn();
    const gone = sessions.slice(start, start + AT_A_STRETCH).filter((session) => !isKept(session));
    if (gone.length > 0) daemon.removeSessions(gone);
  }
}

/** Those of runs stay where somebody needs them. */
export const removeRunConversations = (
  daemon: RunConversationParts,
  sessions: readonly SessionRecord[],
): Promise<void> => removeConversations(daemon, sessions, (session) => isNeeded(daemon, session));
