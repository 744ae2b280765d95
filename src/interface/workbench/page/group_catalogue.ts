import { computed } from 'nanostores';
import type { Team } from '../../../shared/api/team_records';
import { getTeam } from '../../data/team_operations';
import { spaceTeams } from '../../stores/space_lists';
import { spaceExperts } from '../../stores/space_settings_store';

const REFRESH_DELAY_MS = 600;
const NONE: readonly Team[] = [];

/** The project groups of a space, and its experts for their names. */
export function createGroupCatalogue(spaceId: string) {
  const list = spaceTeams(spaceId);
  const teams = computed(list.known, ({ value }) => value ?? NONE);
  /** By group; without one, for all of them. */
  const timers = new Map<string | undefined, ReturnType<typeof setTimeout>>();
  /** Whether it is still there, the list tells. */
  const readTeam = (teamId: string): Promise<void> => getTeam(spaceId, teamId).then(list.put, () => {});

  return {
    teams,
    experts: spaceExperts,
    isLoading: computed(list.known, ({ value, error }) => !value && !error),
    isLoaded: computed(list.known, ({ value }) => value !== null),
    error: computed(list.known, ({ error }) => error ?? ''),
    read: list.read,
    readTeam,
    retry: list.retry,
    putTeam: list.put,
    removeTeam: list.remove,
    findTeam: (teamId: string | null): Team | undefined => teams.get().find(({ id }) => id === teamId),

    /** Reads the group a moment later, since changes seldom come alone; without one, all of them. */
    scheduleRead(teamId?: string): void {
      clearTimeout(timers.get(teamId));
      const read = () => (teamId ? readTeam(teamId) : list.read());
      timers.set(teamId, setTimeout(read, REFRESH_DELAY_MS));
    },

    stop(): void {
      for (const timer of timers.values()) clearTimeout(timer);
    },
  };
}

export type GroupCatalogue = ReturnType<typeof createGroupCatalogue>;
