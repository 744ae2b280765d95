/*
 * Draws the shared folder's tree with its toolbar, messages and a form for a new folder. The parts
 * subscribe to the one FilesStore they are given and call its methods; what these change comes
 * back as new state and a new render. The pane picks its body from that state in a fixed order:
 * loading, search results, the tree of the chosen scope, and the empty notice only when nothing
 * before it applies. Names typed for a new folder or a rename live in the store as well, which
 * lets the pane tell whether there is unsaved work.
 */
import { useStore } from '@nanostores/react';
import {
  ChevronsDownUp,
  ChevronsUpDown,
  ExternalLink,
  Folder,
  FolderPlus,
  LoaderCircle,
  type LucideIcon,
  RotateCw,
  Target,
  Upload,
  X,
} from 'lucide-react';
import { type KeyboardEvent, useEffect, useId, useMemo, useRef } from 'react';
import { Button } from '../../design/button';
import { isEditableTarget } from '../../design/editable_target';
import { IconButton } from '../../design/icon_button';
import { Input } from '../../design/input';
import { LoadingLine } from '../../design/loading_line';
import { mergeClasses } from '../../design/merge_classes';
import { ErrorLine, NoticeLine } from '../../design/message_lines';
import { SearchField } from '../../design/search_field';
import { Select, SelectContent, SelectItem, SelectTrigger } from '../../design/select';
import { useUnsavedWork } from '../../design/use_unsaved_work';
import { showName } from '../../texts/visible_controls';
import { fieldKeys } from '../field_keys';
import { EntryIcon } from './entry_icon';
import type { FilesStore } from './files_store';
import { useFilesTexts } from './files_texts';
import { RowAction, type RowCommands, TreeRow } from './tree_row';
import {
  folderChoices,
  rootsInScope,
  searchEntries,
  visibleRows,
  type WorkspaceTreeNode,
} from './workspace_tree';

interface ToolProps {
  icon: LucideIcon;
  tip: string;
  /**
   * Handed to IconButton beside the tip. When it is left out, the tip serves as both.
   */
  label?: string;
  testid: string;
  isDisabled?: boolean;
  /**
   * Only turns the icon. It doesn't block the button, so a caller who wants both passes isDisabled
   * too.
   */
  isSpinning?: boolean;
  onClick(): void;
}

function Tool({ icon: Icon, tip, label = tip, testid, isDisabled, isSpinning, onClick }: ToolProps) {
  return (
    <IconButton
      variant="ghost"
      size="icon-xs"
      className="min-h-icon-lg min-w-icon-lg text-muted-foreground"
      tip={tip}
      label={label}
      testid={testid}
      disabled={isDisabled}
      onClick={onClick}
    >
      <Icon aria-hidden className={mergeClasses('size-icon-xs', isSpinning && 'animate-spin')} />
    </IconButton>
  );
}

interface PaneProps extends RowCommands {
  /** Lets the user choose files for the current folder. */
  onUpload(): void;
}

/**
 * Refresh and upload are blocked and spin while their own work runs, so these buttons can't start
 * it twice. The others stay usable meanwhile.
 */
function Tools({ store, onUpload }: PaneProps) {
  const texts = useFilesTexts();
  const { entries, scope, isLoading, isUploading, searchText } = useStore(store.state);
  // Typing in the search field changes the store's state and renders this again, so the choices
  // are worked out anew only when entries is another array.
  const folders = useMemo(() => folderChoices(entries), [entries]);
  // Some store methods are handed over bare, such as setScope and refresh, so they must work
  // without being called on the store. reveal is wrapped because it takes an entry, as in the
  // search results, and a click event passed on by the button would land in that place.
  return (
    <div className="flex flex-col gap-item-gap-sm border-border-subtle border-b p-item-gap">
      <div className="flex items-center">
        <Select value={scope} onValueChange={store.setScope}>
          <SelectTrigger
            size="sm"
            aria-label={texts.scope}
            testid="team-files-scope-select"
            placeholder={texts.root}
            className="mr-stack min-w-none flex-1 text-xs"
          />
          <SelectContent>
            <SelectItem value="">{texts.root}</SelectItem>
            {folders.map((path) => (
              <SelectItem key={path} value={path}>
                {showName(path)}
              </SelectItem>
            ))}
          </SelectContent>
        </Select>
        {scope && (
          <Tool
            icon={X}
            tip={texts.backToRoot}
            testid="team-files-scope-clear"
            onClick={() => store.setScope('')}
          />
        )}
        <Tool icon={Target} tip={texts.locate} testid="team-files-locate-btn" onClick={store.locate} />
        <Tool
          icon={ChevronsUpDown}
          tip={texts.expandAll}
          testid="team-files-expand-all"
          onClick={() => store.setAllExpanded(true)}
        />
        <Tool
          icon={ChevronsDownUp}
          tip={texts.collapseAll}
          testid="team-files-collapse-all"
          onClick={() => store.setAllExpanded(false)}
        />
        <Tool
          icon={RotateCw}
          tip={texts.refreshTip}
          label={texts.refresh}
          testid="team-files-refresh-btn"
          isDisabled={isLoading}
          isSpinning={isLoading}
          onClick={store.refresh}
        />
      </div>
      <div className="flex items-center">
        <SearchField
          className="mr-stack min-w-none flex-1"
          size="xs"
          aria-label={texts.searchLabel}
          placeholder={texts.searchPlaceholder}
          testid="team-files-search"
          value={searchText}
          onValueChange={store.search}
        />
        <Tool
          icon={FolderPlus}
          tip={texts.newFolder}
          testid="team-files-mkdir-btn"
          onClick={() => store.startFolder()}
        />
        <Tool
          icon={isUploading ? LoaderCircle : Upload}
          tip={texts.upload}
          testid="team-files-upload-btn"
          isDisabled={isUploading}
          isSpinning={isUploading}
          onClick={onUpload}
        />
        <Tool
          icon={ExternalLink}
          tip={texts.reveal}
          label={texts.revealRoot}
          testid="team-files-open-root-btn"
          onClick={() => store.reveal()}
        />
      </div>
    </div>
  );
}

function SearchResults({ store }: { store: FilesStore }) {
  const texts = useFilesTexts();
  const { entries, found, search, searchText, selectedPath } = useStore(store.state);
  // The Map keeps one entry for each path. Since entries come after found, the listed entry wins
  // where both have the same path, though it keeps the place that found gave it.
  const results = useMemo(
    () =>
      searchEntries(
        [...new Map([...found, ...entries].map((entry) => [entry.path, entry])).values()],
        searchText,
      ),
    [entries, found, searchText],
  );
  // Matches among the entries already there show at once, even while the search still runs. With
  // no match yet, a running search shows the loading line, and in any other state but 'done'
  // nothing is drawn.
  if (results.length === 0 && search !== 'done')
    return search === 'running' && <LoadingLine>{texts.reading}</LoadingLine>;
  // The search is done by now, so it's true that nothing matches. Without the check above, this
  // would flash up before the answer is in.
  if (results.length === 0) {
    return (
      <p data-testid="team-files-search-empty" className="p-panel text-center text-muted-foreground text-xs">
        {texts.noMatch(searchText)}
      </p>
    );
  }
  return (
    <ul aria-label={texts.results} className="flex flex-col gap-micro">
      {results.map((entry) => (
        <li
          key={entry.path}
          className={mergeClasses(
            'flex items-center rounded-md pr-stack hover:bg-muted/half',
            entry.path === selectedPath && 'bg-accent-soft text-accent-foreground hover:bg-accent-soft',
          )}
        >
          <button
            type="button"
            data-testid={`team-files-search-row-${entry.path}`}
            aria-current={entry.path === selectedPath}
            onClick={() => store.selectEntry(entry)}
            className="flex min-w-none flex-1 items-center gap-item-gap rounded-md px-item-gap py-stack text-left outline-none focus-visible:ring-2 focus-visible:ring-ring"
          >
            <EntryIcon entry={entry} />
            <span className="flex min-w-none flex-col">
              <span className="truncate text-xs">{entry.name}</span>
              <span className="truncate text-2xs text-muted-foreground">{showName(entry.path)}</span>
            </span>
          </button>
          <RowAction
            icon={ExternalLink}
            tip={texts.reveal}
            label={texts.revealEntry(entry.name ?? '')}
            testid={`team-files-reveal-row-${entry.path}`}
            onClick={() => store.reveal(entry)}
          />
        </li>
      ))}
    </ul>
  );
}

function Tree({ roots, ...commands }: RowCommands & { roots: readonly WorkspaceTreeNode[] }) {
  const texts = useFilesTexts();
  const { store } = commands;
  const { expanded, selectedPath, renaming, revealed } = useStore(store.state);
  const treeId = useId();
  const tree = useRef<HTMLDivElement>(null);
  // The tree is drawn as a flat list: visibleRows leaves out what lies in closed folders, and each
  // row carries its level. A path missing from expanded counts as closed.
  const rows = useMemo(() => visibleRows(roots, expanded), [roots, expanded]);
  // The effect below builds the same id by hand to find a row, so the two have to change together.
  const idOf = (path: string) => `${treeId}-${path}`;

  // Depends on the revealed object and not on its path, so a new object with the same path scrolls
  // again. The rows aren't a dependency: the row has to be drawn in the same render that brings
  // the new value, with the folders above it open.
  useEffect(() => {
    if (!revealed) return;
    const rowId = `${treeId}-${revealed.path}`;
    // Compares ids instead of using a selector, as a path may hold characters that would need
    // escaping there. Only direct children are looked at, so TreeRow must put its id on its
    // outermost element.
    const row = [...(tree.current?.children ?? [])].find(({ id }) => id === rowId);
    row?.scrollIntoView({ block: 'nearest' });
  }, [revealed, treeId]);

  function pressKey(event: KeyboardEvent) {
    // Keys typed into a field within a row, such as the one for a new name, bubble up to here and
    // must stay with the field. For the rest, the store says whether it used the key; if it
    // didn't, the browser keeps its own handling, so that Tab still leaves the tree.
    if (!isEditableTarget(event.target) && store.pressKey(event.key)) event.preventDefault();
  }
  // The focus stays on this element while aria-activedescendant names the selected row. It's left
  // out when that row isn't drawn, for it would point to a missing id: with a/b.md selected and
  // folder a closed, there is none. Only the row whose path is being renamed gets a newName; the
  // others get null.
  return (
    <div
      ref={tree}
      role="tree"
      tabIndex={0}
      aria-label={texts.tree}
      aria-activedescendant={
        rows.some(({ entry }) => entry.path === selectedPath) ? idOf(selectedPath ?? '') : undefined
      }
      data-testid="team-files-tree-list"
      onKeyDown={pressKey}
      className="flex flex-col rounded-md outline-none focus-visible:ring-2 focus-visible:ring-ring"
    >
      {rows.map(({ entry, level }) => (
        <TreeRow
          key={entry.path}
          {...commands}
          id={idOf(entry.path)}
          entry={entry}
          level={level}
          isOpen={expanded.get(entry.path) === true}
          isSelected={entry.path === selectedPath}
          newName={renaming?.path === entry.path ? renaming.name : null}
        />
      ))}
    </div>
  );
}

function NewFolderForm({ store }: { store: FilesStore }) {
  const texts = useFilesTexts();
  const { creating } = useStore(store.state);
  if (!creating) return null;
  // The field is keyed by the parent folder, so starting a folder elsewhere while the form is open
  // mounts a new field, which takes the focus again. What is typed stays in the store, so the
  // remount loses nothing.
  return (
    <form
      data-testid="team-files-mkdir-form"
      className="flex items-center gap-item-gap-sm border-border-subtle border-t p-item-gap"
      onSubmit={(event) => {
        // Without this the browser would send the form itself and load the page anew. Enter in the
        // field and the create button both come through here.
        event.preventDefault();
        // Nothing here waits for the result. The form stays until the store clears creating.
        void store.submitFolder();
      }}
    >
      <Folder aria-hidden className="size-icon-xs shrink-0 text-muted-foreground" />
      <Input
        key={creating.parent}
        size="xs"
        autoFocus
        returnsFocus
        aria-label={texts.folderName}
        placeholder={texts.folderNamePlaceholder(creating.parent || texts.root)}
        testid="team-files-mkdir-input"
        value={creating.name}
        onValueChange={store.typeFolder}
        onKeyDown={fieldKeys({ onEscape: store.cancelFolder })}
      />
      <Button type="submit" size="xs" testid="team-files-mkdir-submit">
        {texts.create}
      </Button>
      <Button
        variant="ghost"
        size="icon-xs"
        aria-label={texts.cancelNewFolder}
        testid="team-files-mkdir-cancel"
        onClick={store.cancelFolder}
      >
        <X aria-hidden />
      </Button>
    </form>
  );
}

/** How it went what the user has done with the files. */
export function FilesMessages({ store }: { store: FilesStore }) {
  const { error, notice } = useStore(store.state);
  // Both lines can stand at once, as neither rules out the other.
  return (
    <>
      {error && <ErrorLine testid="team-files-error">{error}</ErrorLine>}
      {notice && <NoticeLine testid="team-files-notice">{notice}</NoticeLine>}
    </>
  );
}

/** The shared folder as a tree, or the matches of a search in it. */
export function FilesTreePane(props: PaneProps) {
  const texts = useFilesTexts();
  const { store } = props;
  const state = useStore(store.state);
  const { entries, unread, tree, scope, searchText, isLoading, isListed, error, notice, isTruncated } = state;
  const { creating, renaming } = state;
  useUnsavedWork({
    getName: () => (renaming ? texts.rename : texts.folderName),
    // A folder name of spaces alone is no work to lose. A rename counts once it differs from the
    // last part of the path: for docs/plan.md, the name plan.md is no change, but plan2.md is.
    hasChanges: () =>
      !!creating?.name.trim() || (renaming !== null && renaming.name !== renaming.path.split('/').at(-1)),
  });
  // Taken from the tree and the scope alone, so typing or selecting doesn't build the roots again.
  const roots = useMemo(() => rootsInScope(tree, scope), [tree, scope]);

  function renderBody() {
    // Only when there is nothing to show yet. During a refresh the entries at hand stay in view,
    // and the turning button tells that it's loading.
    if (isLoading && entries.length === 0) {
      return <LoadingLine>{texts.reading}</LoadingLine>;
    }
    // The failure stands above, or in the middle of the tab.
    if (!isListed) return null;
    // A search of spaces alone leaves the tree in place. Any other text goes before the tree and
    // before the check on unread folders.
    if (searchText.trim()) return <SearchResults store={store} />;
    // A folder that hasn't been read has no roots either, and without this line it would be called
    // empty. After an error the loading line goes too, since the message above already tells why
    // nothing comes.
    if (unread.has(scope)) return !error && <LoadingLine>{texts.reading}</LoadingLine>;
    if (roots.length > 0) return <Tree {...props} roots={roots} />;
    // Reached only when the folder is listed, the scope is read and no search is on, so it really
    // is empty.
    return (
      <div
        data-testid="team-files-empty"
        className="flex flex-col items-center gap-item-gap px-panel py-empty-y text-center text-muted-foreground text-xs leading-relaxed"
      >
        <Folder aria-hidden strokeWidth={1.5} className="size-icon-lg" />
        <span className="font-medium text-foreground">{texts.emptyTitle}</span>
        {texts.emptyText}
      </div>
    );
  }
  // currentFolder and rootFolder are plain calls that subscribe to nothing; they are asked again
  // because the pane renders on every change of the store. The box for messages is drawn only when
  // it has something to hold, or its padding would leave a gap. Only the body scrolls, so the
  // tools and the form for a new folder stay in view.
  return (
    <section aria-label={texts.folder} className="flex min-h-none flex-1 flex-col">
      <Tools {...props} />
      <span data-testid="team-files-dir-label" className="sr-only">
        {store.currentFolder() || texts.dropRoot}
      </span>
      <span data-testid="team-files-root-path" className="sr-only">
        {store.rootFolder() || texts.folderPending}
      </span>
      {(error || notice || isTruncated) && (
        <div className="flex flex-col gap-stack px-item-gap pt-item-gap">
          <FilesMessages store={store} />
          {isTruncated && (
            <p
              role="status"
              data-testid="team-files-truncated"
              className="rounded-lg bg-warning-muted px-item-gap py-card-pad-sm text-warning-foreground-aa text-xs"
            >
              {texts.truncated}
            </p>
          )}
        </div>
      )}
      <div data-testid="team-files-tree" className="min-h-none flex-1 overflow-y-auto p-item-gap">
        {renderBody()}
      </div>
      <NewFolderForm store={store} />
    </section>
  );
}
