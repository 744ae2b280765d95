import { useEffect, useState } from 'react';
import type { AssistantSessionSummary } from '../../shared/api/sessions/types';
import { listGroupConversations } from './group_projects';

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
    listGroupConversations(projectId).then(
      (sessions) => show(sessions.map(({ sessionId, title = null }) => ({ sessionId, title }))),
      () => show([]),
    );
    return () => {
      isCurrent = false;
    };
  }, [projectId]);
  return loaded && loaded.projectId === projectId ? loaded.sessions : [];
}
