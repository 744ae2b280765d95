import { isRecord, parseRecord } from '../../../shared/api/json_record';
import { isNonBlankText } from '../../../shared/api/json_value';
import type { TeamAgentSession } from '../../../shared/api/team_records';
import {
  type GroupConversation,
  normalizeWorkTab,
  WITH_LEAD,
  type WorkTab,
  type WorkView,
} from '../../groups/work_view';
import type { PageStorage } from '../../stores/page_storage';

const STORAGE_KEY = 'tessarin.work.sessionResume.v1';

/** The group and conversation in which the user has last worked. */
interface SessionResume {
  teamId: string;
  tab: WorkTab;
  conversation: GroupConversation;
}

const isSession = (value: unknown): value is TeamAgentSession =>
  isRecord(value) && isNonBlankText(value.sessionId);

function readConversation(type: unknown, data: unknown): GroupConversation {
  if (type === 'agent' && isNonBlankText(data)) return { type, memberId: data };
  return type === 'session' && isSession(data) ? { type, session: data } : WITH_LEAD;
}

export function createSessionResume(storage: PageStorage) {
  const read = (): SessionResume | null => {
    const { teamId, view, activeDrawerType, activeDrawerData } =
      parseRecord(storage.read(STORAGE_KEY) ?? '') ?? {};
    if (!isNonBlankText(teamId)) return null;
    return {
      teamId,
      tab: normalizeWorkTab(typeof view === 'string' ? view : undefined),
      conversation: readConversation(activeDrawerType, activeDrawerData),
    };
  };

  return {
    read,

    write({ teamId, tab, conversation }: WorkView): void {
      const { type } = conversation;
      const record = {
        teamId,
        view: tab !== 'conversation' ? tab : type === 'agent' ? 'members' : 'member',
        activeDrawerType: type,
        activeDrawerData:
          type === 'agent' ? conversation.memberId : type === 'session' ? conversation.session : null,
      };
      if (teamId) storage.write(STORAGE_KEY, JSON.stringify(record));
    },

    forgetTeam(teamId: string): void {
      if (read()?.teamId === teamId) storage.remove(STORAGE_KEY);
    },
  };
}

export type SessionResumeStore = ReturnType<typeof createSessionResume>;
