import { parseRecord } from '../../shared/api/json_record';
import type { Team } from '../../shared/api/team_records';
import type { PageStorage } from '../stores/page_storage';
import { type GroupState, leadOf } from './group_state';

const STORAGE_KEY = 'tessarin.work.conversation.v1';

/** Which conversation with the lead each group shows; it outlives the window. */
export function createLeadChoice(state: GroupState, storage: PageStorage) {
  const read = () => parseRecord(storage.read(STORAGE_KEY) ?? '') ?? {};
  const conversationOverrideKey = (team: Team | null): string | null => {
    const lead = leadOf(team);
    return team && lead ? `${team.id}:${lead.id}` : null;
  };

  return {
    readConversationOverride(team = state.team): string | null {
      const key = conversationOverrideKey(team);
      const sessionId = key && read()[key];
      return typeof sessionId === 'string' && sessionId !== '' ? sessionId : null;
    },

    writeConversationOverride(sessionId: string): void {
      const key = conversationOverrideKey(state.team);
      if (key) storage.write(STORAGE_KEY, JSON.stringify({ ...read(), [key]: sessionId }));
    },

    forgetTeam(teamId: string): void {
      const choices = Object.entries(read());
      const kept = choices.filter(([key]) => !key.startsWith(`${teamId}:`));
      if (kept.length < choices.length) storage.write(STORAGE_KEY, JSON.stringify(Object.fromEntries(kept)));
    },
  };
}

export type LeadChoice = ReturnType<typeof createLeadChoice>;
