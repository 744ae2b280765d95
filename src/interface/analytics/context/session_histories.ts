import { atom, readonlyType } from 'nanostores';
import type { JsonRecord } from '../../../shared/api/json_record';
import type { SessionHistoryInput, SessionHistoryPage } from '../../../shared/api/sessions/session_records';
import { UNKNOWN_SESSION } from './context_sessions';

const READ_MESSAGES = 40;

export type SessionHistories = ReturnType<typeof createSessionHistories>;

/** The latest messages of the sessions that were looked into, each read once. */
export function createSessionHistories(
  getSessionHistory: (input: SessionHistoryInput) => Promise<SessionHistoryPage>,
) {
  const histories = atom<ReadonlyMap<string, readonly JsonRecord[]>>(new Map());
  const reads = new Set<string>();

  return {
    histories: readonlyType(histories),

    async read(sessionId: string, projectId: string): Promise<void> {
      if (sessionId === UNKNOWN_SESSION || reads.has(sessionId)) return;
      reads.add(sessionId);
      try {
        const { messages = [] } = await getSessionHistory({ sessionId, projectId, limit: READ_MESSAGES });
        histories.set(new Map(histories.get()).set(sessionId, messages));
      } catch {
        // The next look at the session tries again.
        reads.delete(sessionId);
        histories.set(new Map(histories.get()).set(sessionId, []));
      }
    },
  };
}
