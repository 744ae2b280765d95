import type { Team, TeamAgentSession } from '../../../shared/api/team_records';

/** Whose a session is: a member's of a project group. */
export interface SessionSeat {
  teamId: string;
  /** None where the daemon doesn't say; the group's lead then. */
  memberId?: string;
}

interface SeatSources {
  /** The groups as they are now. */
  readTeams(): Promise<readonly Team[]>;
  listSessions(teamId: string): Promise<readonly TeamAgentSession[]>;
}

/** Finds whose the sessions are in which the groups are at work, also those of jobs and connectors that no screen shows. */
export function createSessionSeats({ readTeams, listSessions }: SeatSources) {
  const seats = new Map<string, SessionSeat>();
  let reading: Promise<void> | null = null;

  async function readBusyGroups(): Promise<void> {
    const busy = (await readTeams()).filter(({ busyMemberCount = 0 }) => busyMemberCount > 0);
    const lists = await Promise.all(busy.map(({ id }) => listSessions(id).catch(() => [])));
    for (const [index, { id: teamId }] of busy.entries()) {
      for (const { sessionId, memberId } of lists[index] ?? []) seats.set(sessionId, { teamId, memberId });
    }
  }

  function read(): Promise<void> {
    reading ??= readBusyGroups().finally(() => {
      reading = null;
    });
    return reading;
  }

  return {
    seatOf: (sessionId: string): SessionSeat | undefined => seats.get(sessionId),

    /** Resolves once it is known whether the session is a group's. */
    async lookFor(sessionId: string): Promise<void> {
      // What was under way may have begun before the session did.
      await reading;
      if (!seats.has(sessionId)) await read();
    },
  };
}
