import { atom, computed, readonlyType } from 'nanostores';
import type { Team } from '../../../shared/api/team_records';
import type { Experts } from '../../groups/member_names';
import { createReadRepeats } from '../../stores/read_repeats';
import { getCachedExperts, loadExperts } from '../../stores/space_catalog_cache';
import { spaceTeams } from '../../stores/space_lists';

const REFRESH_DELAY_MS = 600;
const NONE: readonly Team[] = [];

/** The project groups of a space, and its experts for their names. */
export function createGroupCatalogue(spaceId: string) {
  const list = spaceTeams(spaceId);
  const teams = computed(list.known, ({ value }) => value ?? NONE);
  const experts = atom<Experts>(getCachedExperts(spaceId) ?? {});
  const expertRepeats = createReadRepeats(experts, readExperts);
  let refreshTimer: ReturnType<typeof setTimeout> | undefined;

  async function readExperts(): Promise<void> {
    await loadExperts(spaceId);
    const known = getCachedExperts(spaceId);
    if (known) expertRepeats.end();
    else expertRepeats.noteFailure();
    experts.set(known ?? {});
  }

  return {
    teams,
    experts: readonlyType(experts),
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

    /** Begins to read; the answer ends that. */
    start(): () => void {
      void readExperts();
      return () => clearTimeout(refreshTimer);
    },
  };
}

export type GroupCatalogue = ReturnType<typeof createGroupCatalogue>;
