import { parseRecord } from '../../shared/api/json_record';
import type { Team } from '../../shared/api/team_records';
import type { PageStorage } from '../stores/page_storage';
import { leadOf } from './group_state';

const STORAGE_KEY = 'tessarin.work.conversation.v1';
/** Marks a conversation that the user has opened and not used yet. */
const NEW = ':new';

/** Which conversation with the lead each group shows; it outlives the window. */
export function createLeadChoice(storage: PageStorage) {
  const read = () => parseRecord(storage.read(STORAGE_KEY) ?? '') ?? {};
  const change = (changes: object) => storage.write(STORAGE_KEY, JSON.stringify({ ...read(), ...changes }));
  const keyOf = (team: Team) => `${team.id}:${leadOf(team)?.id}`;

  function find(key: string): string | undefined {
    const sessionId = read()[key];
    return typeof sessionId === 'string' && sessionId !== '' ? sessionId : undefined;
  }

  return {
    find: (team: Team): string | undefined => find(keyOf(team)),

    /** Nothing was sent to the chosen conversation since the user has opened it. */
    isNew: (team: Team): boolean =>
      find(keyOf(team) + NEW) !== undefined && find(keyOf(team) + NEW) === find(keyOf(team)),

    choose(team: Team, sessionId: string, isNew = false): void {
      const key = keyOf(team);
      if (find(key) === sessionId && !isNew && find(key + NEW) === undefined) return;
      change({ [key]: sessionId, [key + NEW]: isNew ? sessionId : undefined });
    },

    forgetTeam(teamId: string): void {
      const choices = Object.entries(read());
      const kept = choices.filter(([key]) => !key.startsWith(`${teamId}:`));
      if (kept.length < choices.length) storage.write(STORAGE_KEY, JSON.stringify(Object.fromEntries(kept)));
    },
  };
}

export type LeadChoice = ReturnType<typeof createLeadChoice>;
