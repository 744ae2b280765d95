/*
 * Keeps the chosen agent, module tab and session lane in atoms and stores them as one record for
 * the next visit. pick decides when the list of agents is known: a wanted agent first, then one
 * with unread news, then the current one, and last the stored one.
 */
import { atom } from 'nanostores';
import { parseRecord } from '../../shared/api/json_record';
import type { AgentSessionLane, AgentUnreadStore } from '../stores/agent_unread_store';
import type { PageStorage } from '../stores/page_storage';

const RESUME_KEY = 'tessarin.agents.lastResume.v1';

export const MODULE_TABS = ['sessions', 'memory', 'settings'] as const;
export type ModuleTab = (typeof MODULE_TABS)[number];

/**
 * Turns stored or requested text into a tab; a value that isn't in the list gives undefined.
 */
const toModuleTab = (value: unknown): ModuleTab | undefined => MODULE_TABS.find((tab) => tab === value);

interface Wish {
  agentId?: string;
  tab?: string;
}

/** Which agent the screen shows and what of it; where the user left off is remembered. */
export function createAgentSelection(storage: PageStorage, unread: AgentUnreadStore) {
  const agentId = atom('');
  const tab = atom<ModuleTab>('sessions');
  const lane = atom<AgentSessionLane>('reflection');

  function save(): void {
    // With no agent chosen nothing is written, so an empty list of agents doesn't wipe the stored
    // record.
    if (!agentId.get()) return;
    const record = { selectedAgentId: agentId.get(), tab: tab.get(), lane: lane.get() };
    storage.write(RESUME_KEY, JSON.stringify(record));
  }

  function select(nextId: string): void {
    agentId.set(nextId);
    // A lane with something new comes first.
    const unreadLane = (['user', 'reflection'] as const).find((each) => unread.laneUnread(nextId, each));
    // If both lanes have news, 'user' wins because it is searched first. Without news, tab and
    // lane stay as they are.
    if (unreadLane) {
      tab.set('sessions');
      lane.set(unreadLane);
    }
    save();
  }

  return {
    agentId,
    tab,
    lane,
    select,

    setTab(next: ModuleTab): void {
      tab.set(next);
      save();
    },

    setLane(next: AgentSessionLane): void {
      lane.set(next);
      save();
    },

    /** Chooses among the agents that there are: the wanted one, one that has news, or where the user left off. */
    pick(agentIds: readonly string[], wish: Wish = {}): void {
      // A wished id that isn't in the list falls through to the first agent with news.
      const wanted = agentIds.find((id) => id === wish.agentId) ?? agentIds.find(unread.agentUnread);
      const current = agentIds.find((id) => id === agentId.get());
      if (wanted) select(wanted);
      else if (!current) resume(agentIds);
      // Comes after select, which may have switched to the sessions tab, so the wished tab has the
      // last word.
      const wishedTab = toModuleTab(wish.tab);
      if (wishedTab) tab.set(wishedTab);
    },
  };

  function resume(agentIds: readonly string[]): void {
    const last = parseRecord(storage.read(RESUME_KEY) ?? '') ?? {};
    const lastId = agentIds.find((id) => id === last.selectedAgentId);
    if (!lastId) {
      select(agentIds[0] ?? '');
      return;
    }
    // Set directly, not through select, so that the stored tab and lane are restored. Values that
    // aren't known fall back to 'sessions' and 'reflection'.
    agentId.set(lastId);
    tab.set(toModuleTab(last.tab) ?? 'sessions');
    lane.set(last.lane === 'user' ? 'user' : 'reflection');
  }
}
