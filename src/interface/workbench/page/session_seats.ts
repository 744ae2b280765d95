import type { Team, TeamAgentSession } from '../../../shared/api/team_records';

/** Whose a session is: a member's of a project group. */
export interface SessionSeat {
  teamId: string;
  /** None where the daemon doesn't say; the group's lead then. */
  memberId?: string;
}

interface SeatSources {
  /** The groups as they are now; null when they can't be read. */
  readTeams(): Promise<readonly Team[] | null>;
  listSessions(teamId: string): Promise<readonly TeamAgentSession[]>;
}

/** Finds whose the sessions are in which the groups are at work, also those of jobs and connectors that no screen shows. */
export function createSessionSeats({ readTeams, listSessions }: SeatSources) {
  const seats = new Map<string, SessionSeat>();
  let reading: Promise<boolean> | null = null;

  /** Answers whether all of them could be read. */
  async function readBusyGroups(): Promise<boolean> {
    const teams = await readTeams();
    const busy = (teams ?? []).filter(({ busyMemberCount = 0 }) => busyMemberCount > 0);
    const lists = await Promise.all(busy.map(({ id }) => listSessions(id).catch(() => null)));
    for (const [index, { id: teamId }] of busy.entries()) {
      for (const { sessionId, memberId } of lists[index] ?? []) seats.set(sessionId, { teamId, memberId });
    }
    return teams !== null && !lists.includes(null);
  }

  function read(): Promise<boolean> {
    reading ??= readBusyGroups().finally(() => {
      reading = null;
    });
    return reading;
  }

  return {
    seatOf: (sessionId: string): SessionSeat | undefined => seats.get(sessionId),

    /** Answers whether it is known by now if the session is a group's. */
    async lookFor(sessionId: string): Promise<boolean> {
      // What was under way may have begun before the session did.
      await reading;
      return seats.has(sessionId) || read();
    },
  };
}
