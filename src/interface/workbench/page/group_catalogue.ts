import { computed } from 'nanostores';
import type { Team } from '../../../shared/api/team_records';
import { spaceTeams } from '../../stores/space_lists';
import { spaceExperts } from '../../stores/space_settings_store';

const REFRESH_DELAY_MS = 600;
const NONE: readonly Team[] = [];

/** The project groups of a space, and its experts for their names. */
export function createGroupCatalogue(spaceId: string) {
  const list = spaceTeams(spaceId);
  const teams = computed(list.known, ({ value }) => value ?? NONE);
  let refreshTimer: ReturnType<typeof setTimeout> | undefined;

  return {
    teams,
    experts: spaceExperts,
    isLoading: computed(list.known, ({ value, error }) => !value && !error),
    isLoaded: computed(list.known, ({ value }) => value !== null),
    error: computed(list.known, ({ error }) => error ?? ''),
    read: list.read,
    retry: list.retry,
    putTeam: list.put,
    removeTeam: list.remove,
    findTeam: (teamId: string | null): Team | undefined => teams.get().find(({ id }) => id === teamId),

    /** Reads the list a moment later, since changes seldom come alone. */
    scheduleRead(): void {
      clearTimeout(refreshTimer);
      refreshTimer = setTimeout(list.read, REFRESH_DELAY_MS);
    },

    stop: () => clearTimeout(refreshTimer),
  };
}

export type GroupCatalogue = ReturnType<typeof createGroupCatalogue>;
