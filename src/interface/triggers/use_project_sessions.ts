import { atom } from 'nanostores';
import { useEffect, useState } from 'react';
import type { AssistantSessionSummary } from '../../shared/api/sessions/types';
import { createReadRepeats } from '../stores/read_repeats';
import { listGroupConversations } from './group_projects';

export type SessionOption = Pick<AssistantSessionSummary, 'sessionId' | 'title'>;

/** The sessions of a project; null until they are read. */
export function useProjectSessions(projectId: string | null): readonly SessionOption[] | null {
  const [loaded, setLoaded] = useState<{
    projectId: string;
    sessions: readonly SessionOption[] | null;
  } | null>(null);
  useEffect(() => {
    if (!projectId) return;
    const options = atom<readonly SessionOption[] | null>(null);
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
  return loaded && loaded.projectId === projectId ? loaded.sessions : null;
}
