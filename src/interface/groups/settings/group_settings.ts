/*
 * Holds the settings of one group in a nanostores map: the last copy from the service, the user's
 * drafts beside it, and the messages, busy mark and undo around them. A confirmed change waits in
 * one promise queue and runs through `write`, and the service's answer goes through `adopt` into
 * `sync`, which merges it without overwriting what is being edited. `recordSave` comes after that
 * merge, because it reads the saved value from the merged copy. `openGroupSettings` holds the
 * store of the latest group at module level and has unsaved duties and folder texts kept outside
 * it.
 */
import { map, readonlyType } from 'nanostores';
import type { Team, TeamMemberReference, TeamUpdateInput } from '../../../shared/api/team_records';
import { chooseProjectDirectory, isDirectory } from '../../data/project_operations';
import { stableStringify } from '../../data/shared_reads';
import {
  addTeamMember,
  deleteTeam,
  getTeam,
  removeTeamMember,
  setTeamLead,
  updateTeam,
} from '../../data/team_operations';
import { formatErrorMessage } from '../../design/notify';
import { changerOf } from '../../stores/change_state';
import { createRuns } from '../../stores/latest_run';
import { unsavedTexts } from '../../stores/unsaved_texts';
import { exactFolder } from '../exact_folder';
import type { MemberCandidate } from './roster';
import { getSettingsTexts } from './settings_texts';
import { teamSettingsEqual } from './team_settings_equal';

/**
 * Counted from the latest notice, because `showNotice` restarts the timer.
 */
export const SAVED_NOTICE_MS = 2800;

/**
 * What the settings need from outside. An answer that reaches `adopt` must be a whole group with
 * `members`, since it replaces the last copy.
 */
export interface GroupSettingsClient {
  getTeam(spaceId: string, teamId: string): Promise<Team>;
  updateTeam(input: TeamUpdateInput): Promise<Team>;
  setTeamLead(input: TeamMemberReference): Promise<Team>;
  /**
   * The answer isn't typed as a group, so `addMember` reads the group again afterwards.
   */
  addTeamMember(
    input: TeamUpdateInput & Record<'title' | 'description' | 'agentId', string>,
  ): Promise<unknown>;
  removeTeamMember(input: TeamMemberReference): Promise<Team>;
  /**
   * A resolved request isn't yet a success: without a true `deleted` it is treated as a failure.
   */
  deleteTeam(input: { spaceId: string; teamId: string }): Promise<{ deleted?: boolean; teamId?: string }>;
  /** Null when the user chose none. */
  chooseProjectDirectory(): Promise<string | null>;
  isDirectory(path: string): Promise<boolean>;
}

/**
 * The values as the form shows them. `draftOf` fills the gaps, so that a draft and a service copy
 * can be compared with `===`.
 */
interface TeamMetadataDraft {
  title: string;
  description: string;
  enabled: boolean;
}

interface MemberDraft {
  title: string;
  description: string;
}

/**
 * How to take back one change. `valueIn` picks out just the value that was changed, so that a
 * change to another setting doesn't end the undo.
 */
interface SettingsUndo {
  label: string;
  /** The changed value in the group's record. */
  valueIn(team: Team): unknown;
  undo(): Promise<unknown>;
}

interface SettingsUndoEntry extends SettingsUndo {
  /** As the change has left it: once somebody else has changed it again, there is nothing of one's own to undo. */
  written: string;
}

/** Whether the typed folder exists; null before anybody has looked. */
export type FolderFinding = boolean | 'unknown' | null;

/**
 * A field counts as edited when its draft differs from the value in `server`. There is no separate
 * flag, so whoever replaces `server` has to carry the unedited drafts along, as `sync` does.
 */
interface GroupSettingsState {
  /** The last copy from the service. */
  server: Team;
  draft: TeamMetadataDraft;
  assetFolderDraft: string;
  assetFolderLocalExists: FolderFinding;
  /** The write that runs. */
  busyKey: string | null;
  /**
   * `about` ties the banner to a field, so that typing there removes it. Errors of failed requests
   * have no `about`.
   */
  error: { text: string; about?: 'title' | 'assetFolder' } | null;
  titleError: string;
  assetFolderError: string;
  savedMessage: string;
  lastUndo: SettingsUndoEntry | null;
}

interface CommitOptions {
  /** Leaves no notice, no undo and no error behind. */
  silent?: boolean;
}

/**
 * Missing texts become '' and a missing `enabled` counts as on: a record with neither texts nor
 * switch gives '', '' and true.
 */
const draftOf = ({ title = '', description = '', enabled }: Team): TeamMetadataDraft => ({
  title,
  description,
  enabled: enabled !== false,
});

/**
 * The settings of one project group. Every change is written as soon as the user confirms it, one after another, and
 * always to this group, even if another one has been opened by then.
 */
export function createGroupSettings(spaceId: string, team: Team, client: GroupSettingsClient) {
  const target = { spaceId, teamId: team.id };
  const state = map<GroupSettingsState>({
    server: team,
    draft: draftOf(team),
    assetFolderDraft: team.assetFolder ?? '',
    assetFolderLocalExists: null,
    busyKey: null,
    error: null,
    titleError: '',
    assetFolderError: '',
    savedMessage: '',
    lastUndo: null,
  });
  const change = changerOf(state);
  const changeDraft = (changes: Partial<TeamMetadataDraft>) =>
    change({ draft: { ...state.get().draft, ...changes } });
  // Read anew at each call, because queued work has to compare with what the write before it left
  // behind.
  const serverDraft = () => draftOf(state.get().server);
  const serverFolder = () => state.get().server.assetFolder ?? '';
  const findMember = (memberId: string) => state.get().server.members?.find(({ id }) => id === memberId);

  let onChanged: ((team: Team) => void) | null = null;
  let writes: Promise<unknown> = Promise.resolve();
  let isDeleted = false;
  const startProbe = createRuns();
  let noticeTimer: ReturnType<typeof setTimeout> | undefined;

  /** Cancels the notice's own end too. */
  function clearNotice(): void {
    clearTimeout(noticeTimer);
    change({ savedMessage: '' });
  }

  // Stops the timer of the notice before. Otherwise a second notice shown 2000 ms after the first
  // would vanish after 800 ms instead of 2800.
  function showNotice(savedMessage: string): void {
    clearTimeout(noticeTimer);
    change({ savedMessage });
    noticeTimer = setTimeout(() => change({ savedMessage: '' }), SAVED_NOTICE_MS);
  }

  const clearErrors = () => change({ error: null, titleError: '', assetFolderError: '' });

  function clearTransientState(): void {
    clearNotice();
    clearErrors();
    change({ lastUndo: null });
  }

  // Removes the text under one field, and the banner only if it speaks of the same field.
  function forgetErrorAbout(about: 'title' | 'assetFolder'): void {
    change({ [about === 'title' ? 'titleError' : 'assetFolderError']: '' });
    if (state.get().error?.about === about) change({ error: null });
  }

  /** Says under the field and in the banner what is wrong with it; nothing was written. */
  function refuse(about: 'title' | 'assetFolder', text: string): false {
    clearNotice();
    change({
      error: { text, about },
      [about === 'title' ? 'titleError' : 'assetFolderError']: text,
    });
    // The literal false lets callers return the refusal as their own answer.
    return false;
  }

  // Starts `work` once the earlier writes have settled, so that it sees the `server` copy they
  // left. Work that queued more work and waited for it would never end, as it would be waiting for
  // itself.
  function enqueue<Result>(work: () => Promise<Result>): Promise<Result> {
    const run = writes.then(work);
    // The caller still gets the rejection through `run`. The stored tail swallows it, or one
    // failed write would keep everything queued later from starting.
    writes = run.catch(() => {});
    return run;
  }

  /** Runs a request and shows why it failed; answers whether it did what it should. */
  async function write(
    busyKey: string,
    request: () => Promise<boolean>,
    { silent = false }: CommitOptions = {},
  ): Promise<boolean> {
    clearNotice();
    // Set when the turn has come, not when the change was queued, so that `busyKey` names the
    // write in progress.
    change({ busyKey, error: null });
    try {
      return await request();
    } catch (error) {
      if (!silent) change({ error: { text: formatErrorMessage(error) } });
      return false;
    } finally {
      // Also reached after a failure or an early false; otherwise the buttons that look at
      // `busyKey` would stay disabled.
      change({ busyKey: null });
    }
  }

  // Ends a successful write and must follow `adopt`. Before it, `written` would hold the old
  // value, and the next `sync` would drop the undo. A null `undo` or a silent save removes an
  // older undo too.
  function recordSave(
    notice: string,
    undo: SettingsUndo | null,
    { silent = false }: CommitOptions = {},
  ): true {
    clearErrors();
    if (silent) clearNotice();
    else showNotice(notice);
    // Compared as text, because `valueIn` may build a new object each time, as it does for a
    // member's post.
    const written = stableStringify(undo?.valueIn(state.get().server));
    change({ lastUndo: silent || !undo ? null : { ...undo, written } });
    return true;
  }

  // A check that fails gives 'unknown' rather than false, so that the user isn't told a folder is
  // missing when nobody could look.
  async function checkDirectory(path: string): Promise<boolean | 'unknown'> {
    try {
      return await client.isDirectory(path);
    } catch {
      return 'unknown';
    }
  }

  /** Looks for the typed folder on this computer; only the latest look reports. */
  async function probeAssetFolder(): Promise<void> {
    // Taken before the test for a blank text, so that emptying the field also outdates a look that
    // is still running.
    const isLatest = startProbe();
    const typed = state.get().assetFolderDraft;
    change({ assetFolderLocalExists: null });
    if (!typed.trim()) return;
    const finding = await checkDirectory(await exactFolder(typed, client.isDirectory));
    if (isLatest()) change({ assetFolderLocalExists: finding });
  }

  /** Takes over a newer copy, except for what the user is editing. */
  function sync(newer: Team): void {
    const { server: old, draft, assetFolderDraft, lastUndo } = state.get();
    if (teamSettingsEqual(old, newer)) return;
    // The undo stands while the newer copy holds the value as the change left it. After renaming
    // 'Ops' to 'Docs', a copy with 'Docs' keeps the undo and one with 'Lab' removes it.
    const isStanding = lastUndo && stableStringify(lastUndo.valueIn(newer)) === lastUndo.written;
    // Each draft is compared with the old copy to see whether it was edited. With 'a' in the old
    // copy and 'b' in the new one, a draft 'a' becomes 'b', while a draft 'ax' stays.
    const [before, after] = [draftOf(old), draftOf(newer)];
    const isFolderEdited = assetFolderDraft !== (old.assetFolder ?? '');
    const folder = isFolderEdited ? assetFolderDraft : (newer.assetFolder ?? '');
    change({
      server: newer,
      draft: {
        title: draft.title === before.title ? after.title : draft.title,
        description: draft.description === before.description ? after.description : draft.description,
        enabled: draft.enabled === before.enabled ? after.enabled : draft.enabled,
      },
      assetFolderDraft: folder,
      lastUndo: isStanding ? lastUndo : null,
    });
    // Only a text replaced by this merge needs a new look.
    if (folder !== assetFolderDraft) probeAssetFolder();
  }

  // Takes over an answer and tells the page, which a direct call of `sync` doesn't do. An answer
  // without `members` throws before anything is changed; taken over, it would hide the members
  // from `findMember`.
  function adopt(answer: Team): void {
    if (!answer.members) throw new Error(getSettingsTexts().errors.incompleteAnswer);
    sync(answer);
    onChanged?.(answer);
  }

  const reload = async () => adopt(await client.getTeam(spaceId, team.id));

  /** Writes some values; a draft that is still as it was confirmed takes the service's spelling of it. */
  async function writeMetadata(
    values: Partial<TeamMetadataDraft>,
    confirmed: TeamMetadataDraft = state.get().draft,
  ): Promise<void> {
    const answer = await client.updateTeam({ ...target, ...values });
    const saved = draftOf(answer);
    // Read after the request, as the user may have typed on. If ' Docs ' was confirmed and the
    // answer says 'Docs', a draft that is still ' Docs ' becomes 'Docs', while ' Docs 2' stays.
    const { draft } = state.get();
    if ('title' in values && draft.title === confirmed.title) changeDraft({ title: saved.title });
    if ('description' in values && draft.description === confirmed.description) {
      changeDraft({ description: saved.description });
    }
    if ('enabled' in values && draft.enabled === confirmed.enabled) changeDraft({ enabled: saved.enabled });
    // Comes last, so that an unedited draft already agrees with the answer when `onChanged` tells
    // the page.
    adopt(answer);
  }

  const commitTitle = (options: CommitOptions = {}): Promise<boolean> => {
    // Taken at the moment of confirming. What is typed while the work waits needs a confirmation
    // of its own.
    const confirmed = state.get().draft;
    return enqueue(async () => {
      const { title: previous } = serverDraft();
      const title = confirmed.title.trim();
      const texts = getSettingsTexts();
      if (!title) return options.silent ? false : refuse('title', texts.errors.nameMissing);
      // ' Ops ' against a saved 'Ops' sends nothing, but the field loses its spaces and no longer
      // counts as edited. False means here that nothing was written, not that something failed.
      if (title === previous) {
        if (state.get().draft.title === confirmed.title) changeDraft({ title: previous });
        forgetErrorAbout('title');
        return false;
      }
      const save = async () => {
        change({ titleError: '' });
        await writeMetadata({ title }, confirmed);
        const undo = {
          label: texts.changes.title,
          valueIn: (now: Team) => now.title,
          // `serverDraft()` is read when the undo runs: an unedited field follows the restored
          // name, and one with new text keeps it.
          undo: () => writeMetadata({ title: previous }, serverDraft()),
        };
        return recordSave(texts.saved.title, undo, options);
      };
      return write('metadata:title', save, options);
    });
  };

  const commitDescription = (options: CommitOptions = {}): Promise<boolean> => {
    const confirmed = state.get().draft;
    // Unlike the name, the duties are sent as typed, with their outer spaces, and may be empty.
    const { description } = confirmed;
    return enqueue(async () => {
      const { description: previous } = serverDraft();
      if (description === previous) return false;
      const texts = getSettingsTexts();
      const save = async () => {
        await writeMetadata({ description }, confirmed);
        const undo = {
          label: texts.changes.description,
          valueIn: (now: Team) => now.description,
          undo: () => writeMetadata({ description: previous }, serverDraft()),
        };
        return recordSave(texts.saved.description, undo, options);
      };
      return write('metadata:description', save, options);
    });
  };

  /** Saves a name and duties that the user left without confirming. */
  function flushPendingMetadata(options?: CommitOptions): void {
    // The page may still close after a deletion, and this would then send an update for a group
    // that is gone.
    if (isDeleted) return;
    const { title, description } = state.get().draft;
    // A blank name is passed over without a refusal. The commits compare again when their turn
    // comes, since an earlier write may have changed the copy by then.
    if (title.trim() && title !== serverDraft().title) commitTitle(options);
    if (description !== serverDraft().description) commitDescription(options);
  }

  async function writeAssetFolder(assetFolder: string): Promise<void> {
    const typed = state.get().assetFolderDraft;
    const answer = await client.updateTeam({ ...target, assetFolder });
    // Throws before the draft or `server` is touched, so both stay as they were when the answer
    // names no folder.
    if (!answer.assetFolder?.trim()) throw new Error(getSettingsTexts().errors.noFolderAnswer);
    if (state.get().assetFolderDraft === typed) change({ assetFolderDraft: answer.assetFolder });
    adopt(answer);
    // Needed because the draft was set above: `sync` finds no text to replace and starts no look
    // of its own.
    await probeAssetFolder();
  }

  /** Answers whether the path is a folder here, and says so when it isn't. */
  async function requireDirectory(path: string): Promise<boolean> {
    const finding = await checkDirectory(path);
    // The field may hold another path by now, and this finding would say nothing about that one.
    if (state.get().assetFolderDraft.trim() === path.trim()) change({ assetFolderLocalExists: finding });
    const { folderUnchecked, folderNotThere } = getSettingsTexts().errors;
    // A folder that couldn't be checked is refused like a missing one, only in other words.
    return (
      finding === true || refuse('assetFolder', finding === 'unknown' ? folderUnchecked : folderNotThere)
    );
  }

  async function saveAssetFolder(path: string): Promise<true> {
    const previous = serverFolder();
    const texts = getSettingsTexts();
    await writeAssetFolder(path);
    const undo = async () => {
      // The old folder may have gone since the change. The error is shown by the `write` around
      // the undo, and nothing has been sent.
      if ((await checkDirectory(previous)) !== true) throw new Error(texts.errors.oldFolderGone);
      await writeAssetFolder(previous);
    };
    const valueIn = (now: Team) => now.assetFolder;
    // A group that had no folder gets no undo, since `writeAssetFolder` throws on an answer
    // without one.
    return recordSave(texts.saved.folder, previous ? { label: texts.changes.folder, valueIn, undo } : null);
  }

  // Serves both the save and its undo. The answer to the update is left unused and the group is
  // read again, so that `recordSave` finds the new post in `server`.
  async function writeMember(memberId: string, post: MemberDraft): Promise<void> {
    await client.updateTeam({ ...target, memberId, ...post });
    await reload();
  }

  return {
    state: readonlyType(state),
    spaceId,
    teamId: team.id,

    /** The page that shows the settings learns of each change. */
    open(listener: (team: Team) => void): void {
      onChanged = listener;
      // Messages and the undo of an earlier visit go; the drafts stay.
      clearTransientState();
      probeAssetFolder();
    },

    /** Saves what was left unconfirmed. */
    close(): void {
      // Let go first, so that the answers to the saves started below don't reach a page that has
      // closed.
      onChanged = null;
      flushPendingMetadata({ silent: true });
      // The flush leaves out a blank name, so the field returns to the saved one.
      if (!state.get().draft.title.trim()) changeDraft({ title: serverDraft().title });
      clearTransientState();
    },

    /** Something is typed that neither the service has nor this computer keeps. */
    hasChanges: () => state.get().draft.title !== serverDraft().title,

    sync,
    clearErrors,
    flushPendingMetadata,
    commitTitle,
    commitDescription,

    typeTitle(title: string): void {
      changeDraft({ title });
      if (title.trim()) forgetErrorAbout('title');
    },
    resetTitleDraft(): void {
      changeDraft({ title: serverDraft().title });
      forgetErrorAbout('title');
    },

    typeDescription: (description: string) => changeDraft({ description }),
    /** The text may be long: it can be taken back. */
    resetDescriptionDraft(): void {
      // Must be read before the draft is reset below, or the discarded text would be lost to the
      // undo.
      const { description } = state.get().draft;
      const valueIn = (now: Team) => now.description;
      const lastUndo = {
        label: getSettingsTexts().changes.description,
        valueIn,
        // Taking the reset back is a write: the discarded duties go to the service at once, not
        // into the field as a draft.
        undo: () => writeMetadata({ description }, serverDraft()),
        written: stableStringify(valueIn(state.get().server)),
      };
      // Without a difference nothing is discarded, and an earlier undo stays available.
      if (description !== serverDraft().description) change({ lastUndo });
      changeDraft({ description: serverDraft().description });
      clearNotice();
      change({ error: null, titleError: '' });
    },

    setEnabled(enabled: boolean): Promise<boolean> {
      // The switch moves at once, while the write may still wait in the queue.
      changeDraft({ enabled });
      return enqueue(async () => {
        if (enabled === serverDraft().enabled) return false;
        const texts = getSettingsTexts();
        const name = enabled ? 'enabled' : 'disabled';
        const isSaved = await write('metadata:enabled', async () => {
          await writeMetadata({ enabled });
          const undo = {
            label: texts.changes[name],
            // Reads a missing `enabled` as on, like `draftOf`, so that a copy without the value
            // doesn't look like somebody else's change.
            valueIn: (now: Team) => now.enabled !== false,
            undo: () => writeMetadata({ enabled: !enabled }),
          };
          return recordSave(texts.saved[name], undo);
        });
        // After a failed request the switch goes back to what the service last said.
        if (!isSaved) changeDraft({ enabled: serverDraft().enabled });
        return isSaved;
      });
    },

    saveMember: (memberId: string, name: string, draft: MemberDraft): Promise<boolean> =>
      enqueue(async () => {
        // Looked up when the turn comes, because an earlier write may have taken the member away.
        // The answer is then false without a message.
        const member = findMember(memberId);
        if (!member) return false;
        const texts = getSettingsTexts();
        const previous = { title: member.title ?? '', description: member.description ?? '' };
        const post = { title: draft.title.trim(), description: draft.description };
        if (!post.title) {
          clearNotice();
          change({ error: { text: texts.errors.postMissing } });
          return false;
        }
        if (post.title === previous.title && post.description === previous.description) {
          change({ error: null });
          // True although nothing was sent, so that the edit dialog closes.
          return true;
        }
        return write(`member:${memberId}`, async () => {
          await writeMember(memberId, post);
          const undo = () => writeMember(memberId, previous);
          // One undo restores both values, so both are compared. For a member who has been removed
          // they are undefined, which no longer matches the saved post and ends the undo.
          const memberPost = ({ members }: Team) => {
            const { title, description } = members?.find(({ id }) => id === memberId) ?? {};
            return { title, description };
          };
          return recordSave(texts.saved.member(name), {
            label: texts.changes.member(name),
            valueIn: memberPost,
            undo,
          });
        });
      }),

    setPrincipal: (memberId: string): Promise<boolean> =>
      enqueue(async () => {
        // Found before the request, because `adopt` replaces the copy that still names the former
        // lead.
        const previous = state.get().server.members?.find(({ isLead }) => isLead);
        if (!findMember(memberId) || previous?.id === memberId) return false;
        const texts = getSettingsTexts();
        const appoint = async (id: string) => adopt(await client.setTeamLead({ ...target, memberId: id }));
        return write(`principal:${memberId}`, async () => {
          await appoint(memberId);
          // Without a former lead there is nobody to appoint again, hence no undo.
          const undo = previous && {
            label: texts.changes.lead,
            valueIn: (now: Team) => now.members?.find(({ isLead }) => isLead)?.id,
            undo: () => appoint(previous.id),
          };
          return recordSave(texts.saved.lead, undo ?? null);
        });
      }),

    // Refuses an agent who is in `occupiedIds` or already a member before anything is queued.
    // Adding offers no undo and removes an older one.
    async addMember(
      agent: Pick<MemberCandidate, 'id' | 'name' | 'post'>,
      occupiedIds: ReadonlySet<string>,
    ): Promise<boolean> {
      const texts = getSettingsTexts();
      if (
        occupiedIds.has(agent.id) ||
        state.get().server.members?.some(({ agentId }) => agentId === agent.id)
      ) {
        change({ error: { text: texts.errors.appointed } });
        return false;
      }
      const post = { title: agent.post, description: '', agentId: agent.id };
      return enqueue(() =>
        write('add-member', async () => {
          await client.addTeamMember({ ...target, ...post });
          await reload();
          return recordSave(texts.saved.added(agent.name), null);
        }),
      );
    },

    removeMember: (memberId: string): Promise<boolean> =>
      enqueue(async () => {
        const member = findMember(memberId);
        const texts = getSettingsTexts();
        // The lead can't be removed until another member has been appointed.
        if (member?.isLead) change({ error: { text: texts.errors.leadStays } });
        if (!member || member.isLead) return false;
        return write(`remove:${memberId}`, async () => {
          adopt(await client.removeTeamMember({ ...target, memberId }));
          return recordSave(texts.saved.removed, null);
        });
      }),

    typeAssetFolder(assetFolderDraft: string): void {
      change({ assetFolderDraft });
      forgetErrorAbout('assetFolder');
      // Starts a look with each change of the text; a look outdated by a newer one doesn't report.
      probeAssetFolder();
    },
    resetAssetFolderDraft(): void {
      change({ assetFolderDraft: serverFolder() });
      forgetErrorAbout('assetFolder');
      clearNotice();
      probeAssetFolder();
    },

    async pickAssetFolder(): Promise<boolean> {
      // No other change waits for a dialog that the user may have forgotten.
      const choice = client.chooseProjectDirectory();
      // Waits until the dialog has ended, whatever the outcome. A failure is ignored only here:
      // the same promise is awaited again inside `write`, which shows the error.
      await choice.catch(() => {});
      return enqueue(() =>
        write('asset-folder-pick', async () => {
          change({ assetFolderError: '' });
          const path = await choice;
          if (!path) return false;
          // Set before the check, because `requireDirectory` shows its finding only while the
          // field holds the path. A refused choice stays visible in the field.
          change({ assetFolderDraft: path });
          if (!(await requireDirectory(path))) return false;
          if (path !== serverFolder()) return saveAssetFolder(path);
          // Choosing the present folder again succeeds with a notice of its own and sends nothing.
          return recordSave(getSettingsTexts().saved.sameFolder, null);
        }),
      );
    },

    commitAssetFolder(): Promise<boolean> {
      const typed = state.get().assetFolderDraft;
      return enqueue(async () => {
        const path = await exactFolder(typed, client.isDirectory);
        // Also true for an empty path when the group has no folder, so the refusal below concerns
        // a group that has one.
        if (path === serverFolder()) {
          if (state.get().assetFolderDraft === typed) change({ assetFolderDraft: serverFolder() });
          forgetErrorAbout('assetFolder');
          return false;
        }
        if (!path) return refuse('assetFolder', getSettingsTexts().errors.folderMissing);
        return write('asset-folder', async () => {
          change({ assetFolderError: '' });
          return (await requireDirectory(path)) && saveAssetFolder(path);
        });
      });
    },

    async undoLastChange(): Promise<boolean> {
      // The undo on offer at this moment. If a write queued earlier replaces it, this call ends
      // with false instead of taking back a different change.
      const entry = state.get().lastUndo;
      if (!entry) return false;
      return enqueue(async () => {
        if (state.get().lastUndo !== entry) return false;
        return write(`undo:${entry.label}`, async () => {
          clearErrors();
          // Fetches the present copy first. If the value has been changed elsewhere, `sync` drops
          // `lastUndo`, and the check below stops before anything is overwritten.
          await reload();
          if (state.get().lastUndo !== entry) throw new Error(getSettingsTexts().errors.changedSince);
          await entry.undo();
          change({ lastUndo: null });
          showNotice(getSettingsTexts().saved.undone(entry.label));
          return true;
        });
      });
    },

    /** Answers whether the group is gone. */
    deleteTeam: (): Promise<boolean> =>
      enqueue(() =>
        write(`delete:${team.id}`, async () => {
          const { deleted } = await client.deleteTeam(target);
          if (!deleted) throw new Error(getSettingsTexts().errors.notRemoved);
          // Makes `flushPendingMetadata` do nothing from now on.
          isDeleted = true;
          return true;
        }),
      ),
  };
}

export type GroupSettings = ReturnType<typeof createGroupSettings>;

const desktopClient: GroupSettingsClient = {
  getTeam,
  updateTeam,
  setTeamLead,
  addTeamMember,
  removeTeamMember,
  deleteTeam,
  chooseProjectDirectory,
  isDirectory,
};

/**
 * Null means nothing unsaved. An emptied text gives '' against a saved 'x', so that emptying a
 * field is kept as well.
 */
const typedIfUnsaved = (typed: string, saved = '') => (typed === saved ? null : typed);
const unsavedDuties = ({ draft, server }: GroupSettingsState) =>
  typedIfUnsaved(draft.description, server.description);
const unsavedFolder = ({ assetFolderDraft, server }: GroupSettingsState) =>
  typedIfUnsaved(assetFolderDraft, server.assetFolder);

/** The duties may be long, and the folder may only be missing for now: they are there again after a crash. */
function keepTexts({ state, teamId }: GroupSettings): void {
  const keep = (name: string, findUnsaved: (current: GroupSettingsState) => string | null) => {
    // What was passed on last. The listener runs on every change of the state, and this limits
    // calls of `unsavedTexts.keep` to real differences, including null once the draft matches
    // again.
    let kept: string | null = null;
    state.listen((current) => {
      const unsaved = findUnsaved(current);
      if (unsaved !== kept) unsavedTexts.keep(`${name}:${teamId}`, unsaved);
      kept = unsaved;
    });
  };
  keep('duties', unsavedDuties);
  keep('folder', unsavedFolder);
}

/**
 * Puts kept texts back as drafts, but only into fields without unsaved text, so that newer typing
 * isn't overwritten. Going through `typeAssetFolder` also starts the look for the folder.
 */
export function restoreTexts({ state, teamId, typeDescription, typeAssetFolder }: GroupSettings): void {
  const duties = unsavedTexts.read(`duties:${teamId}`);
  if (typeof duties === 'string' && unsavedDuties(state.get()) === null) typeDescription(duties);
  const folder = unsavedTexts.read(`folder:${teamId}`);
  if (typeof folder === 'string' && unsavedFolder(state.get()) === null) typeAssetFolder(folder);
}

let opened: GroupSettings | null = null;

/** The settings of the group that was opened last outlive their panel. */
export function openGroupSettings(spaceId: string, team: Team): GroupSettings {
  // For the same group the existing settings are returned with their drafts and queue, and the
  // `team` passed in is ignored; a newer copy has to come through `sync`.
  if (opened?.spaceId !== spaceId || opened.teamId !== team.id) {
    opened = createGroupSettings(spaceId, team, desktopClient);
    keepTexts(opened);
  }
  return opened;
}
