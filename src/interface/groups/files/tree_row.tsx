/*
 * Draws one row of the file tree: guides for its depth, a toggle if it is a folder, its icon and
 * name or a rename field, and the buttons that act on the entry. The row itself remembers only
 * whether the pointer or the focus is near; the entry, its depth, open and selected state and the
 * name being typed come in as props. Clicks and typing go to the store, or to the upload callback
 * for a folder, and the row shows their effect once it is given new props.
 */
import {
  ChevronDown,
  ChevronRight,
  Crosshair,
  ExternalLink,
  FolderPlus,
  type LucideIcon,
  Pencil,
  Trash2,
  Upload,
} from 'lucide-react';
import { memo, useState } from 'react';
import type { TeamWorkspaceEntry } from '../../../shared/api/team_file_records';
import { Input } from '../../design/input';
import { mergeClasses } from '../../design/merge_classes';
import { showName } from '../../texts/visible_controls';
import { fieldKeys } from '../field_keys';
import { EntryIcon } from './entry_icon';
import { formatFileSize } from './file_kinds';
import type { FilesStore } from './files_store';
import { useFilesTexts } from './files_texts';
import { isFolder } from './workspace_tree';

interface RowActionProps {
  icon: LucideIcon;
  tip: string;
  /**
   * What a screen reader announces, for when it should name the entry as well. Without it the tip
   * serves as both tooltip and announcement.
   */
  label?: string;
  testid: string;
  onClick(): void;
}

export function RowAction({ icon: Icon, tip, label = tip, testid, onClick }: RowActionProps) {
  return (
    <button
      type="button"
      title={tip}
      aria-label={label}
      data-testid={testid}
      onClick={onClick}
      className="flex size-icon-lg shrink-0 items-center justify-center rounded-sm text-muted-foreground outline-none hover:bg-muted hover:text-foreground focus-visible:ring-2 focus-visible:ring-ring"
    >
      <Icon aria-hidden className="size-icon-2xs" />
    </button>
  );
}

/**
 * Passed on whole from the row to its buttons. The row is memoized, so both members should keep
 * their identity between renders; a fresh uploadTo on each render would redraw the row every time.
 */
export interface RowCommands {
  store: FilesStore;
  /** Lets the user choose files for the folder. */
  uploadTo(folder: TeamWorkspaceEntry): void;
}

/**
 * A folder gets six buttons, a file only the last three, because focusing, adding a folder and
 * uploading need a folder as their target. The span is positioned so that its buttons lie above
 * the area which the name button stretches over the row; otherwise a click on them would select
 * the entry.
 */
function RowActions({
  store,
  uploadTo,
  entry,
  className,
}: RowCommands & { entry: TeamWorkspaceEntry; className: string }) {
  const texts = useFilesTexts();
  // The path identifies the entry for the store and the test ids. The name is only for labels and
  // may be absent.
  const { path, name = '' } = entry;
  return (
    <span className={mergeClasses('relative flex shrink-0 items-center', className)}>
      {isFolder(entry) && (
        <>
          <RowAction
            icon={Crosshair}
            tip={texts.focusTip}
            label={texts.focus(name)}
            testid={`team-files-focus-${path}`}
            onClick={() => store.setScope(path)}
          />
          <RowAction
            icon={FolderPlus}
            tip={texts.newFolderHere}
            testid={`team-files-mkdir-in-${path}`}
            onClick={() => store.startFolder(path)}
          />
          <RowAction
            icon={Upload}
            tip={texts.uploadHere}
            testid={`team-files-upload-to-${path}`}
            onClick={() => uploadTo(entry)}
          />
        </>
      )}
      <RowAction
        icon={ExternalLink}
        tip={texts.reveal}
        label={texts.revealEntry(name)}
        testid={`team-files-reveal-row-${path}`}
        onClick={() => store.reveal(entry)}
      />
      <RowAction
        icon={Pencil}
        tip={texts.rename}
        label={texts.renameEntry(name)}
        testid={`team-files-rename-${path}`}
        onClick={() => store.startRename(entry)}
      />
      <RowAction
        icon={Trash2}
        tip={texts.remove}
        label={texts.removeEntry(name)}
        testid={`team-files-delete-${path}`}
        onClick={() => store.askDelete(entry)}
      />
    </span>
  );
}

/**
 * The new name is null when nobody is renaming this row. An empty string still means renaming,
 * with the field cleared, so test against null and not for truthiness.
 */
interface TreeRowProps extends RowCommands {
  id: string;
  entry: TeamWorkspaceEntry;
  /** From 1. */
  level: number;
  /**
   * Means something only for a folder; a file shows no chevron and leaves out aria-expanded.
   */
  isOpen: boolean;
  isSelected: boolean;
  /** While the user gives it another name. */
  newName: string | null;
}

/**
 * The props beyond the row's own are gathered into commands and handed to the buttons unchanged.
 * Memoizing compares props one by one, so a row whose props are the same objects and values is
 * skipped when the tree redraws.
 */
export const TreeRow = memo(function TreeRow({
  id,
  entry,
  level,
  isOpen,
  isSelected,
  newName,
  ...commands
}: TreeRowProps) {
  const texts = useFilesTexts();
  const { store } = commands;
  // Set by the pointer or by focus, so the buttons can be reached by keyboard too. On blur it
  // stays set while focus moves to something inside the row; if focus leaves the page,
  // relatedTarget is null, contains gives false and the buttons go.
  const [isNear, setNear] = useState(false);
  const { path, name = '', sizeBytes } = entry;
  // True for every folder, even an empty one, so an empty folder still has a toggle.
  const hasChildren = isFolder(entry);
  const Chevron = isOpen ? ChevronDown : ChevronRight;
  // One guide is drawn for each level above the row: none at level 1, two at level 3. The toggle
  // needs its z-index because the name button comes later and its stretched area would otherwise
  // cover it.
  return (
    <div
      id={id}
      role="treeitem"
      tabIndex={-1}
      aria-label={name}
      aria-level={level}
      aria-selected={isSelected}
      aria-expanded={hasChildren ? isOpen : undefined}
      data-testid={`team-files-row-${path}`}
      data-kind={entry.kind}
      // A long list keeps its buttons only where they can be used.
      onPointerEnter={() => setNear(true)}
      onPointerLeave={() => setNear(false)}
      onFocus={() => setNear(true)}
      onBlur={(event) => event.currentTarget.contains(event.relatedTarget) || setNear(false)}
      className={mergeClasses(
        'tooled-row relative flex h-control-xs items-center rounded-md pr-stack text-xs outline-none transition-colors hover:bg-muted/half',
        isSelected && 'bg-accent-soft text-accent-foreground hover:bg-accent-soft',
      )}
    >
      {Array.from({ length: level - 1 }, (_guide, index) => (
        <span
          key={index}
          aria-hidden
          className="ml-item-gap h-full w-item-gap border-border-subtle border-l"
        />
      ))}
      {hasChildren ? (
        <button
          type="button"
          tabIndex={-1}
          aria-label={isOpen ? texts.close : texts.open}
          data-testid={`team-files-toggle-${path}`}
          onClick={() => store.toggleFolder(path)}
          className="relative z-10 flex size-icon-sm shrink-0 items-center justify-center text-muted-foreground after:absolute after:-inset-stack"
        >
          <Chevron aria-hidden className="size-icon-2xs" />
        </button>
      ) : (
        <span aria-hidden className="w-icon-sm shrink-0" />
      )}
      {newName === null ? (
        <button
          type="button"
          tabIndex={-1}
          aria-label={name}
          title={showName(path)}
          onClick={() => store.selectEntry(entry)}
          className="flex h-full min-w-none flex-1 items-center gap-item-gap-sm text-left after:absolute after:inset-none"
        >
          <EntryIcon entry={entry} isOpen={isOpen} />
          <span className="min-w-none flex-1 truncate">{name}</span>
          {!hasChildren && !isNear && !isSelected && (
            <span className="shrink-0 text-2xs text-muted-foreground tabular-nums">
              {formatFileSize(sizeBytes)}
            </span>
          )}
        </button>
      ) : (
        <span className="flex min-w-none flex-1 items-center gap-item-gap-sm">
          <EntryIcon entry={entry} isOpen={isOpen} />
          <Input
            size="2xs"
            autoFocus
            returnsFocus
            aria-label={texts.rename}
            testid="team-files-rename-input"
            value={newName}
            onValueChange={store.typeRename}
            // The ending says what a file is, so it stays when the name is typed anew.
            onFocus={({ currentTarget }) => {
              // For "report.pdf" the dot is at 6, so "report" gets selected. ".env" gives 0 and
              // "README" gives -1, and both are selected whole. A folder is set to -1 because a
              // dot in "v1.2" starts no file ending.
              const dot = hasChildren ? -1 : newName.lastIndexOf('.');
              currentTarget.setSelectionRange(0, dot > 0 ? dot : newName.length);
            }}
            onKeyDown={fieldKeys({ onEnter: store.submitRename, onEscape: store.cancelRename })}
          />
        </span>
      )}
      {(isNear || isSelected) && newName === null && (
        <RowActions {...commands} entry={entry} className={isSelected ? '' : 'row-tools'} />
      )}
    </div>
  );
});
