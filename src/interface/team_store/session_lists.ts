import type { TeamAgentSession, TeamMember } from '../../shared/api/team_records';
import { listTeamAgentSessions } from '../data/team_operations';
import { createLiveRead, type LiveRead } from '../stores/live_read';
import { keepSameItems } from '../stores/share_unchanged';

/** Whose a session is: a member's of a project group. */
export interface SessionSeat {
  teamId: string;
  /** None where the daemon doesn't say; the group's lead then. */
  memberId?: string;
}

/** Whether a session is a conversation with the member. */
export const isMainOf =
  (member: TeamMember) =>
  ({ role, agentId = member.agentId, memberId }: TeamAgentSession): boolean =>
    role === 'main' &&
    agentId === member.agentId &&
    (memberId ? memberId === member.id : member.isLead === true);

/** The sessions of each project group, which all who need them share. */
export function createSessionLists(list: (teamId: string) => Promise<readonly TeamAgentSession[]>) {
  const lists = new Map<string, LiveRead<readonly TeamAgentSession[]>>();
  const seats = new Map<string, SessionSeat>();

  const createList = (teamId: string) =>
    createLiveRead({ zh: '会话列表', en: 'the conversations' }, async () => {
      const sessions = await list(teamId);
      for (const { sessionId, memberId } of sessions) seats.set(sessionId, { teamId, memberId });
      return keepSameItems(lists.get(teamId)?.known.get().value ?? [], sessions);
    });

  function of(teamId: string): LiveRead<readonly TeamAgentSession[]> {
    const sessions = lists.get(teamId) ?? createList(teamId);
    lists.set(teamId, sessions);
    return sessions;
  }

  return {
    of,

    /** The conversation that the member's messages go to now. Rejects when the daemon can't tell. */
    async findMain(teamId: string, member: TeamMember): Promise<string | undefined> {
      const sessions = of(teamId);
      await sessions.read();
      const { value, cause } = sessions.known.get();
      if (cause || !value) throw cause;
      return value.findLast(isMainOf(member))?.sessionId;
    },

    /** Also of jobs and connectors that no screen shows. */
    seatOf: (sessionId: string): SessionSeat | undefined => seats.get(sessionId),
  };
}

export type SessionLists = ReturnType<typeof createSessionLists>;

export const sessionLists = createSessionLists(listTeamAgentSessions);
