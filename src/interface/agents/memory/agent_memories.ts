/*
 * Holds what can be shown of one agent's memory: the list as last read, and how the latest save
 * went. Two sources feed one computed `state`, a live read that fetches and describes the memories
 * and the `saving` atom. A save writes through the client and then reads the list again, so what
 * is shown comes from that read and not from the text that was sent.
 */
import { atom, computed } from 'nanostores';
import type { AgentMemoryTier } from '../../../shared/api/agent_records';
import type { listAgentMemories, saveAgentMemory } from '../../data/agent_operations';
import { formatErrorMessage } from '../../design/notify';
import { createLiveRead } from '../../stores/live_read';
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
  const memories = createLiveRead(
    { zh: '记忆', en: 'the memories' },
    async (): Promise<readonly ShownMemory[]> =>
      (await client.listAgentMemories(agentId, spaceId)).map(describeMemory),
  );
  // Kept apart from the live read, whose own failure arrives as `cause`. In `state` this error
  // goes before that one.
  const saving = atom<Pick<MemoriesState, 'isSaving' | 'error'>>({ isSaving: false, error: null });

  return {
    state: computed(
      [memories.live, saving],
      ({ value, cause, isAwaited }, { isSaving, error }): MemoriesState => ({
        memories: value,
        isLoading: isAwaited,
        isSaving,
        error: error ?? (cause ? formatErrorMessage(cause) : null),
      }),
    ),

    /** The agent may have tidied up. */
    read: memories.read,

    load(): Promise<void> {
      // A save error left here would go on hiding how the retry went, since it goes before the
      // read's.
      saving.set({ ...saving.get(), error: null });
      return memories.retry();
    },

    /** Writes a new memory, or another text for one that there is. Answers whether that worked. */
    async save(tier: AgentMemoryTier, content: string, id?: string): Promise<boolean> {
      saving.set({ isSaving: true, error: null });
      try {
        await client.saveAgentMemory({ agentId, spaceId, tier, content, ...(id !== undefined && { id }) });
        // Still part of the save: `isSaving` stays true until the list has been read again.
        await memories.read();
        saving.set({ isSaving: false, error: null });
        return true;
      } catch (error) {
        saving.set({ isSaving: false, error: formatErrorMessage(error) });
        return false;
      }
    },
  };
}
