import type { Team } from '../../../shared/api/team_records';
import type { SessionLists } from '../../team_store/session_lists';

interface SeatSources {
  /** The groups as they are now; null when they can't be read. */
  readTeams(): Promise<readonly Team[] | null>;
  lists: SessionLists;
}

/**
 * Finds whose a session is that no list names yet: groups are at work in it. Answers whether that is known by now. With its
 * next turn it is looked for anew, since a short one is over before anybody has seen who was at work.
 */
export function createSeatSearch({ readTeams, lists }: SeatSources): (sessionId: string) => Promise<boolean> {
  let reading: Promise<boolean> | null = null;

  /** Answers whether all of them could be read. */
  async function readBusyGroups(): Promise<boolean> {
    const teams = await readTeams();
    const busy = (teams ?? []).filter(({ busyMemberCount = 0 }) => busyMemberCount > 0);
    const sessions = busy.map(({ id }) => lists.of(id));
    await Promise.all(sessions.map(({ read }) => read()));
    return teams !== null && sessions.every(({ known }) => known.get().cause === null);
  }

  return async (sessionId) => {
    // The reading under way may have begun before the session did.
    await reading;
    if (lists.seatOf(sessionId)) return true;
    reading ??= readBusyGroups().finally(() => {
      reading = null;
    });
    return reading;
  };
}
