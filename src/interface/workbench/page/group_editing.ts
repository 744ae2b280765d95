import { atom, readonlyType } from 'nanostores';
import type { Team, TeamCreateInput } from '../../../shared/api/team_records';
import { createTeam, updateTeam } from '../../data/team_operations';
import { formatErrorMessage } from '../../design/notify';
import { getWorkTexts } from '../../groups/work_texts';
import type { GroupCatalogue } from './group_catalogue';

interface GroupRename {
  teamId: string;
  title: string;
  isSaving: boolean;
}

function withFolder(team: Team | undefined): Team {
  if (!team?.assetFolder?.trim()) throw new Error(getWorkTexts().noFolderAnswered);
  return team;
}

/** New groups and new names. */
export function createGroupEditing(spaceId: string, catalogue: GroupCatalogue) {
  const rename = atom<GroupRename | null>(null);
  const error = atom('');

  return {
    rename: readonlyType(rename),
    error,

    beginRename: ({ id, title = '' }: Team) => rename.set({ teamId: id, title, isSaving: false }),
    cancelRename: () => rename.set(null),
    setRenameDraft(title: string): void {
      const known = rename.get();
      if (known) rename.set({ ...known, title });
    },

    async saveRename(): Promise<void> {
      const edited = rename.get();
      if (!edited || edited.isSaving) return;
      const { teamId } = edited;
      const title = edited.title.trim();
      if (!title) {
        error.set(getWorkTexts().nameMissing);
        return;
      }
      const isStillEdited = () => rename.get()?.teamId === teamId;
      rename.set({ ...edited, isSaving: true });
      error.set('');
      try {
        const team = await updateTeam({ spaceId, teamId, title });
        if (!team?.members) throw new Error(getWorkTexts().noGroupAnswered);
        catalogue.putTeam(team);
        if (isStillEdited()) rename.set(null);
      } catch (failure) {
        error.set(formatErrorMessage(failure));
        if (isStillEdited()) rename.set(edited);
      }
    },

    /** Rejects with what the dialog shows. */
    async createGroup(input: Omit<TeamCreateInput, 'spaceId'>): Promise<Team> {
      const team = withFolder(await createTeam({ ...input, spaceId }));
      catalogue.putTeam(team);
      return team;
    },
  };
}
