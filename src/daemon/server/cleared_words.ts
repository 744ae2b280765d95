import { setImmediate as nextTurn } from 'node:timers/promises';
import { ASSISTANT_PROJECT_ID } from '../../shared/api/sessions/assistant_records';
import type { AttachmentStore } from '../attachments/attachment_store';
import type { SessionRecord } from '../sessions/session_records';
import type { SessionStore } from '../sessions/session_store';

interface Parts {
  attachments: AttachmentStore;
  queues: { state(session: SessionRecord): { items: readonly object[] } };
  sessions: SessionStore;
}

const filesNamedIn = (words: unknown): Set<string> =>
  new Set(JSON.stringify(words).match(/att_[0-9a-f]{32}/g));

/**
 * Deletes what was said to the assistant before the user cleared it, with its files; the figures stay. Files that
 * are named again since stay, too. What fails is done after the next start.
 */
export async function removeClearedWords({ attachments, queues, sessions }: Parts): Promise<void> {
  const own = sessions.all().filter(({ projectId }) => projectId === ASSISTANT_PROJECT_ID);
  // The figures of records without compactions are still to be read from what was said.
  for (const cleared of own.filter(({ archived, compactions }) => archived && compactions)) {
    if (!sessions.hasHistory(cleared)) continue;
    await nextTurn();
    const files = filesNamedIn(sessions.findHistory(cleared)?.messages ?? []);
    for (const session of sessions.list(ASSISTANT_PROJECT_ID)) {
      if (files.size === 0) break;
      const needed = filesNamedIn([sessions.history(session).messages, queues.state(session).items]);
      for (const id of files)
        if (!needed.has(id) && attachments.find(session.sessionId, id))
          attachments.remove(session.sessionId, id);
    }
    sessions.removeWords(cleared);
  }
}
