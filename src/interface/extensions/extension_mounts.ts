/*
 * Keeps in an atom what one space has mounted of one extension, and the skill texts opened from
 * it. Both load and clear start a new run that resets the state and silences the writer of the run
 * before. Skill texts are read from the space of the last load, so load has to come first.
 */
import { atom, readonlyType } from 'nanostores';
import type { SpaceCapabilitiesAnswer } from '../../shared/api/capability_records';
import type { SkillDetail } from '../../shared/api/extension_records';
import { getSpaceCapabilities } from '../data/capability_operations';
import { getSkillDetail } from '../data/extension_operations';
import { formatErrorMessage } from '../design/notify';
import { changerOf } from '../stores/change_state';
import { createRuns } from '../stores/latest_run';
import { collectRuntimeMounts, type ExtensionRuntimeMount } from './capability_summary';

type SkillBodyState =
  { phase: 'loading' } | { phase: 'ready'; content: string } | { phase: 'error'; error: string };

interface ExtensionMountsState {
  mounts: readonly ExtensionRuntimeMount[];
  isLoading: boolean;
  error: string | null;
  /** By skill id. */
  skillBodies: Readonly<Record<string, SkillBodyState | undefined>>;
}

interface ExtensionMountsClient {
  getSpaceCapabilities(input: { spaceId: string }): Promise<SpaceCapabilitiesAnswer>;
  getSkillDetail(skillId: string, spaceId: string): Promise<SkillDetail>;
}

const NOTHING: ExtensionMountsState = { mounts: [], isLoading: false, error: null, skillBodies: {} };

/** The capabilities that a space has really mounted of one extension. A late answer for another one is dropped. */
function createExtensionMounts(client: ExtensionMountsClient) {
  const state = atom(NOTHING);
  const change = changerOf(state);
  // Set by load and left as it is by clear.
  let spaceId = '';
  const startRun = createRuns();

  /** Answers a writer that works as long as the same mounts are on show. */
  function startOver(first: Partial<ExtensionMountsState>) {
    const isLatest = startRun();
    // Replaces the whole state, so old mounts, errors and skill texts go together.
    state.set({ ...NOTHING, ...first });
    return (changes: Partial<ExtensionMountsState>) => {
      if (isLatest()) change(changes);
    };
  }

  function setSkillBody(skillId: string, body: SkillBodyState | undefined): void {
    // Copies the record, so the texts of other skills stay and the shared NOTHING isn't changed.
    const { skillBodies } = state.get();
    change({ skillBodies: { ...skillBodies, [skillId]: body } });
  }

  return {
    state: readonlyType(state),

    // The writer is thrown away; starting the run is what matters.
    clear: () => void startOver({}),

    async load(bundleId: string, fromSpaceId: string): Promise<void> {
      spaceId = fromSpaceId;
      const write = startOver({ isLoading: true });
      try {
        const { snapshot } = await client.getSpaceCapabilities({ spaceId });
        write({ mounts: collectRuntimeMounts(snapshot, bundleId), isLoading: false });
      } catch (error) {
        // The mounts are empty here, since the reset came before the request.
        write({ error: formatErrorMessage(error), isLoading: false });
      }
    },

    async loadSkillBody(skillId: string): Promise<void> {
      // A new object for each request, as its identity tells the requests apart: after show, hide
      // and show again, the first answer finds the second object and is dropped.
      const loading: SkillBodyState = { phase: 'loading' };
      setSkillBody(skillId, loading);
      // A failure becomes a body too, so a refused request doesn't reject loadSkillBody.
      const body = await client.getSkillDetail(skillId, spaceId).then(
        ({ content = '' }): SkillBodyState => ({ phase: 'ready', content }),
        (error): SkillBodyState => ({ phase: 'error', error: formatErrorMessage(error) }),
      );
      // Otherwise it was hidden or asked for again, or something else is on show.
      if (state.get().skillBodies[skillId] === loading) setSkillBody(skillId, body);
    },

    hideSkillBody: (skillId: string) => setSkillBody(skillId, undefined),
  };
}

export type ExtensionMounts = ReturnType<typeof createExtensionMounts>;

export const createSpaceExtensionMounts = (): ExtensionMounts =>
  createExtensionMounts({ getSpaceCapabilities, getSkillDetail });
