import { atom, readonlyType } from 'nanostores';
import type { Team } from '../../../shared/api/team_records';
import { invalidateTeamListCache, listTeams } from '../../data/desktop_api';
import { formatErrorMessage } from '../../design/notify';
import {
  getCachedExperts,
  getCachedTeams,
  loadExperts,
  setCachedTeams,
} from '../../stores/space_catalog_cache';
import type { Experts } from '../group_panels';
import { keepSameItems } from '../store/share_unchanged';

const REFRESH_DELAY_MS = 600;

/** The project groups of a space, and its experts for their names. */
export function createGroupCatalogue(spaceId: string) {
  const teams = atom<readonly Team[]>(getCachedTeams(spaceId) ?? []);
  const experts = atom<Experts>(getCachedExperts(spaceId) ?? {});
  const isLoading = atom(teams.get().length === 0);
  /** The daemon has told the groups at least once. */
  const isLoaded = atom(false);
  const error = atom('');
  let readCount = 0;
  let refreshTimer: ReturnType<typeof setTimeout> | undefined;

  function setTeams(list: readonly Team[]): void {
    setCachedTeams(spaceId, [...list]);
    teams.set(keepSameItems(teams.get(), list));
  }

  /** An answer that a later reading or change has overtaken is dropped. */
  async function read(): Promise<void> {
    readCount += 1;
    const own = readCount;
    // Others may have read the list a moment before the change.
    invalidateTeamListCache();
    try {
      const list = await listTeams(spaceId);
      if (own !== readCount) return;
      setTeams(list);
      isLoaded.set(true);
      error.set('');
    } catch (failure) {
      if (own === readCount) error.set(formatErrorMessage(failure));
    }
    if (own === readCount) isLoading.set(false);
  }

  return {
    teams: readonlyType(teams),
    experts: readonlyType(experts),
    isLoading: readonlyType(isLoading),
    isLoaded: readonlyType(isLoaded),
    error: readonlyType(error),
    read,

    findTeam: (teamId: string | null): Team | undefined => teams.get().find(({ id }) => id === teamId),

    /** Reads the list a moment later, since changes seldom come alone. */
    scheduleRead(): void {
      clearTimeout(refreshTimer);
      refreshTimer = setTimeout(read, REFRESH_DELAY_MS);
    },

    /** Takes a newer record of a group, or a new group. */
    putTeam(team: Team): void {
      readCount += 1;
      const list = teams.get();
      const index = list.findIndex(({ id }) => id === team.id);
      setTeams(index < 0 ? [...list, team] : list.with(index, team));
    },

    removeTeam(teamId: string): void {
      readCount += 1;
      setTeams(teams.get().filter(({ id }) => id !== teamId));
    },

    /** Begins to read; the answer ends that. */
    start(): () => void {
      void read();
      void loadExperts(spaceId).then(() => experts.set(getCachedExperts(spaceId) ?? {}));
      return () => {
        readCount += 1;
        clearTimeout(refreshTimer);
      };
    },
  };
}

export type GroupCatalogue = ReturnType<typeof createGroupCatalogue>;
