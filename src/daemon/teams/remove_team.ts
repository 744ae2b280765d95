import type { SessionRecord } from '../sessions/session_records';
import type { SessionStore } from '../sessions/session_store';
import { followUp } from '../state/follow_up';
import type { ConnectorStore } from './connector_store';
import type { KnowledgeStore } from './knowledge_store';
import { removeConversations } from './remove_conversations';
import type { ScheduleService } from './schedule_service';
import type { TeamSessions } from './team_sessions';
import type { StoredTeam, TeamStore } from './team_store';

export interface RemovedTeamParts {
  connectors: ConnectorStore;
  knowledge: KnowledgeStore;
  removeSessions(sessions: readonly SessionRecord[]): void;
  schedules: ScheduleService;
  sessions: SessionStore;
  teams: TeamStore;
  teamSessions: TeamSessions;
  triggers: { forget(team: StoredTeam): void };
}

/** Removes all that belongs to a deleted group, its record last. */
export async function removeTeam(daemon: RemovedTeamParts, team: StoredTeam): Promise<void> {
  const { schedules, connectors, knowledge, triggers, sessions, teamSessions, teams } = daemon;
  await teamSessions.endWork(team);
  for (const part of [schedules, connectors, knowledge, triggers]) followUp(() => part.forget(team));
  // Only a conversation leads to what was said there before it was cleared, so that goes first.
  await removeConversations(daemon, sessions.withEarlier(teamSessions.sessionsOf(team)).reverse());
  teamSessions.forget(team);
  teams.remove(team);
}
