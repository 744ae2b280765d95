import { atom, readonlyType } from 'nanostores';
import type { AgentMemoryTier } from '../../../shared/api/agent_records';
import type { listAgentMemories, saveAgentMemory } from '../../data/agent_operations';
import { formatErrorMessage } from '../../design/notify';
import { changerOf } from '../../stores/change_state';
import { createRuns } from '../../stores/latest_run';
import { createReadRepeats } from '../../stores/read_repeats';
import { describeMemory, type ShownMemory } from './memory_entries';

interface MemoriesClient {
  listAgentMemories: typeof listAgentMemories;
  saveAgentMemory: typeof saveAgentMemory;
}

interface MemoriesState {
  /** None before they are read. */
  memories: readonly ShownMemory[] | null;
  isLoading: boolean;
  isSaving: boolean;
  error: string | null;
}

/** The long-term memory of one agent. */
export function createAgentMemories(client: MemoriesClient, agentId: string, spaceId: string) {
  const state = atom<MemoriesState>({ memories: null, isLoading: false, isSaving: false, error: null });
  const change = changerOf(state);
  const startLoad = createRuns();

  /** What was told of the last failed read: that something wasn't saved stays. */
  let unreadError = '';
  const repeats = createReadRepeats(state, () => load({ isQuiet: true }));

  async function load({ isQuiet = false } = {}): Promise<void> {
    const isLatest = startLoad();
    if (!isQuiet) change({ isLoading: true, error: null });
    try {
      const memories = await client.listAgentMemories(agentId, spaceId);
      if (!isLatest()) return;
      repeats.end();
      if (state.get().error === unreadError) change({ error: null });
      change({ memories: memories.map(describeMemory), isLoading: false });
    } catch (error) {
      if (!isLatest()) return;
      repeats.noteFailure();
      unreadError = formatErrorMessage(error);
      change({ isLoading: false, error: unreadError });
    }
  }

  return {
    state: readonlyType(state),
    load: () => load(),
    /** Without holding up the buttons: the click that brings the window forward may be meant for one. */
    reread: () => load({ isQuiet: true }),

    /** Writes a new memory, or another text for one that there is. Answers whether that worked. */
    async save(tier: AgentMemoryTier, content: string, id?: string): Promise<boolean> {
      change({ isSaving: true, error: null });
      try {
        await client.saveAgentMemory({ agentId, spaceId, tier, content, ...(id !== undefined && { id }) });
        await load();
        return true;
      } catch (error) {
        change({ error: formatErrorMessage(error) });
        return false;
      } finally {
        change({ isSaving: false });
      }
    },
  };
}
