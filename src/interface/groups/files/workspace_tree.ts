/*
 * Turns the flat listing of a team's files into what the tree shows, and holds the path arithmetic
 * around it. The usual way through is to build the sorted tree, take the roots within the scope,
 * work out which folders are open and flatten the result into rows with levels. Search and the
 * folder choices work on the flat listing instead. Paths are joined by slashes, and the empty
 * string stands for the whole shared folder. The functions keep no state and leave the arrays they
 * are given unchanged.
 */
import type { TeamWorkspaceEntry } from '../../../shared/api/team_file_records';
import { foldText } from '../../../shared/folded_text';
import { showName } from '../../texts/visible_controls';

type Entries = readonly TeamWorkspaceEntry[];

export interface WorkspaceTreeNode {
  entry: TeamWorkspaceEntry;
  /** Sorted. */
  children: WorkspaceTreeNode[];
}

/** Whether folders start closed or open. */
export type TreeMode = 'root' | 'subfolders';

/** By folder; only true means open. */
export type ExpandedFolders = ReadonlyMap<string, boolean>;

/**
 * Ignores case and accents and compares digits as numbers, so "file2" comes before "file10".
 */
const byName = new Intl.Collator('zh-CN', { numeric: true, sensitivity: 'base' });
/**
 * Without base sensitivity, paths that differ only in case or accents still get a fixed order.
 */
const byPath = new Intl.Collator('zh-CN', { numeric: true });

export const isFolder = ({ kind }: TeamWorkspaceEntry): boolean => kind === 'dir';
export const foldersOf = (entries: Entries): TeamWorkspaceEntry[] => entries.filter(isFolder);

/** Folders first, then by name. */
export const compareEntries = (a: TeamWorkspaceEntry, b: TeamWorkspaceEntry): number =>
  Number(isFolder(b)) - Number(isFolder(a)) || byName.compare(a.name ?? '', b.name ?? '');

/**
 * Registers every node before linking any, so a child may come before its parent in the listing.
 */
export function buildWorkspaceTree(entries: Entries): WorkspaceTreeNode[] {
  const nodes = new Map<string, WorkspaceTreeNode>();
  // Entries without a path are left out. If a path occurs twice, the later entry replaces the
  // earlier one.
  for (const entry of entries) if (entry.path) nodes.set(entry.path, { entry, children: [] });
  const roots: WorkspaceTreeNode[] = [];
  for (const node of nodes.values()) {
    // An entry whose parent is not in the listing becomes a root, so it stays visible.
    const parent = node.entry.parentPath ? nodes.get(node.entry.parentPath) : undefined;
    (parent?.children ?? roots).push(node);
  }
  const compare = (a: WorkspaceTreeNode, b: WorkspaceTreeNode) => compareEntries(a.entry, b.entry);
  for (const { children } of nodes.values()) children.sort(compare);
  return roots.sort(compare);
}

function findNode(nodes: readonly WorkspaceTreeNode[], path: string): WorkspaceTreeNode | undefined {
  for (const node of nodes) {
    const found = node.entry.path === path ? node : findNode(node.children, path);
    if (found) return found;
  }
  return undefined;
}

/** The scope itself if it is a folder of the listing, else the whole shared folder. */
export function checkScope(scope: string, entries: Entries): string {
  // Trimmed first, so a scope of blanks also ends as the whole folder. A path that belongs to a
  // file is refused.
  const path = scope.trim();
  return entries.some((entry) => entry.path === path && isFolder(entry)) ? path : '';
}

/**
 * The slash matters: "docs-old/a" starts with "docs" but is not inside it. A folder counts as
 * inside itself.
 */
export const isInside = (path: string, folder: string): boolean =>
  folder === '' || path === folder || path.startsWith(`${folder}/`);

/**
 * A scope that is not in the tree gives no rows, so pass it through checkScope first.
 */
export const rootsInScope = (
  tree: readonly WorkspaceTreeNode[],
  scope: string,
): readonly WorkspaceTreeNode[] => (scope === '' ? tree : (findNode(tree, scope)?.children ?? []));

/** Every folder as the mode has it, unless it is known to stand otherwise; those that nobody has read stay closed. */
export function expandByMode(
  mode: TreeMode,
  entries: Entries,
  known: ExpandedFolders = new Map(),
  unread: ReadonlySet<string> = new Set(),
): ExpandedFolders {
  const usual = foldersOf(entries).map(
    ({ path }) => [path, mode === 'subfolders' && !unread.has(path)] as const,
  );
  // Later pairs win in a Map, so what is known overrides the mode and can even open an unread
  // folder.
  return new Map([...usual, ...known]);
}

interface VisibleRow {
  entry: TeamWorkspaceEntry;
  /** From 1. */
  level: number;
}

/**
 * Children of a closed folder are skipped with everything below them, even open folders. A folder
 * missing from the map counts as closed.
 */
export const visibleRows = (
  nodes: readonly WorkspaceTreeNode[],
  expanded: ExpandedFolders,
  level = 1,
): VisibleRow[] =>
  nodes.flatMap(({ entry, children }) => [
    { entry, level },
    ...(expanded.get(entry.path) ? visibleRows(children, expanded, level + 1) : []),
  ]);

/** The path and every folder above it, from the top. */
export function pathsTo(path: string): string[] {
  // Dropping empty segments ignores doubled or outer slashes: "/a//b/" gives "a" and "a/b".
  const segments = path.split('/').filter(Boolean);
  return segments.map((_segment, index) => segments.slice(0, index + 1).join('/'));
}

/**
 * Without a slash lastIndexOf gives -1; the clamp to 0 then yields the empty string, where
 * slice(0, -1) would return the name short of its last character.
 */
export const parentFolderOf = (path: string): string => path.slice(0, Math.max(0, path.lastIndexOf('/')));
export const lastSegmentOf = (path: string): string => showName(path.slice(path.lastIndexOf('/') + 1));

export function searchEntries(entries: Entries, searchText: string): TeamWorkspaceEntry[] {
  const query = foldText(searchText.trim());
  // Every text includes the empty string, so a blank search would otherwise match the whole
  // listing.
  if (!query) return [];
  return entries
    .filter(({ name = '', path }) => [name, path].some((text) => foldText(text).includes(query)))
    .sort((a, b) => byPath.compare(a.path, b.path));
}

export const folderChoices = (entries: Entries): string[] =>
  foldersOf(entries)
    .map(({ path }) => path)
    .sort(byName.compare);

/** The new path after the file itself or a folder above it was renamed. */
export const movedPath = (path: string, from: string, to: string): string =>
  isInside(path, from) ? to + path.slice(from.length) : path;

/**
 * A thirteenth path drops the first. A path that is already there keeps its place, so opening it
 * again doesn't save it from being dropped.
 */
const MAX_OPEN_TABS = 12;

/** The file opened first makes room. */
export const pushRecentPath = (paths: readonly string[], path: string): readonly string[] =>
  path === '' || paths.includes(path) ? paths : [...paths, path].slice(-MAX_OPEN_TABS);
