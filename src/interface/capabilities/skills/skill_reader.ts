/*
 * Reads a skill's file from the daemon and publishes loading, failure and text in one store. Each
 * read tries the skill's possible names in turn until one answers, and only the newest read may
 * write its result. Failures never reject the read: they end up as a text in the state.
 */
import { atom, readonlyType } from 'nanostores';
import type { SkillDetail } from '../../../shared/api/extension_records';
import { getSkillDetail } from '../../data/extension_operations';
import { describeReadFailure } from '../../design/notify';
import type { CapabilityItem } from '../../providers/capability_item';
import { normalizeCapabilityRef } from '../../providers/capability_refs';
import { createRuns } from '../../stores/latest_run';
import { workspaceStore } from '../../stores/workspace_store';
import { getCapabilityTexts } from '../capability_texts';

export interface SkillReaderState {
  isLoading: boolean;
  error: string | null;
  content: string;
}

interface SkillReaderSurroundings {
  getActiveSpaceId(): string | null;
  getSkillDetail(skillId: string, spaceId: string): Promise<SkillDetail>;
}

/** "@scope/package/name", as daemons name what they have mounted. */
const toPath = (reference: string): string => reference.replace(/^(@[^.]+)\.([^:]+):/, '$1/$2/');

/** The file of the skill on show; only the one asked for last counts. */
export function createSkillReader({ getActiveSpaceId, getSkillDetail }: SkillReaderSurroundings) {
  const state = atom<SkillReaderState>({ isLoading: false, error: null, content: '' });
  const startRun = createRuns();

  /** The daemon may know the skill by any of its names. */
  async function find({ id, extensionPackage }: CapabilityItem): Promise<string> {
    const texts = getCapabilityTexts();
    const spaceId = getActiveSpaceId();
    // Inside an async function this is a rejection, so the reader's failure handler words it like
    // any other.
    if (!spaceId) throw new Error(texts.noSpaceForSkill);
    const reference = normalizeCapabilityRef(id, extensionPackage);
    // Thrown as it is only when no name was left to try.
    let failure: unknown = new Error(texts.skillFailed);
    for (const name of new Set([id, toPath(reference), reference].filter(Boolean))) {
      try {
        return (await getSkillDetail(name, spaceId)).content ?? '';
      } catch (error) {
        // A later failure replaces an earlier one, so the user sees that of the last name.
        failure = error;
      }
    }
    throw failure;
  }

  return {
    state: readonlyType(state),

    async read(skill: CapabilityItem): Promise<void> {
      const isLatest = startRun();
      // The old text goes at once, or it would stand under the new skill's title.
      state.set({ isLoading: true, error: null, content: '' });
      const result = await find(skill).then(
        (content) => ({ content, error: null }),
        (error) => ({ content: '', error: describeReadFailure({ zh: '技能', en: 'the skill' }, error) }),
      );
      // A read that was overtaken ends here without a trace, whether it succeeded or failed.
      if (isLatest()) state.set({ isLoading: false, ...result });
    },
  };
}

export const createSpaceSkillReader = () =>
  createSkillReader({ getActiveSpaceId: workspaceStore.getActiveSpaceId, getSkillDetail });
