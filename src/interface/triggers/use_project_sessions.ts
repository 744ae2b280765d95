import { useEffect, useState } from 'react';
import type { AssistantSessionSummary } from '../../shared/api/sessions/types';
import { listSessions } from '../data/session_operations';

export type SessionOption = Pick<AssistantSessionSummary, 'sessionId' | 'title'>;

/** The sessions of a project; none while they are read, or when they can't be. */
export function useProjectSessions(projectId: string | null): readonly SessionOption[] {
  const [loaded, setLoaded] = useState<{ projectId: string; sessions: SessionOption[] } | null>(null);
  useEffect(() => {
    if (!projectId) return;
    let isCurrent = true;
    const show = (sessions: SessionOption[]) => {
      if (isCurrent) setLoaded({ projectId, sessions });
    };
    listSessions({ projectId }).then(
      (sessions) =>
        show(sessions.flatMap(({ sessionId, title = null }) => (sessionId ? [{ sessionId, title }] : []))),
      () => show([]),
    );
    return () => {
      isCurrent = false;
    };
  }, [projectId]);
  return loaded && loaded.projectId === projectId ? loaded.sessions : [];
}
