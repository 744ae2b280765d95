import type { TeamAgentSession } from '../../shared/api/team_records';
import { listTeamAgentSessions } from '../data/team_operations';
import { createLiveRead, type LiveRead } from '../stores/live_read';

/** Whose a session is: a member's of a project group. */
export interface SessionSeat {
  teamId: string;
  /** None where the daemon doesn't say; the group's lead then. */
  memberId?: string;
}

/** The sessions of each project group, which all who need them share. */
export function createSessionLists(list: (teamId: string) => Promise<readonly TeamAgentSession[]>) {
  const lists = new Map<string, LiveRead<readonly TeamAgentSession[]>>();
  const seats = new Map<string, SessionSeat>();

  const createList = (teamId: string) =>
    createLiveRead({ zh: '会话列表', en: 'the conversations' }, async () => {
      const sessions = await list(teamId);
      for (const { sessionId, memberId } of sessions) seats.set(sessionId, { teamId, memberId });
      return sessions;
    });

  return {
    of(teamId: string): LiveRead<readonly TeamAgentSession[]> {
      const sessions = lists.get(teamId) ?? createList(teamId);
      lists.set(teamId, sessions);
      return sessions;
    },
    /** Also of jobs and connectors that no screen shows. */
    seatOf: (sessionId: string): SessionSeat | undefined => seats.get(sessionId),
  };
}

export type SessionLists = ReturnType<typeof createSessionLists>;

export const sessionLists = createSessionLists(listTeamAgentSessions);
