/*
 * Fetches the latest messages of a session when it is first looked into and publishes them in a
 * map by session id. A later look at the same session finds its id in `askedIds` and sends
 * nothing. A failed read frees the id, so that `repeats` can ask again for the session looked into
 * last.
 */
import { atom, readonlyType } from 'nanostores';
import type { JsonRecord } from '../../../shared/api/json_record';
import type { SessionHistoryInput, SessionHistoryPage } from '../../../shared/api/sessions/session_records';
import { createReadRepeats } from '../../stores/read_repeats';
import { UNKNOWN_SESSION } from './context_sessions';

const READ_MESSAGES = 40;

export type SessionHistories = ReturnType<typeof createSessionHistories>;

/** The latest messages of the sessions that were looked into, each read once. */
export function createSessionHistories(
  getSessionHistory: (input: SessionHistoryInput) => Promise<SessionHistoryPage>,
) {
  const histories = atom<ReadonlyMap<string, readonly JsonRecord[]>>(new Map());
  // An id enters before its request is sent, so a second look during the wait sends no second
  // request.
  const askedIds = new Set<string>();
  /** The session that was looked into last. */
  let latest = { sessionId: UNKNOWN_SESSION, projectId: '' };
  const repeats = createReadRepeats(histories, () => read(latest.sessionId, latest.projectId));

  async function read(sessionId: string, projectId: string): Promise<void> {
    if (sessionId !== latest.sessionId) repeats.end();
    latest = { sessionId, projectId };
    if (sessionId === UNKNOWN_SESSION || askedIds.has(sessionId)) return;
    askedIds.add(sessionId);
    try {
      const { messages = [] } = await getSessionHistory({ sessionId, projectId, limit: READ_MESSAGES });
      // An answer can arrive after another session was looked into: it is still stored, but leaves
      // the repeats alone.
      if (sessionId === latest.sessionId) repeats.end();
      histories.set(new Map(histories.get()).set(sessionId, messages));
    } catch {
      askedIds.delete(sessionId);
      if (sessionId === latest.sessionId) repeats.noteFailure();
      histories.set(new Map(histories.get()).set(sessionId, []));
    }
  }

  return { histories: readonlyType(histories), read };
}
