import type { TeamFileList, TeamWorkspaceEntry } from '../../../shared/api/team_file_records';
import { foldersOf, isInside } from './workspace_tree';

/** The known part of the shared folder. */
export interface Listing {
  entries: readonly TeamWorkspaceEntry[];
  /** Folders that a list was too long for, so that nobody knows yet what they hold. */
  unread: ReadonlySet<string>;
}

export function readListing({ entries, truncated }: Pick<TeamFileList, 'entries' | 'truncated'>): Listing {
  const parents = new Set(entries.map(({ parentPath }) => parentPath));
  const silent = truncated ? foldersOf(entries).filter(({ path }) => !parents.has(path)) : [];
  return { entries, unread: new Set(silent.map(({ path }) => path)) };
}

/** The same with what a list of one of these folders tells. */
export function withFolder(known: Listing, folder: string, list: TeamFileList): Listing {
  const isBelow = (path: string) => path !== folder && isInside(path, folder);
  const { entries, unread } = readListing(list);
  return {
    entries: [
      ...known.entries.filter(({ path }) => !isBelow(path)),
      ...entries.filter(({ path }) => isBelow(path)),
    ],
    unread: new Set([...[...known.unread].filter((path) => !isInside(path, folder)), ...unread]),
  };
}
