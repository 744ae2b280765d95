import type { SessionRecord } from '../../../shared/api/sessions/types';
import type { AgentSessionLane } from '../../stores/agent_unread_store';

/** The daemon keeps nothing but these Chinese titles to tell the lanes apart by. */
export const TALK_TITLE = '用户对话';
/** Chinese for the same reason. */
export const REFLECTION_TITLE = '每日反思';

export interface AgentSessionRef {
  sessionId: string;
  title: string;
  updatedAtUnixMs: number;
}

const isReflectionSessionTitle = (title: string): boolean =>
  /^每日(?:全量)?反思/.test(title) || title === '自我反思' || title.includes('记忆整理');

/** Null for a session that is shown in neither lane. */
export function laneOfTitle(title: string): AgentSessionLane | null {
  if (title === TALK_TITLE) return 'user';
  return isReflectionSessionTitle(title) ? 'reflection' : null;
}

export const sessionsOfLane = (
  sessions: readonly AgentSessionRef[],
  lane: AgentSessionLane,
): AgentSessionRef[] => sessions.filter(({ title }) => laneOfTitle(title) === lane);

/** The session in which the agent reflects next; earlier ones had other Chinese titles. */
export function mainReflectionSession(sessions: readonly AgentSessionRef[]): AgentSessionRef | undefined {
  const reflections = sessionsOfLane(sessions, 'reflection');
  const titled = (wanted: string) => reflections.find(({ title }) => title === wanted);
  return titled(REFLECTION_TITLE) ?? titled('自我反思') ?? reflections.at(-1);
}

/** The conversation that the user has chosen, else the latest one. */
export function currentTalk(
  sessions: readonly AgentSessionRef[],
  chosenId?: string,
): AgentSessionRef | undefined {
  const talks = sessionsOfLane(sessions, 'user');
  const latest = talks.reduce<AgentSessionRef | undefined>(
    (best, talk) => (best && best.updatedAtUnixMs > talk.updatedAtUnixMs ? best : talk),
    undefined,
  );
  return talks.find(({ sessionId }) => sessionId === chosenId) ?? latest;
}

export function toSessionRefs(sessions: readonly SessionRecord[], agentId: string): AgentSessionRef[] {
  return sessions.flatMap(({ sessionId, projectId, title, updatedAtUnixMs, archived }) =>
    sessionId && projectId === agentId && !archived
      ? [{ sessionId, title: title ?? '', updatedAtUnixMs: updatedAtUnixMs ?? 0 }]
      : [],
  );
}
