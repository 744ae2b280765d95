/*
 * Keeps the state of a team's shared folder and carries out what the user does with it: browsing,
 * searching, uploading, creating, renaming, deleting and quoting. Listings from the daemon pass
 * through `loadEntries` or `readFolder` into `takeListing`, which rebuilds entries, tree and open
 * folders together. A listing may be cut short, so folders that come into use are read one by one
 * afterwards. The selection drives the preview through `followSelection`, which shows something
 * only between `open` and the call of the function it returns. Operations that change the folder
 * wait for the daemon, load the listing again and then set a notice. Counters and run checks keep
 * late answers from overwriting newer ones.
 */
import { map, readonlyType } from 'nanostores';
import { daemonFailures, failureDetails } from '../../../shared/api/failure';
import { MAX_TEAM_UPLOAD_FILE_BYTES, type TeamWorkspaceEntry } from '../../../shared/api/team_file_records';
import type { Team } from '../../../shared/api/team_records';
import type { RendererTarget } from '../../../shared/api/window_records';
import { UNKNOWN_MEDIA_TYPE } from '../../../shared/unknown_media_type';
import type { UploadTarget } from '../../composer/attachments/draft_uploads';
import type { DraftPart } from '../../composer/draft/draft_parts';
import type { revealInFinder } from '../../data/resource_operations';
import type * as teamOperations from '../../data/team_operations';
import type { openPluginRendererWindow } from '../../data/window_operations';
import { describeReadFailure, formatErrorMessage } from '../../design/notify';
import type { QuoteContext, ResourceQuote } from '../../resources/resource_quote';
import { changerOf } from '../../stores/change_state';
import { createRuns } from '../../stores/latest_run';
import type { PageStorage } from '../../stores/page_storage';
import { createReadRepeats } from '../../stores/read_repeats';
import { showName } from '../../texts/visible_controls';
import { type Listing, readListing, withFolder } from './cut_listing';
import { fileKindOf } from './file_kinds';
import { createFilePreviewStore, type FileResources } from './file_preview_store';
import { getFilesTexts } from './files_texts';
import {
  buildWorkspaceTree,
  checkScope,
  type ExpandedFolders,
  expandByMode,
  foldersOf,
  isFolder,
  isInside,
  movedPath,
  parentFolderOf,
  pathsTo,
  pushRecentPath,
  rootsInScope,
  type TreeMode,
  visibleRows,
  type WorkspaceTreeNode,
} from './workspace_tree';

/**
 * Entries, unread folders and tree belong to the same listing and are replaced together. Paths in
 * the selection, the tabs and the open folders are relative to the shared folder, with the empty
 * string for the folder itself.
 */
interface FilesState extends Listing {
  tree: readonly WorkspaceTreeNode[];
  rootPath: string;
  /**
   * What the daemon said of the whole listing. It stays true when single folders have been read
   * since, and decides whether a search must go to the daemon.
   */
  isTruncated: boolean;
  isLoading: boolean;
  /** Whether what the folder holds is known. */
  isListed: boolean;
  /** The folder itself isn't there any more. */
  isFolderGone: boolean;
  error: string;
  notice: string;
  selectedPath: string | null;
  /**
   * Closing a folder writes false instead of removing its key.
   */
  expanded: ExpandedFolders;
  searchText: string;
  /** Entries that the daemon has found in folders that it has not listed. */
  found: readonly TeamWorkspaceEntry[];
  /** Until the daemon has answered, nobody can say that there is nothing. */
  search: 'done' | 'running' | 'failed';
  /** The folder to which the tree is narrowed; empty for all. */
  scope: string;
  treeMode: TreeMode;
  /**
   * Files only, with the one opened first in front.
   */
  openTabs: readonly string[];
  isUploading: boolean;
  renaming: { path: string; name: string } | null;
  /** A new folder that is being named, and where it will be. */
  creating: { parent: string; name: string } | null;
  /**
   * The entry that waits for the user to confirm or cancel.
   */
  deleting: TeamWorkspaceEntry | null;
  /** A row that has to be brought into view; a new record each time. */
  revealed: { path: string } | null;
}

/**
 * Just the operations used here, with their real signatures, so a small fake can stand in for the
 * daemon.
 */
type FilesClient = Pick<
  typeof teamOperations,
  | 'listTeamWorkspaceFiles'
  | 'createTeamWorkspaceFolder'
  | 'uploadTeamWorkspaceFiles'
  | 'renameTeamWorkspaceEntry'
  | 'deleteTeamWorkspaceEntry'
> & {
  isDirectory(path: string): Promise<boolean>;
  /**
   * Null where the file has no path; the upload then takes it for an ordinary file.
   */
  getPathForDroppedFile(file: File): string | null;
  revealInFinder: typeof revealInFinder;
  openPluginRendererWindow: typeof openPluginRendererWindow;
};

export interface FilesSurroundings {
  team: Team;
  spaceId: string | null;
  client: FilesClient;
  resources: FileResources;
  storage: PageStorage;
  /**
   * True means that the host has taken the target; otherwise a window of its own is opened.
   */
  openInPreviewHost(target: RendererTarget, options: { spaceId?: string; placement: 'window' }): boolean;
  resourceToDraftParts(resource: ResourceQuote, context: QuoteContext): Promise<DraftPart[]>;
  /** The session that takes attachments for the lead; null without a lead. */
  findLeadTarget(): Promise<UploadTarget | null>;
  /** The size and time that each file had when the window last listed it; outlives this screen, as the cache does. */
  knownVersions: Map<string, string>;
  onQuote(parts: readonly DraftPart[]): void;
  /** Names are given in the tree, which may be folded away. */
  openTree(): void;
}

/**
 * Both count as true when left out. Walking with the arrow keys turns both off, so passing over a
 * row neither unfolds it nor opens a tab.
 */
interface SelectOptions {
  expandDir?: boolean;
  openTab?: boolean;
}

/**
 * A path selects that entry once it is listed, and null clears the selection, as after a deletion.
 */
interface LoadOptions {
  /** Left out, the selection stays while its entry does. */
  selectPath?: string | null;
  /** Leaves the page as it is until there is an answer. */
  isQuiet?: boolean;
}

const SEARCH_DELAY_MS = 250;

/**
 * Both kinds of slash are refused, since a name must not lead into another folder. Dots inside a
 * longer name, as in `a..b`, are allowed.
 */
const isBadName = (name: string) => name === '.' || name === '..' || /[/\\]/.test(name);

/** A project group's shared folder as the daemon lists it, and everything the user does with it. */
export function createFilesStore(surroundings: FilesSurroundings) {
  const { team, client, resources, storage } = surroundings;
  const teamId = team.id;
  // Without a space the key is absent rather than null, so the object can be spread into targets
  // and options as it is.
  const resourceScope = { ...(surroundings.spaceId && { spaceId: surroundings.spaceId }) };
  const modeKey = `tessarin.files.treeMode.${teamId}` as const;
  const scopeKey = `tessarin.files.scope.${teamId}` as const;
  // Loading is true from the start, so the page doesn't look empty before the first answer. The
  // stored scope is taken unchecked here, because there are no entries yet to check it against;
  // `loadEntries` does that later.
  const state = map<FilesState>({
    entries: [],
    unread: new Set(),
    tree: [],
    rootPath: '',
    isTruncated: false,
    isLoading: true,
    isListed: false,
    isFolderGone: false,
    error: '',
    notice: '',
    selectedPath: null,
    expanded: new Map(),
    searchText: '',
    found: [],
    search: 'done',
    scope: storage.read(scopeKey) ?? '',
    treeMode: storage.read(modeKey) === 'subfolders' ? 'subfolders' : 'root',
    openTabs: [],
    isUploading: false,
    renaming: null,
    creating: null,
    deleting: null,
    revealed: null,
  });
  const change = changerOf(state);
  const preview = createFilePreviewStore(teamId, resourceScope, resources);
  /** The notice of an earlier success must not stand beside the failure. */
  const fail = (error: unknown) => change({ error: formatErrorMessage(error), notice: '' });
  /** Why a name was refused: that goes with its field. */
  let nameError = '';
  function refuseName(error: unknown): void {
    fail(error);
    // Kept as the formatted text that is shown, so that `endNaming` can compare the two.
    nameError = state.get().error;
  }
  // Leaving the field takes away the refusal of its name, but an error that has replaced it since
  // stays.
  const endNaming = (field: Pick<FilesState, 'renaming'> | Pick<FilesState, 'creating'>) =>
    change({ ...field, ...(state.get().error === nameError && { error: '' }) });
  // `loadEntries` reports to it: a listing that came ends the repeats, and a failure other than a
  // missing folder is noted. Repeats are quiet, so the page doesn't flicker.
  const repeats = createReadRepeats(state, () => loadEntries({ isQuiet: true }));
  // While false, the preview gets no entry, whatever is selected.
  let isOpen = false;
  // The number of the load started last. `shownLoad` is the newest whose entries were taken. If
  // load 2 answers before load 1, `shownLoad` is 2, and the entries of load 1 are dropped.
  let loads = 0;
  let shownLoad = 0;
  /** The shown failure of the last listing: the next one takes back no other. */
  let unreadError = '';
  // Keeps a second request for the same folder from starting while the first is on its way.
  const foldersBeingRead = new Set<string>();
  // Starting a run makes the checks of earlier ones fail, so an old search can't report its
  // result.
  const startSearch = createRuns();
  let searchDelay: ReturnType<typeof setTimeout> | undefined;

  const findEntry = (path: string | null) => state.get().entries.find((entry) => entry.path === path);
  const selectedEntry = () => findEntry(state.get().selectedPath);
  /** The folder for new files and folders. */
  function currentFolder(): string {
    // With `docs/a.md` selected this is `docs`, with the folder `docs` selected it is `docs` too,
    // and without a selection it is the shared folder itself.
    const entry = selectedEntry();
    if (!entry) return '';
    return isFolder(entry) ? entry.path : parentFolderOf(entry.path);
  }
  // Before the first listing the daemon's path is unknown, so the team's own record has to do.
  const rootFolder = () => state.get().rootPath || team.assetFolder || '';

  /** Follows the selection, also when a reload gives the same path a new record. */
  const followSelection = () => preview.show((isOpen && selectedEntry()) || null);

  function setScope(scope: string): void {
    // A scope that isn't a listed folder becomes empty, and the checked value is what is stored.
    // Calling this with a path that the entries don't hold yet would therefore lose it.
    const checked = checkScope(scope, state.get().entries);
    change({ scope: checked });
    storage.write(scopeKey, checked);
    readFoldersInUse();
  }

  function openFolders(paths: readonly string[]): void {
    // A new map, so that listeners see a changed value; folders that were open before stay open.
    change({ expanded: new Map([...state.get().expanded, ...paths.map((path) => [path, true] as const)]) });
    readFoldersInUse();
  }

  function selectEntry(
    entry: TeamWorkspaceEntry,
    { expandDir = true, openTab = true }: SelectOptions = {},
  ): void {
    if (!findEntry(entry.path)) {
      // Found in a folder that nobody has read yet.
      void loadEntries({ selectPath: entry.path });
      return;
    }
    // Must come before the folders in use are worked out, since they depend on the selected path.
    change({ notice: '', selectedPath: entry.path });
    readFoldersInUse();
    if (isFolder(entry)) {
      if (expandDir) openFolders([entry.path]);
    } else if (openTab) {
      change({ openTabs: pushRecentPath(state.get().openTabs, entry.path) });
    }
    followSelection();
  }

  /** Entries that are as before keep their identity, and with it their preview; others are read anew. */
  function takeEntries(listed: readonly TeamWorkspaceEntry[]): readonly TeamWorkspaceEntry[] {
    // Taken from the state before the new entries replace it, so `takeListing` must call this
    // first.
    const known = new Map(state.get().entries.map((entry) => [entry.path, entry]));
    return listed.map((listedEntry) => {
      // The name is made displayable before the comparison below, as it was for the stored entry;
      // otherwise such names would look changed with each listing.
      const entry = { ...listedEntry, name: showName(listedEntry.name ?? '') };
      const key = `${teamId}:${entry.path}`;
      const version = `${entry.sizeBytes}:${entry.modifiedAtUnixMs}`;
      // A file of 10 bytes changed at time 2 after time 1 goes from `10:1` to `10:2`. One never
      // listed before has no version and counts as changed as well.
      if (surroundings.knownVersions.get(key) !== version) {
        surroundings.knownVersions.set(key, version);
        resources.renewProjectResource(teamId, entry.path);
      }
      const before = known.get(entry.path);
      // The preview compares records by identity. A false difference would cost a new read, while
      // a record kept in spite of a change would leave the old content on show.
      return before && JSON.stringify(before) === JSON.stringify(entry) ? before : entry;
    });
  }

  function takeListing({ entries: listed, unread }: Listing): void {
    const entries = takeEntries(listed);
    const { expanded, treeMode } = state.get();
    // Set in one step, so no listener sees a tree that doesn't fit its entries.
    change({
      entries,
      unread,
      tree: buildWorkspaceTree(entries),
      expanded: expandByMode(treeMode, entries, expanded, unread),
    });
  }

  /** Folders that the user looks into, or will do in a moment; the upper ones first. */
  function foldersInUse(nextPath?: string | null): string[] {
    const { expanded, scope, selectedPath, openTabs } = state.get();
    const open = [...expanded].flatMap(([path, isExpanded]) => (isExpanded ? path : []));
    // A path brings the folders above it along: for `docs/in/c.md`, both `docs` and `docs/in` are
    // needed.
    const shown = [scope, selectedPath ?? '', nextPath ?? '', ...openTabs].flatMap(pathsTo);
    // A folder's path is shorter than any path inside it, so sorting by length puts it first.
    return [...new Set([...open, ...shown])].sort((a, b) => a.length - b.length);
  }

  /** The whole folder; where that is too much, all the same what the user looks into. */
  async function readWholeListing(nextPath?: string | null) {
    const list = await client.listTeamWorkspaceFiles({ teamId });
    let listing = readListing(list);
    // One after the other, and not at once: `docs/in` turns up as unread only when the answer for
    // `docs` has been merged, and would be skipped if its turn came earlier.
    for (const subpath of foldersInUse(nextPath)) {
      if (!listing.unread.has(subpath)) continue;
      // Whoever sees the folder hears of it when it can't be read.
      const inside = await client.listTeamWorkspaceFiles({ teamId, subpath }).catch(() => null);
      // A folder that couldn't be read stays unread, and the rest of the listing is still used.
      if (inside) listing = withFolder(listing, subpath, inside);
    }
    return { list, listing };
  }

  async function readFolder(subpath: string): Promise<void> {
    foldersBeingRead.add(subpath);
    try {
      const list = await client.listTeamWorkspaceFiles({ teamId, subpath });
      // A full listing may have brought the folder during the wait. The state is read again here,
      // so the answer is merged into what is there now.
      if (state.get().unread.has(subpath)) takeListing(withFolder(state.get(), subpath, list));
    } catch (error) {
      fail(error);
    } finally {
      // Also after a failure, or the folder could never be asked for again.
      foldersBeingRead.delete(subpath);
    }
  }

  function readFoldersInUse(): void {
    const { unread } = state.get();
    // After a complete listing there is nothing to fetch, and working out the folders is saved.
    if (unread.size === 0) return;
    for (const path of foldersInUse()) {
      // Not awaited: folders load side by side, and `readFolder` shows its own failure.
      if (unread.has(path) && !foldersBeingRead.has(path)) void readFolder(path);
    }
  }

  function search(searchText: string): void {
    change({ searchText });
    searchInDaemon();
  }

  /** The list doesn't hold everything, so the daemon looks further once the user stops typing. */
  function searchInDaemon(): void {
    // The timer covers a search that hasn't been sent, and the new run one that is already under
    // way; both have to be stopped.
    clearTimeout(searchDelay);
    const isLatest = startSearch();
    const { isTruncated, searchText } = state.get();
    const query = searchText.trim();
    // A complete list can be searched without the daemon, and blanks alone are no query.
    const isNeeded = isTruncated && query !== '';
    change({ search: isNeeded ? 'running' : 'done' });
    if (!isNeeded) return;
    searchDelay = setTimeout(async () => {
      try {
        const { entries } = await client.listTeamWorkspaceFiles({ teamId, query });
        if (isLatest()) change({ found: entries, search: 'done' });
      } catch (error) {
        if (!isLatest()) return;
        // An outdated failure has returned above, so this error belongs to the text that is in the
        // field now.
        fail(error);
        change({ search: 'failed' });
      }
    }, SEARCH_DELAY_MS);
  }

  /** Answers whether the listing has failed because there is no folder, and shows it. */
  async function findFolderGone(failure: unknown): Promise<boolean> {
    // Whoever asks there, too, would wait for its server.
    if (failureDetails(failure).code === daemonFailures.folderSilent) return false;
    const folder = rootFolder();
    // If the question itself fails, the folder counts as being there, and the caller shows the
    // listing's failure. Without a known path nobody can ask, which has the same result.
    const isFolderGone = folder !== '' && !(await client.isDirectory(folder).catch(() => true));
    if (isFolderGone) {
      change({
        entries: [],
        unread: new Set(),
        tree: [],
        openTabs: [],
        selectedPath: null,
        isListed: false,
        isFolderGone,
      });
      // The selection is gone, so the preview lets go of the content that it held.
      followSelection();
    }
    return isFolderGone;
  }

  async function loadEntries({ selectPath, isQuiet = false }: LoadOptions = {}): Promise<void> {
    loads += 1;
    // Kept for this call, because later loads raise the shared counter while it waits.
    const ownLoad = loads;
    if (!isQuiet) change({ isLoading: true, error: '' });
    try {
      const { list, listing } = await readWholeListing(selectPath);
      repeats.end();
      // During a quiet load the error of an upload, say, stays on the page; only the text that a
      // failed listing left there is removed.
      if (state.get().error === unreadError) change({ error: '' });
      // An older answer is no longer worth showing, but the selection asked for with it is still
      // carried out below.
      if (ownLoad > shownLoad) {
        shownLoad = ownLoad;
        takeListing(listing);
        const { entries, scope, openTabs } = state.get();
        // A path that has become a folder loses its tab, just like one that is gone.
        const isFile = (path: string) => entries.some((entry) => entry.path === path && !isFolder(entry));
        change({
          rootPath: list.rootPath,
          isTruncated: list.truncated,
          isListed: true,
          isFolderGone: false,
          openTabs: openTabs.filter(isFile),
        });
        // Needs the new entries in place, and writes to storage only when the scope has really
        // changed.
        if (checkScope(scope, entries) !== scope) setScope(scope);
        // The user may have opened a folder while the listing was on its way; it wasn't among
        // those read with it.
        readFoldersInUse();
      }
      if (selectPath !== undefined) {
        const folders = new Set(foldersOf(state.get().entries).map(({ path }) => path));
        // The path itself is among those returned, so for `docs/a.md` the filter leaves `docs` and
        // no file ends up among the open folders.
        openFolders(pathsTo(selectPath ?? '').filter((path) => folders.has(path)));
        change({ selectedPath: selectPath });
      }
      const entry = selectedEntry();
      // The selected path may have disappeared with this listing, or never have been in it.
      if (!entry) change({ selectedPath: null });
      else if (selectPath && !isFolder(entry)) {
        change({ openTabs: pushRecentPath(state.get().openTabs, entry.path) });
      }
      followSelection();
    } catch (error) {
      // A later listing has told more.
      if (ownLoad <= shownLoad || (await findFolderGone(error))) return;
      // Reached only by failures that neither a newer listing nor a missing folder explains.
      repeats.noteFailure();
      unreadError = describeReadFailure({ zh: '文件列表', en: 'the files' }, error);
      change({ error: unreadError, notice: '' });
    } finally {
      // An older load that ends first must not stop the sign of loading while a newer one runs.
      if (ownLoad === loads) change({ isLoading: false });
    }
  }

  function revealRow(path: string): void {
    // A row outside the narrowed tree doesn't exist, so the tree is widened first.
    if (!isInside(path, state.get().scope)) setScope('');
    // Starts at the parent, so a folder that is revealed isn't opened by it.
    const above = new Set(pathsTo(parentFolderOf(path)));
    openFolders(
      foldersOf(state.get().entries).flatMap((folder) => (above.has(folder.path) ? folder.path : [])),
    );
    change({ revealed: { path } });
  }

  function showInTree(path: string, options: SelectOptions): void {
    // Unlike `selectEntry`, this doesn't load what is missing; an unknown path changes nothing.
    const entry = findEntry(path);
    if (!entry) return;
    revealRow(path);
    selectEntry(entry, options);
  }

  const rows = () => {
    const { tree, scope, expanded } = state.get();
    // The same rows in the same order as the tree shows, so the keys step through what the user
    // sees.
    return visibleRows(rootsInScope(tree, scope), expanded).map(({ entry }) => entry);
  };

  function moveTo(entry: TeamWorkspaceEntry | undefined): void {
    // Beyond the first or last row there is no entry, and the selection stays where it is.
    if (!entry) return;
    selectEntry(entry, { expandDir: false, openTab: false });
    change({ revealed: { path: entry.path } });
  }

  function moveBy(step: 1 | -1): void {
    const all = rows();
    // Also -1 when the selected row is hidden in a closed folder or outside the scope. Down then
    // starts at the first row and Up at the last.
    const index = all.findIndex(({ path }) => path === state.get().selectedPath);
    if (index < 0) moveTo(all.at(step === 1 ? 0 : -1));
    else moveTo(all[index + step]);
  }

  // Goes one step inwards: onto the first row if nothing is selected, then opens a closed folder,
  // then enters it. In an open folder without contents no child is found and nothing moves.
  function pressArrowRight(): void {
    const entry = selectedEntry();
    if (!entry) moveBy(1);
    else if (!isFolder(entry)) return;
    else if (!state.get().expanded.get(entry.path)) openFolders([entry.path]);
    else moveTo(rows().find(({ parentPath }) => parentPath === entry.path));
  }

  // The way back: closes an open folder, and otherwise goes to the parent.
  function pressArrowLeft(): void {
    const entry = selectedEntry();
    if (!entry) return;
    const { expanded, scope } = state.get();
    if (isFolder(entry) && expanded.get(entry.path)) {
      change({ expanded: new Map(expanded).set(entry.path, false) });
      return;
    }
    const { parentPath = '' } = entry;
    // The folder that the tree is narrowed to has no row. With scope `docs`, Left on `docs/a.md`
    // therefore stays put.
    if (parentPath && parentPath !== scope && isInside(parentPath, scope)) moveTo(findEntry(parentPath));
  }

  const setTreeMode = (treeMode: TreeMode) => {
    change({ treeMode });
    storage.write(modeKey, treeMode);
  };

  /** Opens or closes every folder that the tree shows. */
  function setAllExpanded(isExpanded: boolean): void {
    // The mode is stored and handed to `expandByMode` with later listings, so the choice reaches
    // beyond the folders known now.
    setTreeMode(isExpanded ? 'subfolders' : 'root');
    const { entries, unread, scope, expanded } = state.get();
    // Unread folders are left out when opening, because each one marked open would cost a request
    // with the next listing. Closing includes them.
    const shown = foldersOf(entries).filter(
      ({ path }) => path !== scope && isInside(path, scope) && !(isExpanded && unread.has(path)),
    );
    // Folders outside the scope keep the state they had.
    change({ expanded: new Map([...expanded, ...shown.map(({ path }) => [path, isExpanded] as const)]) });
  }

  /** A dropped folder comes as a file that nobody can read. */
  async function findFolder(files: readonly File[]): Promise<File | undefined> {
    // All files are asked about at the same time; one without a path, or whose check fails, isn't
    // taken for a folder.
    const areFolders = files.map(async (file) => {
      const path = client.getPathForDroppedFile(file);
      return path !== null && (await client.isDirectory(path).catch(() => false));
    });
    const isFolder = await Promise.all(areFolders);
    return files.find((_, index) => isFolder[index]);
  }

  async function upload(files: readonly File[]): Promise<void> {
    // A second upload is ignored while one is running.
    if (state.get().isUploading || files.length === 0) return;
    const texts = getFilesTexts();
    // Checked for all files before anything is sent, since one that is too large stops the whole
    // upload.
    const tooLarge = files.find(({ size }) => size > MAX_TEAM_UPLOAD_FILE_BYTES);
    if (tooLarge) {
      change({ error: texts.tooLarge(tooLarge.name), notice: '' });
      return;
    }
    // Fixed before the first wait, so selecting something else meanwhile doesn't send the files
    // elsewhere.
    const dirPath = currentFolder();
    change({ isUploading: true, error: '', notice: '' });
    try {
      const folder = await findFolder(files);
      if (folder) {
        change({ error: texts.isFolder(folder.name) });
        // The `finally` below still runs and frees the page for the next upload.
        return;
      }
      // The files are read only after the folder check, because reading a dropped folder would
      // fail with a less helpful message.
      const contents = files.map(async (file) => ({
        name: file.name,
        mimeType: file.type || UNKNOWN_MEDIA_TYPE,
        bytes: new Uint8Array(await file.arrayBuffer()),
      }));
      const { entries } = await client.uploadTeamWorkspaceFiles({
        teamId,
        dirPath,
        overwrite: false,
        files: await Promise.all(contents),
      });
      const [first] = entries;
      // Selects the first uploaded file. If the answer names none, the argument is undefined and
      // the selection stays.
      await loadEntries(first && { selectPath: first.path });
      // Where the answer lists no entries, the number of files sent is given instead.
      change({ notice: texts.uploaded(entries.length || files.length, dirPath) });
    } catch (error) {
      fail(error);
    } finally {
      change({ isUploading: false });
    }
  }

  return {
    state: readonlyType(state),
    preview: preview.state,
    retryPreview: preview.retry,
    currentFolder,
    rootFolder,

    // Starts the first load and hands back the function that closes the screen.
    open(): () => void {
      isOpen = true;
      void loadEntries();
      return () => {
        isOpen = false;
        // Starts a run that nobody uses, so a search still under way counts as outdated and
        // changes nothing.
        startSearch();
        clearTimeout(searchDelay);
        // With `isOpen` false this passes null to the preview, which releases what it holds.
        followSelection();
      };
    },
    refresh: () => loadEntries(),
    /** Takes what others have written, and leaves everything else to the user. */
    follow: () => void loadEntries({ isQuiet: true }),

    selectEntry,
    showInTree,
    upload,
    setScope,
    showRoot(): void {
      setScope('');
      change({ selectedPath: null });
      followSelection();
    },
    search,
    toggleFolder(path: string): void {
      const { expanded } = state.get();
      // A folder without a key counts as closed, so the first toggle opens it.
      change({ expanded: new Map(expanded).set(path, !expanded.get(path)) });
      readFoldersInUse();
    },
    setAllExpanded,
    locate(): void {
      const { selectedPath, openTabs } = state.get();
      // Without a selection the last tab in the row is taken, and without tabs nothing happens.
      const path = selectedPath ?? openTabs.at(-1);
      if (path) showInTree(path, { expandDir: false });
    },

    /** Answers whether the key means something in the tree. */
    pressKey(key: string): boolean {
      const { searchText, renaming, creating } = state.get();
      // While a name or a search is being typed, the arrow keys and Enter belong to the text
      // field.
      if (searchText.trim() || renaming || creating) return false;
      const entry = selectedEntry();
      if (key === 'ArrowDown') moveBy(1);
      else if (key === 'ArrowUp') moveBy(-1);
      else if (key === 'ArrowRight') pressArrowRight();
      else if (key === 'ArrowLeft') pressArrowLeft();
      else if (key === 'Enter' && entry && !isFolder(entry)) selectEntry(entry);
      else return false;
      // Also true for an arrow that had nowhere to go, as on the last row. Enter on a folder isn't
      // taken.
      return true;
    },

    activateTab(path: string): void {
      // A tab whose file isn't listed is ignored.
      const entry = findEntry(path);
      if (entry) selectEntry(entry);
    },
    closeTab(path: string): void {
      const { openTabs, selectedPath } = state.get();
      const index = openTabs.indexOf(path);
      const left = openTabs.filter((other) => other !== path);
      change({ openTabs: left });
      if (path !== selectedPath) return;
      // The right neighbour has moved into the closed tab's place. Of a, b, c, closing b selects
      // c; closing c finds nothing at index 2 and falls back to b. After the last tab nothing is
      // selected.
      change({ selectedPath: left[index] ?? left.at(-1) ?? null });
      followSelection();
    },

    // The default is worked out at the call, so the new folder goes where the selection is then.
    startFolder(parent = currentFolder()): void {
      surroundings.openTree();
      change({ notice: '', creating: { parent, name: '' } });
    },
    typeFolder(name: string): void {
      const { creating } = state.get();
      // Input that arrives after the naming has ended must not bring the field back.
      if (creating) change({ creating: { ...creating, name } });
    },
    cancelFolder: () => endNaming({ creating: null }),
    async submitFolder(): Promise<void> {
      const { creating } = state.get();
      if (!creating) return;
      const texts = getFilesTexts();
      const name = creating.name.trim();
      // An empty name and a forbidden one are told apart in the message, and the field stays open
      // for both.
      if (!name || isBadName(name)) {
        refuseName(name ? texts.folderNameInvalid : texts.folderNameMissing);
        return;
      }
      const path = creating.parent ? `${creating.parent}/${name}` : name;
      try {
        const { entry } = await client.createTeamWorkspaceFolder({ teamId, path });
        // Cleared only after success, so a name that the daemon refuses can still be corrected.
        change({ creating: null });
        await loadEntries({ selectPath: entry?.path ?? path });
        change({ notice: texts.created(name) });
      } catch (error) {
        refuseName(error);
      }
    },

    startRename({ path, name = '' }: TeamWorkspaceEntry): void {
      surroundings.openTree();
      search('');
      // Of the folder that it shows alone, the tree has no row.
      if (path === state.get().scope) setScope('');
      // Comes last, because it opens the folders above the row in the tree that search and scope
      // have left.
      revealRow(path);
      change({ notice: '', renaming: { path, name } });
    },
    typeRename(name: string): void {
      const { renaming } = state.get();
      if (renaming) change({ renaming: { ...renaming, name } });
    },
    cancelRename: () => endNaming({ renaming: null }),
    async submitRename(): Promise<void> {
      const { renaming } = state.get();
      if (!renaming) return;
      const texts = getFilesTexts();
      const { path } = renaming;
      // Compared before trimming and checking, so leaving a name as it was sends no request, even
      // if it would be refused as new.
      if (renaming.name === findEntry(path)?.name) return endNaming({ renaming: null });
      const newName = renaming.name.trim();
      if (!newName || isBadName(newName)) {
        refuseName(texts.nameInvalid);
        return;
      }
      try {
        const { entry } = await client.renameTeamWorkspaceEntry({ teamId, fromPath: path, newName });
        // Without an entry in the answer the old path is kept, and the moves below change nothing.
        const newPath = entry?.path ?? path;
        const { openTabs, expanded, scope } = state.get();
        // For `docs` renamed to `papers`, the tab `docs/a.md` becomes `papers/a.md`, and paths
        // outside the folder stay as they are.
        const move = (other: string) => movedPath(other, path, newPath);
        change({
          renaming: null,
          openTabs: openTabs.map(move),
          expanded: new Map([...expanded].map(([folder, isOpen]) => [move(folder), isOpen])),
          scope: move(scope),
        });
        // Written directly and not through `setScope`, which would check the new path against the
        // old entries, not find it and reset the scope.
        storage.write(scopeKey, move(scope));
        // The tabs name files that only the next listing knows.
        await loadEntries({ selectPath: newPath });
        resources.invalidateProjectResources(teamId, path, resourceScope);
        change({ notice: texts.renamed(newName) });
      } catch (error) {
        refuseName(error);
      }
    },

    askDelete: (deleting: TeamWorkspaceEntry) => change({ notice: '', deleting }),
    cancelDelete: () => change({ deleting: null }),
    async confirmDelete(): Promise<void> {
      const { deleting } = state.get();
      if (!deleting) return;
      // Taken out first, because the state no longer holds the entry when the notice is written.
      const { path, name = '' } = deleting;
      try {
        await client.deleteTeamWorkspaceEntry({ teamId, path });
        change({ deleting: null });
        resources.invalidateProjectResources(teamId, path, resourceScope);
        // Null clears the selection; the deleted file's tab goes because the new listing lacks it.
        await loadEntries({ selectPath: null });
        change({ notice: getFilesTexts().removed(name) });
      } catch (error) {
        // The question is closed after a failure too, and the error takes its place.
        change({ deleting: null });
        fail(error);
      }
    },

    /** Without an entry the shared folder itself. */
    async reveal(entry?: TeamWorkspaceEntry): Promise<void> {
      const target = { rootPath: rootFolder(), relativePath: entry?.path ?? '' };
      // A rejected call and an answer other than true both count as not shown.
      const isShown = await client.revealInFinder(target).catch(() => false);
      if (isShown !== true) change({ error: getFilesTexts().notRevealed });
    },

    async openWindow({ path, name = '', mimeType }: TeamWorkspaceEntry): Promise<void> {
      // The team's id serves as project and scope id too, since the file belongs to the shared
      // folder. The media type is left out when unknown.
      const target: RendererTarget = {
        path,
        title: name,
        ...(mimeType && { mime: mimeType }),
        projectId: teamId,
        teamId,
        scopeId: teamId,
        ...resourceScope,
      };
      // The preview host comes first; a separate window is asked for only if it declines.
      if (surroundings.openInPreviewHost(target, { ...resourceScope, placement: 'window' })) return;
      const isOpened = await client.openPluginRendererWindow({ title: name, target }).catch(() => false);
      if (!isOpened) change({ error: getFilesTexts().notOpened });
    },

    async quote(entry: TeamWorkspaceEntry): Promise<void> {
      const { path, name = '', mimeType } = entry;
      const kind = fileKindOf(entry);
      // Taken before the first wait. If the preview shows this file, its content is handed on;
      // otherwise the quote carries just path, name and type.
      const held = preview.heldOf(path);
      try {
        // Image, video and audio keep their kind, and everything else, such as a PDF or markdown,
        // is quoted as a plain file. Without a lead the target spreads to nothing, and the context
        // still names the project.
        const parts = await surroundings.resourceToDraftParts(
          {
            kind: kind === 'image' || kind === 'video' || kind === 'audio' ? kind : 'file',
            path,
            name,
            ...(mimeType && { mimeType }),
            ...(held?.blob && { blob: held.blob }),
            ...(held && { blobUrl: held.blobUrl }),
          },
          { ...(await surroundings.findLeadTarget()), fileProjectId: teamId },
        );
        // Without parts there is nothing to insert, and the receiver isn't called.
        if (parts.length > 0) surroundings.onQuote(parts);
      } catch (error) {
        fail(error);
      }
    },
  };
}

/**
 * Derived from what the function returns, so a member added there is part of the type at once.
 */
export type FilesStore = ReturnType<typeof createFilesStore>;
