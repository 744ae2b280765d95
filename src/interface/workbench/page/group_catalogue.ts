import { atom, computed, readonlyType } from 'nanostores';
import type { Team } from '../../../shared/api/team_records';
import { invalidateTeamListCache, listTeams } from '../../data/team_operations';
import { describeReadFailure } from '../../design/notify';
import type { Experts } from '../../groups/member_names';
import { createReadRepeats } from '../../stores/read_repeats';
import { keepSameItems } from '../../stores/share_unchanged';
import {
  getCachedExperts,
  getCachedTeams,
  loadExperts,
  setCachedTeams,
} from '../../stores/space_catalog_cache';

const REFRESH_DELAY_MS = 600;
const PROJECT_GROUPS = { zh: '项目组', en: 'the project groups' };

/** The project groups of a space, and its experts for their names. */
export function createGroupCatalogue(spaceId: string) {
  const teams = atom<readonly Team[]>(getCachedTeams(spaceId) ?? []);
  const experts = atom<Experts>(getCachedExperts(spaceId) ?? {});
  /** The daemon has told the groups at least once. */
  const isLoaded = atom(false);
  const error = atom('');
  const isLoading = computed(
    [teams, isLoaded, error],
    (known, isKnown, failure) => known.length === 0 && !isKnown && !failure,
  );
  const repeats = createReadRepeats(teams, read);
  const expertRepeats = createReadRepeats(experts, readExperts);
  let reading: Promise<void> | null = null;
  /** The list has changed since its reading began. */
  let isOutdated = false;
  let isStopped = false;
  let refreshTimer: ReturnType<typeof setTimeout> | undefined;

  function setTeams(list: readonly Team[]): void {
    setCachedTeams(spaceId, [...list]);
    teams.set(keepSameItems(teams.get(), list));
  }

  async function readLatest(): Promise<void> {
    try {
      let list: readonly Team[];
      do {
        isOutdated = false;
        // Others may have read the list a moment before the change.
        invalidateTeamListCache();
        list = await listTeams(spaceId);
      } while (isOutdated && !isStopped);
      if (isStopped) return;
      repeats.end();
      setTeams(list);
      isLoaded.set(true);
      error.set('');
    } catch (failure) {
      repeats.noteFailure();
      error.set(describeReadFailure(PROJECT_GROUPS, failure));
    } finally {
      reading = null;
    }
  }

  /** Resolves once the list is as new as this call. */
  function read(): Promise<void> {
    isOutdated = true;
    reading ??= readLatest();
    return reading;
  }

  async function readExperts(): Promise<void> {
    await loadExperts(spaceId);
    const known = getCachedExperts(spaceId);
    if (known) expertRepeats.end();
    else expertRepeats.noteFailure();
    experts.set(known ?? {});
  }

  return {
    teams: readonlyType(teams),
    experts: readonlyType(experts),
    isLoading,
    isLoaded: readonlyType(isLoaded),
    error: readonlyType(error),
    read,

    /** The user doesn't want to wait until it is read again by itself. */
    retry(): void {
      error.set('');
      void read();
    },

    findTeam: (teamId: string | null): Team | undefined => teams.get().find(({ id }) => id === teamId),

    /** Reads the list a moment later, since changes seldom come alone. */
    scheduleRead(): void {
      clearTimeout(refreshTimer);
      refreshTimer = setTimeout(read, REFRESH_DELAY_MS);
    },

    /** Takes a newer record of a group, or a new group. */
    putTeam(team: Team): void {
      isOutdated = true;
      const list = teams.get();
      const index = list.findIndex(({ id }) => id === team.id);
      setTeams(index < 0 ? [...list, team] : list.with(index, team));
    },

    removeTeam(teamId: string): void {
      isOutdated = true;
      setTeams(teams.get().filter(({ id }) => id !== teamId));
    },

    /** Begins to read; the answer ends that. */
    start(): () => void {
      isStopped = false;
      void read();
      void readExperts();
      return () => {
        isStopped = true;
        clearTimeout(refreshTimer);
      };
    },
  };
}

export type GroupCatalogue = ReturnType<typeof createGroupCatalogue>;
