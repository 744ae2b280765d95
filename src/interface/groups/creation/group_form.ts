import { map, readonlyType } from 'nanostores';
import type { TeamCreateInput } from '../../../shared/api/team_records';
import { formatErrorMessage } from '../../design/notify';
import { changerOf } from '../../stores/change_state';
import { exactFolder } from '../exact_folder';
import { getCreationTexts } from './creation_texts';

export const MAX_GROUP_TITLE_LENGTH = 120;

type NewGroup = Pick<TeamCreateInput, 'title' | 'description' | 'assetFolder'>;

interface GroupFormState extends NewGroup {
  error: string;
  /** The error is about the folder. */
  isFolderWrong: boolean;
  isSubmitting: boolean;
}

interface GroupFormSurroundings {
  /** Null when the user chose none. */
  chooseProjectDirectory(): Promise<string | null>;
  isDirectory(path: string): Promise<boolean>;
}

const buildTeamCreateInput = (title: string, description = '', assetFolder = ''): NewGroup => ({
  title: title.trim(),
  description: description.trim(),
  assetFolder,
});

const EMPTY: GroupFormState = {
  title: '',
  description: '',
  assetFolder: '',
  error: '',
  isFolderWrong: false,
  isSubmitting: false,
};

/** The form for a new project group. */
export function createGroupForm({ chooseProjectDirectory, isDirectory }: GroupFormSurroundings) {
  const state = map(EMPTY);
  const change = changerOf(state);
  const isComplete = () => state.get().title.trim() !== '' && state.get().assetFolder.trim() !== '';

  return {
    state: readonlyType(state),
    isComplete,
    reset: () => state.set(EMPTY),
    setTitle: (title: string) => change({ title, error: '' }),
    setDescription: (description: string) => state.setKey('description', description),
    setAssetFolder: (assetFolder: string) => change({ assetFolder, error: '', isFolderWrong: false }),

    async pickFolder(): Promise<void> {
      if (state.get().isSubmitting) return;
      change({ error: '', isFolderWrong: false });
      try {
        const path = await chooseProjectDirectory();
        if (path && !state.get().isSubmitting) state.setKey('assetFolder', path);
      } catch (error) {
        state.setKey('error', formatErrorMessage(error));
      }
    },

    /** Answers whether the group was created; otherwise the form says why and keeps what was entered. */
    async submit(onCreate: (input: NewGroup) => Promise<void>): Promise<boolean> {
      const { title, description, assetFolder, isSubmitting } = state.get();
      if (isSubmitting) return false;
      const texts = getCreationTexts();
      if (!isComplete()) {
        state.setKey('error', title.trim() ? texts.folderMissing : texts.nameMissing);
        return false;
      }
      change({ error: '', isFolderWrong: false, isSubmitting: true });
      try {
        const input = buildTeamCreateInput(title, description, await exactFolder(assetFolder, isDirectory));
        if (await isDirectory(input.assetFolder)) {
          await onCreate(input);
          return true;
        }
        change({ error: texts.folderNotThere, isFolderWrong: true });
      } catch (error) {
        state.setKey('error', formatErrorMessage(error));
      } finally {
        state.setKey('isSubmitting', false);
      }
      return false;
    },
  };
}
