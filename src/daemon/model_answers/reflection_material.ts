import { isRecord, textOf } from '../../shared/api/json_record';
import { TALK_TITLE } from '../agents/agent_routes';
import type { AgentStore } from '../agents/agent_store';
import { estimateTokens } from '../models/context_usage';
import { isReflection, splitInstruction } from '../scripts/reflection';
import type { SessionHistory, SessionRecord } from '../sessions/session_records';
import type { SessionStore } from '../sessions/session_store';
import { lookBackOn } from '../teams/team_reflection';
import type { TeamSessions } from '../teams/team_sessions';
import { cutText } from './shared_room';

interface Parts {
  agents: AgentStore;
  sessions: SessionStore;
  teamSessions: TeamSessions;
}

/** A single long answer must not take the place of all that was said around it. */
const LONGEST_SHARE = 0.25;

/**
 * What counts of a conversation in which an agent looks back: the latest instruction, and nothing before it. Windows don't
 * know whose words are in a talk, and have only its end, so what they list of it is listed anew.
 */
export function sinceInstruction(
  { agents, sessions, teamSessions }: Parts,
  session: SessionRecord,
  history: SessionHistory,
): SessionHistory {
  const { projectId, title } = session;
  // What the user says in a talk is his own, however it begins, and in a group each look back has its own conversation.
  if (!agents.has(projectId) || title === TALK_TITLE || teamSessions.teamIdOf(session)) return history;
  const start = history.messages.findLastIndex(
    ({ role, content }) => role === 'user' && isReflection(content),
  );
  const [latest, ...later] = start < 0 ? [] : history.messages.slice(start);
  if (!latest) return history;
  const talks = sessions.list(projectId).filter((other) => other.title === TALK_TITLE);
  const { instruction, material } = splitInstruction(latest.content);
  const content = material ? instruction + JSON.stringify(lookBackOn(sessions, talks)) : latest.content;
  return { ...history, messages: [{ ...latest, content }, ...later], compactions: [] };
}

/** An instruction to look back with the latest of what was said: a small model has no room for more. */
export function fitMaterial(text: string, mostTokens: number): string {
  if (!isReflection(text) || estimateTokens(text) <= mostTokens) return text;
  const { instruction, material } = splitInstruction(text);
  if (!material) return text;
  let room = mostTokens - estimateTokens(instruction);
  const longest = room * LONGEST_SHARE;
  const shortened = material.map((said) => {
    const rest = estimateTokens(JSON.stringify(said)) - longest;
    if (rest <= 0 || !isRecord(said)) return said;
    const words = textOf(said, 'text');
    return { ...said, text: `${cutText(words, Math.max(0, estimateTokens(words) - rest))}…` };
  });
  const tooOld = shortened.findLastIndex((said) => {
    room -= estimateTokens(JSON.stringify(said));
    return room < 0;
  });
  return instruction + JSON.stringify(shortened.slice(tooOld + 1));
}
