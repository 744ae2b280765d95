/*
 * Reads the conversations of one project for a form and keeps only what a choice needs. Each
 * project gets a live read of its own.
 */
import { useStore } from '@nanostores/react';
import { useMemo } from 'react';
import type { AssistantSessionSummary } from '../../shared/api/sessions/types';
import { createLiveRead } from '../stores/live_read';
import { listGroupConversations } from './group_projects';

export type SessionOption = Pick<AssistantSessionSummary, 'sessionId' | 'title'>;

/** The sessions of a project; null until they are read. */
export function useProjectSessions(projectId: string | null): readonly SessionOption[] | null {
  // Without the memo each render would start over with an unread store. A new project id gives a
  // fresh one, so the former project's sessions aren't shown for it.
  const sessions = useMemo(
    () =>
      createLiveRead({ zh: '会话列表', en: 'the conversations' }, async (): Promise<SessionOption[]> => {
        const listed = projectId ? await listGroupConversations(projectId) : [];
        return listed.map(({ sessionId, title = null }) => ({ sessionId, title }));
      }),
    [projectId],
  );
  const { value } = useStore(sessions.live);
  return projectId ? value : null;
}
