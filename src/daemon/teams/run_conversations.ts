import { setImmediate as nextTurn } from 'node:timers/promises';
import { parseRecord } from '../../shared/api/json_record';
import type { ChatService } from '../chat/chat_service';
import type { QueueService } from '../queue/queue_service';
import type { SessionRecord } from '../sessions/session_records';
import type { SessionStore } from '../sessions/session_store';
import type { TeamSessions } from './team_sessions';

export interface RunConversationParts {
  chats: ChatService;
  queues: QueueService;
  sessions: SessionStore;
  teamSessions: TeamSessions;
  removeSessions(sessions: readonly SessionRecord[]): void;
}

/** So many are looked into at a stretch: earlier versions kept those of all runs. */
const AT_A_STRETCH = 20;

/** Whether it still runs, asks something, or holds what the user has said there. What can't be read may hold anything. */
function isNeeded({ chats, queues, sessions }: RunConversationParts, session: SessionRecord): boolean {
  if (chats.isBusy(session) || queues.hasWaiting(session)) return true;
  const history = sessions.findHistory(session);
  const isOfUser = (metadataJson = '') => parseRecord(metadataJson)?.originSourceType === undefined;
  return (
    !history || history.messages.some(({ role, metadataJson }) => role === 'user' && isOfUser(metadataJson))
  );
}

/** Deletes the conversations of runs whose records are gone. */
export function removeRunConversations(daemon: RunConversationParts, sessionIds: readonly string[]): void {
  const sessions = sessionIds.flatMap((id) => daemon.sessions.find(id) ?? []);
  const gone = sessions.filter((session) => !isNeeded(daemon, session));
  if (gone.length > 0) daemon.removeSessions(gone);
}

/** Deletes those that an earlier version has left behind; answers when all have been looked into. */
export async function removeForgottenRuns(
  daemon: RunConversationParts,
  isRecorded: (sessionId: string) => boolean,
): Promise<void> {
  const left = daemon.teamSessions.listOfSchedules().filter((sessionId) => !isRecorded(sessionId));
  for (let start = 0; start < left.length; start += AT_A_STRETCH) {
    removeRunConversations(daemon, left.slice(start, start + AT_A_STRETCH));
    await nextTurn();
  }
}
