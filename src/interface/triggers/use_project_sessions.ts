import { atom } from 'nanostores';
import { useEffect, useState } from 'react';
import type { AssistantSessionSummary } from '../../shared/api/sessions/types';
import { createReadRepeats } from '../stores/read_repeats';
import { listGroupConversations } from './group_projects';

export type SessionOption = Pick<AssistantSessionSummary, 'sessionId' | 'title'>;

/** The sessions of a project; none as long as they can't be read. */
export function useProjectSessions(projectId: string | null): readonly SessionOption[] {
  const [loaded, setLoaded] = useState<{ projectId: string; sessions: readonly SessionOption[] } | null>(
    null,
  );
  useEffect(() => {
    if (!projectId) return;
    const options = atom<readonly SessionOption[]>([]);
    const repeats = createReadRepeats(options, read);
    async function read(): Promise<void> {
      try {
        const sessions = await listGroupConversations(projectId ?? '');
        options.set(sessions.map(({ sessionId, title = null }) => ({ sessionId, title })));
      } catch {
        repeats.noteFailure();
      }
    }
    const stop = options.subscribe((sessions) => setLoaded({ projectId, sessions }));
    void read();
    return stop;
  }, [projectId]);
  return loaded && loaded.projectId === projectId ? loaded.sessions : [];
}
