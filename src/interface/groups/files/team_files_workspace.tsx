/*
 * Renders the file workspace of one team: a resizable tree pane beside a row of open tabs and a
 * view of the selected entry. One files store, created per mounted workspace, holds the shared
 * state; the parts subscribe to it and report clicks, key presses and drops by calling its
 * methods, so they talk to each other only through it. The selection decides the main view: a
 * folder gets a listing, a file gets a preview, and no matching entry gets a guide. Uploads start
 * from a hidden file input or a drop on the workspace, and both end in the store's upload. Effects
 * open the store after mounting and connect it to window and file news.
 */
import { useStore } from '@nanostores/react';
import {
  AppWindow,
  ExternalLink,
  Folder,
  FolderPlus,
  FolderX,
  type LucideIcon,
  PanelLeftOpen,
  Pencil,
  Quote,
  Trash2,
  Upload,
  X,
} from 'lucide-react';
import { computed } from 'nanostores';
import { type DragEvent, Fragment, type ReactNode, useEffect, useRef, useState } from 'react';
import type { TeamWorkspaceEntry } from '../../../shared/api/team_file_records';
import type { Team } from '../../../shared/api/team_records';
import { sum } from '../../../shared/sum';
import { resourceToDraftParts } from '../../composer/attachments/quoted_resource';
import type { DraftPart } from '../../composer/draft/draft_parts';
import { getPathForDroppedFile } from '../../data/attachment_operations';
import { isDirectory } from '../../data/project_operations';
import { revealInFinder } from '../../data/resource_operations';
import * as teamOperations from '../../data/team_operations';
import { openPluginRendererWindow } from '../../data/window_operations';
import { Button } from '../../design/button';
import { ConfirmDialog } from '../../design/confirm_dialog';
import { EmptyState } from '../../design/empty_state';
import { handFocusTo } from '../../design/focus_handover';
import { IconButton } from '../../design/icon_button';
import { LoadingLine } from '../../design/loading_line';
import { mergeClasses } from '../../design/merge_classes';
import { StayingMessages } from '../../design/message_lines';
import { useTabRow } from '../../design/tab_row';
import { useEscape } from '../../design/use_escape';
import { usePanelCollapsed, usePanelWidth } from '../../navigation/panels/panel_hooks';
import { PanelResizer } from '../../navigation/panels/panel_resizer';
import { panelSizes } from '../../navigation/panels/panel_sizes';
import { resourceBlobCache } from '../../resources/resource_blob_cache';
import { openInPreviewHost } from '../../rich_content/entities/preview_host';
import { onFilesWritten } from '../../stores/file_news';
import { pageStorage } from '../../stores/page_storage';
import { onPossibleChange } from '../../stores/window_news';
import { groupLiveStore } from '../../team_store/group_live_store';
import { PRINCIPAL } from '../../team_store/group_state';
import { showName } from '../../texts/visible_controls';
import { useWorkTexts } from '../work_texts';
import { EntryIcon } from './entry_icon';
import { formatFileSize, formatFileTime } from './file_kinds';
import { createFilesStore, type FilesStore } from './files_store';
import { useFilesTexts } from './files_texts';
import { FilesMessages, FilesTreePane } from './files_tree_pane';
import { TeamFilePreview } from './team_file_preview';
import { compareEntries, isFolder, lastSegmentOf, pathsTo } from './workspace_tree';

/**
 * The team and space ids together form the key of the mounted workspace, so a change of either
 * builds a new store. The callbacks may change at any render without that happening.
 */
interface FilesTabProps {
  team: Team;
  spaceId: string | null;
  onQuoteToConversation(parts: readonly DraftPart[]): void;
  onOpenSettings(): void;
}

/**
 * Ties together the width and collapse hooks, the resizer, the store's request to open the tree
 * and the focus handover. They must all use the same id, or expanding would act on a different
 * panel from the one drawn here.
 */
const PANEL_ID = 'work-files-tree';
/**
 * Passed both to the width hook and to the resizer as its default, so the two agree on the
 * starting width in pixels.
 */
const PANEL_WIDTH = 288;

interface PartProps {
  store: FilesStore;
  /** Lets the user choose files, for the folder or for the current one. */
  onUpload(folder?: TeamWorkspaceEntry): void;
}

/**
 * Apart from the icon and the children, these props are passed straight to the button, so a prop
 * added here reaches it too.
 */
interface ActionProps {
  icon: LucideIcon;
  testid: string;
  onClick(): void;
  children: ReactNode;
}

/**
 * The remaining props are spread after the variant and size. Since the props type has neither,
 * each action keeps the same small outlined look.
 */
const Action = ({ icon: Icon, children, ...rest }: ActionProps) => (
  <Button variant="outline" size="xs" {...rest}>
    <Icon aria-hidden />
    {children}
  </Button>
);

/**
 * Draws a tab for each open path and marks the one equal to the selected path. The selection may
 * also be a path without a tab, in which case none is marked.
 */
function OpenTabs({ store }: { store: FilesStore }) {
  const texts = useFilesTexts();
  const { openTabs, selectedPath, entries } = useStore(store.state);
  // Has to run before the early return below, because React needs the same hooks in the same order
  // on each render, also when no tab is open.
  const tabRow = useTabRow(selectedPath);
  if (openTabs.length === 0) return null;
  return (
    <div
      ref={tabRow}
      role="tablist"
      aria-label={texts.tabs}
      data-testid="team-files-tabs"
      className="flex shrink-0 overflow-x-auto [scrollbar-width:none] border-border-subtle border-b bg-muted/subtle"
    >
      {openTabs.map((path) => {
        // Tabs are kept as paths, so one can be open while its entry is not in the list. It then
        // takes its label from the path and shows no icon, but can still be activated and closed.
        const entry = entries.find((each) => each.path === path);
        const label = entry?.name ?? lastSegmentOf(path);
        const isCurrent = path === selectedPath;
        return (
          <span
            key={path}
            role="presentation"
            className={mergeClasses(
              'group/tab flex h-control-md max-w-sidebar shrink-0 items-center gap-stack border-border-subtle border-r pr-item-gap text-muted-foreground text-xs',
              isCurrent && 'bg-background text-foreground shadow-[inset_0_-2px_var(--foreground)]',
            )}
          >
            <button
              type="button"
              role="tab"
              aria-selected={isCurrent}
              title={showName(path)}
              data-testid={`team-files-tab-${path}`}
              onClick={() => store.activateTab(path)}
              onKeyDown={({ key }) => key === 'Delete' && store.closeTab(path)}
              className="flex h-full min-w-none items-center gap-item-gap-sm pl-card-compact outline-none focus-visible:ring-2 focus-visible:ring-ring focus-visible:ring-inset"
            >
              {entry && <EntryIcon entry={entry} />}
              <span className="truncate">{label}</span>
            </button>
            {/* For the pointer: a list of tabs may hold nothing else, so by keyboard Delete closes one. */}
            <button
              type="button"
              aria-hidden
              tabIndex={-1}
              aria-label={texts.closeTab(label)}
              title={texts.closeTab(label)}
              data-testid={`team-files-tab-close-${path}`}
              onClick={() => store.closeTab(path)}
              className="flex size-icon-lg shrink-0 items-center justify-center rounded-sm outline-none hover:bg-muted focus-visible:ring-2 focus-visible:ring-ring"
            >
              <X aria-hidden className="size-icon-2xs" />
            </button>
          </span>
        );
      })}
    </div>
  );
}

/**
 * Builds one button per step of the path, after a button for the root. A step reveals that entry
 * in the tree, and the last one, equal to the whole path, is marked as the current page.
 */
function Breadcrumbs({ store, path }: { store: FilesStore; path: string }) {
  const texts = useFilesTexts();
  // The emphasis of the last step hangs on its aria-current attribute, so removing that attribute
  // would change the look as well as what a screen reader says.
  const crumbClass =
    'min-w-none truncate rounded-sm outline-none hover:text-foreground focus-visible:ring-2 focus-visible:ring-ring aria-[current]:font-medium aria-[current]:text-foreground';
  return (
    <nav
      aria-label={texts.breadcrumbs}
      data-testid="team-files-breadcrumbs"
      className="flex min-w-none items-center gap-item-gap-sm text-muted-foreground text-xs"
    >
      <button
        type="button"
        data-testid="team-files-crumb-root"
        onClick={store.showRoot}
        className={mergeClasses(crumbClass, 'shrink-0')}
      >
        {texts.root}
      </button>
      {pathsTo(path).map((crumb) => (
        <Fragment key={crumb}>
          <span aria-hidden>›</span>
          <button
            type="button"
            data-testid={`team-files-crumb-${crumb}`}
            aria-current={crumb === path ? 'page' : undefined}
            onClick={() => store.showInTree(crumb, {})}
            className={crumbClass}
          >
            {lastSegmentOf(crumb)}
          </button>
        </Fragment>
      ))}
    </nav>
  );
}

/**
 * The child entries are worked out once by the parent and shared by the header, which counts them,
 * and the listing, which shows them, so both speak of the same set.
 */
interface EntryProps extends PartProps {
  entry: TeamWorkspaceEntry;
  childEntries: readonly TeamWorkspaceEntry[];
}

/**
 * Shows the path and details of the selected entry with its actions. Folders offer a new subfolder
 * and an upload, files offer quoting and a separate window; reveal, rename and delete are there
 * for both. The name and full path are also rendered for screen readers only.
 */
function EntryHeader({ store, onUpload, entry, childEntries }: EntryProps) {
  const texts = useFilesTexts();
  const { unread } = useStore(store.state);
  // A file is described by size and time, a folder by the number of its direct children and time.
  // The folder count waits until the path has left the unread set, since a count before that could
  // claim too few.
  function describe(): string {
    const time = formatFileTime(entry.modifiedAtUnixMs);
    if (!isFolder(entry)) return texts.fileMeta(formatFileSize(entry.sizeBytes), time);
    // The line keeps its place until the folder is read.
    return unread.has(entry.path) ? '\u00a0' : texts.folderMeta(childEntries.length, time);
  }
  return (
    <header className="flex shrink-0 flex-wrap items-center gap-x-panel gap-y-item-gap border-border-subtle border-b px-panel py-card-pad-sm">
      <div className="flex min-w-preset flex-1 flex-col gap-micro">
        <Breadcrumbs store={store} path={entry.path} />
        <h2 data-testid="team-files-selected-name" className="sr-only">
          {entry.name}
        </h2>
        <span data-testid="team-files-selected-path" className="sr-only">
          {entry.path}
        </span>
        <span data-testid="team-files-selected-meta" className="text-2xs text-muted-foreground">
          {describe()}
        </span>
      </div>
      <div className="flex flex-wrap items-center gap-stack">
        {isFolder(entry) ? (
          <>
            <Action
              icon={FolderPlus}
              testid="team-files-dir-mkdir"
              onClick={() => store.startFolder(entry.path)}
            >
              {texts.newSubfolder}
            </Action>
            <Action icon={Upload} testid="team-files-dir-upload" onClick={() => onUpload(entry)}>
              {texts.uploadHere}
            </Action>
          </>
        ) : (
          <>
            <Action icon={Quote} testid="team-files-quote-btn" onClick={() => store.quote(entry)}>
              {texts.quote}
            </Action>
            <Action
              icon={AppWindow}
              testid="team-files-open-window-btn"
              onClick={() => store.openWindow(entry)}
            >
              {texts.openWindow}
            </Action>
          </>
        )}
        <IconButton
          variant="ghost"
          size="icon-xs"
          tip={texts.reveal}
          testid="team-files-reveal-btn"
          onClick={() => store.reveal(entry)}
        >
          <ExternalLink aria-hidden />
        </IconButton>
        <IconButton
          variant="ghost"
          size="icon-xs"
          tip={texts.rename}
          testid="team-files-rename-btn"
          onClick={() => store.startRename(entry)}
        >
          <Pencil aria-hidden />
        </IconButton>
        <IconButton
          variant="destructive-ghost"
          size="icon-xs"
          tip={texts.remove}
          testid="team-files-delete-btn"
          onClick={() => store.askDelete(entry)}
        >
          <Trash2 aria-hidden />
        </IconButton>
      </div>
    </header>
  );
}

/**
 * Goes through the states of a folder in order: not read yet, read but empty, and read with
 * children. Choosing a child selects it in the store, which makes the parent render that entry
 * instead.
 */
function FolderListing({ store, onUpload, entry, childEntries }: EntryProps) {
  const texts = useFilesTexts();
  const { unread, error } = useStore(store.state);
  // Must come before the check for an empty list. An unread folder may have no known children yet,
  // and would otherwise be announced as empty.
  if (unread.has(entry.path)) {
    // With an error in the store the loading line gives way to a retry button, so a failed read
    // does not look like one still running.
    return error ? (
      <Button variant="outline" size="sm" className="m-auto" onClick={store.refresh}>
        {texts.retry}
      </Button>
    ) : (
      <LoadingLine>{texts.reading}</LoadingLine>
    );
  }
  // Reached only for a folder that has been read, so no children here means there is nothing
  // listed in it.
  if (childEntries.length === 0) {
    return (
      <div className="m-auto flex flex-col items-center gap-card-gap text-muted-foreground text-sm">
        <Folder aria-hidden strokeWidth={1.5} className="size-icon-xl" />
        <span data-testid="team-files-dir-empty">{texts.emptyFolder}</span>
        <span className="flex gap-item-gap">
          <Action icon={Upload} testid="team-files-dir-empty-upload" onClick={() => onUpload(entry)}>
            {texts.upload}
          </Action>
          <Action
            icon={FolderPlus}
            testid="team-files-dir-empty-mkdir"
            onClick={() => store.startFolder(entry.path)}
          >
            {texts.newSubfolder}
          </Action>
        </span>
      </div>
    );
  }
  return (
    <div className="grid min-h-none grid-cols-[repeat(auto-fill,minmax(200px,1fr))] content-start gap-item-gap overflow-y-auto p-panel">
      {childEntries.map((child) => (
        <button
          key={child.path}
          type="button"
          title={child.name}
          data-testid={`team-files-dir-child-${child.path}`}
          onClick={() => store.selectEntry(child)}
          className="flex items-center gap-item-gap rounded-lg border border-border-subtle bg-card px-card-compact py-badge-inset text-left text-xs shadow-sm outline-none transition-colors hover:border-accent-border focus-visible:ring-2 focus-visible:ring-ring"
        >
          <EntryIcon entry={child} />
          <span className="min-w-none flex-1 truncate">{child.name}</span>
          {!isFolder(child) && (
            <span className="shrink-0 text-2xs text-muted-foreground tabular-nums">
              {formatFileSize(child.sizeBytes)}
            </span>
          )}
        </button>
      ))}
    </div>
  );
}

/**
 * Stands in the main area when no listed entry matches the selection. It sums up the known entries
 * and offers the actions for the workspace as a whole; the counts stay hidden until a listing
 * exists, and a truncated listing is worded as partial.
 */
function Guide({ store, onUpload }: PartProps) {
  const texts = useFilesTexts();
  const { entries, isListed, isTruncated } = useStore(store.state);
  const files = entries.filter((entry) => !isFolder(entry));
  // The default covers only a missing size; the finite check also turns null, NaN and infinity
  // into 0. Sizes of 100, undefined and NaN become 100, 0 and 0, so the total is 100 rather than
  // NaN.
  const sizes = files.map(({ sizeBytes = 0 }) => (Number.isFinite(sizeBytes) ? sizeBytes : 0));
  // Whatever is not a file counts as a folder: 10 entries with 7 files are given as 7 files and 3
  // folders.
  const summary = texts.summary(files.length, entries.length - files.length, formatFileSize(sum(sizes)));
  return (
    <EmptyState
      icon={Folder}
      heading={texts.guide}
      hint={
        <span data-testid="team-files-summary" className="break-all text-xs">
          {isListed && (isTruncated ? texts.listedPart(summary) : summary)}
          <br />
          {texts.folderLine(store.rootFolder() || texts.pending)}
        </span>
      }
      testid="team-files-guide"
    >
      <span className="flex flex-wrap justify-center gap-item-gap">
        <Action icon={Upload} testid="team-files-guide-upload" onClick={() => onUpload()}>
          {texts.upload}
        </Action>
        <Action icon={FolderPlus} testid="team-files-guide-mkdir" onClick={() => store.startFolder('')}>
          {texts.newFolder}
        </Action>
        <Action icon={ExternalLink} testid="team-files-guide-reveal" onClick={() => store.reveal()}>
          {texts.reveal}
        </Action>
      </span>
    </EmptyState>
  );
}

/**
 * Replaces the whole main view while the store reports the root folder as gone. The user can open
 * the settings or look again; the second button is disabled during loading, so that it cannot
 * start another refresh meanwhile.
 */
function FolderGone({ store, onOpenSettings }: PartProps & Pick<FilesTabProps, 'onOpenSettings'>) {
  const texts = useFilesTexts();
  const { openSettings } = useWorkTexts();
  const { isLoading } = useStore(store.state);
  return (
    <div role="alert" className="m-auto">
      <EmptyState
        icon={FolderX}
        heading={texts.goneTitle}
        hint={
          <>
            <span className="break-all font-mono text-xs">{store.rootFolder()}</span>
            <br />
            {texts.goneText}
          </>
        }
        testid="team-files-gone"
      >
        <span className="flex flex-wrap justify-center gap-item-gap">
          <Button size="sm" testid="team-files-gone-settings" onClick={onOpenSettings}>
            {openSettings}
          </Button>
          <Button variant="outline" size="sm" disabled={isLoading} onClick={store.refresh}>
            {texts.lookAgain}
          </Button>
        </span>
      </EmptyState>
    </div>
  );
}

/**
 * Chooses the main view from the store's state and looks the selected path up anew on each render,
 * so a renewed listing brings its fresh entry without any copy kept here.
 */
function Selected(props: PartProps & Pick<FilesTabProps, 'team' | 'spaceId' | 'onOpenSettings'>) {
  const { store, team, spaceId } = props;
  const { entries, selectedPath, isFolderGone } = useStore(store.state);
  const preview = useStore(store.preview);
  const entry = entries.find(({ path }) => path === selectedPath);
  // Comes before the lookup result is used, because entries from an earlier listing may still
  // match the selection although the root folder is gone.
  if (isFolderGone) return <FolderGone {...props} />;
  if (!entry) return <Guide {...props} />;
  // Takes direct children only, not deeper descendants. Sorting in place is harmless here, as
  // filter has already made a new array and the store's own list keeps its order.
  const childEntries = isFolder(entry)
    ? entries.filter(({ parentPath }) => parentPath === entry.path).sort(compareEntries)
    : [];
  return (
    <>
      <EntryHeader {...props} entry={entry} childEntries={childEntries} />
      {isFolder(entry) ? (
        <div data-testid="team-files-dir-listing" className="flex min-h-none flex-1 flex-col">
          <FolderListing {...props} entry={entry} childEntries={childEntries} />
        </div>
      ) : (
        <TeamFilePreview
          {...preview}
          entry={entry}
          teamId={team.id}
          spaceId={spaceId}
          onRetry={store.retryPreview}
          onReveal={() => store.reveal(entry)}
        />
      )}
    </>
  );
}

/**
 * Is open exactly as long as the store holds an entry to delete. Confirming and cancelling are
 * both left to the store, so no open flag is kept here that could disagree with it.
 */
function DeleteDialog({ store }: { store: FilesStore }) {
  const texts = useFilesTexts();
  const { deleting } = useStore(store.state);
  if (!deleting) return null;
  return (
    <ConfirmDialog
      title={texts.removeTitle(deleting.name ?? '')}
      question={isFolder(deleting) ? texts.removeFolderText : texts.removeFileText}
      action={texts.confirmRemove}
      testids={{
        dialog: 'team-files-delete-dialog',
        confirm: 'team-files-delete-confirm',
        cancel: 'team-files-delete-cancel',
      }}
      onConfirm={store.confirmDelete}
      onClose={store.cancelDelete}
    >
      <p title={deleting.path} className="truncate font-mono text-muted-foreground text-xs">
        {showName(deleting.path)}
      </p>
    </ConfirmDialog>
  );
}

/**
 * True while a rename or a new folder is being entered and no delete question is open. The delete
 * dialog takes precedence, so Escape does not cancel the naming behind it.
 */
const isNamingIn = ({ deleting, renaming, creating }: ReturnType<FilesStore['state']['get']>) =>
  !deleting && !!(renaming || creating);

/** As long-lived as the cache of what was read. */
const knownVersions = new Map<string, string>();

/**
 * Owns the store and what belongs to the workspace as a whole: its effects, the Escape key, the
 * file input, dropping and the panel layout. The parts below receive the store and subscribe to
 * what they need.
 */
function Workspace({ team, spaceId, onQuoteToConversation, onOpenSettings }: FilesTabProps) {
  const texts = useFilesTexts();
  const quote = useRef(onQuoteToConversation);
  // Renewed on each render, so the store, which is created only once, still reaches the latest
  // callback. Handing the callback over directly would freeze the one from the first render.
  quote.current = onQuoteToConversation;
  // The initializer keeps one store for the life of the component. It captures the first team and
  // space, which is enough because other ids remount the workspace through its key.
  const [store] = useState(() =>
    createFilesStore({
      team,
      spaceId,
      client: {
        ...teamOperations,
        isDirectory,
        getPathForDroppedFile,
        revealInFinder,
        openPluginRendererWindow,
      },
      resources: resourceBlobCache,
      storage: pageStorage,
      openInPreviewHost,
      resourceToDraftParts,
      // Passed as a function, so the conversation is looked up or created only when the store asks
      // for it, not when the workspace mounts.
      findLeadTarget: () => groupLiveStore.ensureConversation(team.id, PRINCIPAL),
      knownVersions,
      onQuote: (parts) => quote.current(parts),
      openTree: () => panelSizes.expandPanel(PANEL_ID),
    }),
  );
  // What open returns becomes the effect's cleanup, so it must stay a function or undefined. The
  // two effects below likewise hand their subscription's return value to React.
  useEffect(() => store.open(), [store]);
  useEffect(() => onPossibleChange(() => void store.refresh()), [store]);
  // The method is passed without its object, as refresh, showRoot and others are elsewhere, so the
  // store's methods must work without relying on "this".
  useEffect(() => onFilesWritten(store.follow), [store]);
  // The derived store is made once and yields a plain boolean. The workspace therefore renders
  // again when naming starts or ends, not on every change of the store's state.
  const isNaming = useStore(useState(() => computed(store.state, isNamingIn))[0]);
  // Reads the state when Escape is pressed rather than at render. A rename is cancelled first;
  // otherwise it must be the new folder, since one of the two is set while this is active.
  useEscape(isNaming, () => (store.state.get().renaming ? store.cancelRename() : store.cancelFolder()));
  const width = usePanelWidth(PANEL_ID, PANEL_WIDTH);
  // When collapsed, the shell shrinks to 12 pixels, the tree is unmounted and the file messages
  // move to a strip above the tabs, so they stay visible.
  const isCollapsed = usePanelCollapsed(PANEL_ID);
  const chooser = useRef<HTMLInputElement>(null);
  const [isDropping, setDropping] = useState(false);

  // The file input's change event carries files but no folder, so the target is put into the
  // selection before the chooser opens. The options keep this from expanding the folder or opening
  // a tab. Without a folder the current selection stands.
  const upload = (folder?: TeamWorkspaceEntry) => {
    if (folder) store.selectEntry(folder, { expandDir: false, openTab: false });
    chooser.current?.click();
  };
  // Checks the types because browsers keep the file list empty until the drop. Dragged text or
  // links do not match and keep their normal behaviour.
  const carriesFiles = ({ dataTransfer }: DragEvent) => dataTransfer.types.includes('Files');
  // Serves both enter and over, since a browser allows a drop only where these events are
  // cancelled. Setting the flag again on each over event changes nothing once it is true.
  const offerPlace = (event: DragEvent) => {
    if (!carriesFiles(event)) return;
    event.preventDefault();
    event.dataTransfer.dropEffect = 'copy';
    setDropping(true);
  };
  return (
    <section
      aria-label={texts.workspace}
      data-testid="team-files-workspace"
      className="relative flex h-full min-h-none min-w-none"
      onDragEnter={offerPlace}
      onDragOver={offerPlace}
      onDragLeave={(event) => {
        const { relatedTarget, currentTarget } = event;
        // Leave events also bubble up from children while the pointer moves inside the section.
        // The hint goes away only if the element being entered lies outside, or is null, as when
        // the drag leaves the window.
        if (!(relatedTarget instanceof Node && currentTarget.contains(relatedTarget))) setDropping(false);
      }}
      onDrop={(event) => {
        if (!carriesFiles(event)) return;
        // Without this the browser would handle the dropped files itself, for example by opening
        // one in place of the app.
        event.preventDefault();
        setDropping(false);
        // The list is copied into an array at once, because the drag data can no longer be read
        // after the event has ended.
        void store.upload([...event.dataTransfer.files]);
      }}
    >
      <input
        ref={chooser}
        type="file"
        multiple
        hidden
        data-testid="team-files-upload-input"
        onChange={({ currentTarget }) => {
          // Must be copied before the value is cleared below, as clearing the input also empties
          // its file list and nothing would be left to upload.
          const files = [...(currentTarget.files ?? [])];
          // The same files can be chosen again.
          currentTarget.value = '';
          void store.upload(files);
        }}
      />
      <div
        data-testid="team-files-tree-shell"
        style={{ width: isCollapsed ? 12 : width }}
        className="relative flex min-h-none shrink-0 flex-col border-border-subtle border-r bg-card"
      >
        {!isCollapsed && <FilesTreePane store={store} uploadTo={upload} onUpload={() => upload()} />}
        <PanelResizer
          panelId={PANEL_ID}
          side="right"
          defaultWidth={PANEL_WIDTH}
          minWidth={180}
          maxWidth={640}
          collapseThreshold={120}
          collapsed={isCollapsed}
        />
      </div>
      <div className="flex min-h-none min-w-none flex-1 flex-col">
        {isCollapsed && (
          <div className="flex shrink-0 flex-wrap gap-stack border-border-subtle border-b px-panel py-stack">
            <Button
              variant="ghost"
              size="xs"
              testid="team-files-expand-tree"
              onClick={() => {
                // Expanding removes the strip with this very button, which would drop the keyboard
                // focus, so the focus is then handed to the panel's resizer.
                panelSizes.expandPanel(PANEL_ID);
                handFocusTo(`panel-resizer-${PANEL_ID}`);
              }}
            >
              <PanelLeftOpen aria-hidden />
              {texts.expandPane}
            </Button>
            <StayingMessages>
              <FilesMessages store={store} />
            </StayingMessages>
          </div>
        )}
        <OpenTabs store={store} />
        <Selected
          store={store}
          onUpload={upload}
          team={team}
          spaceId={spaceId}
          onOpenSettings={onOpenSettings}
        />
      </div>
      {isDropping && (
        <div
          role="status"
          data-testid="team-files-drop-hint"
          className="pointer-events-none absolute inset-item-gap z-10 flex flex-col items-center justify-center gap-item-gap rounded-xl border-2 border-ring border-dashed bg-background/near-solid text-sm"
        >
          <Upload aria-hidden className="size-icon-lg text-primary" />
          <span className="font-medium">{texts.dropHint(store.currentFolder() || texts.dropRoot)}</span>
          <span className="text-muted-foreground text-xs">{texts.dropLimit}</span>
        </div>
      )}
      <DeleteDialog store={store} />
    </section>
  );
}

/** The files that the members of a project group share. */
export const TeamFilesWorkspace = (props: FilesTabProps) => (
  <Workspace key={`${props.team.id} ${props.spaceId}`} {...props} />
);
