import { homedir } from 'node:os';
import { join, relative, sep } from 'node:path';
import { isInside } from '../common/contained_path';
import { findFolder } from '../common/own_data';

/** Folders in the home folder that programs keep for themselves, where some of them start with the system. */
const OWN_FOLDERS = ['Library', 'AppData'];

/**
 * Whether programs look there for what to start or to obey: in hidden files and folders, and in their own ones. The shared
 * folder itself may lie in such a place. Takes paths as the system writes them.
 */
export function isForPrograms(
  folder: string,
  place: string,
  { home = findFolder(homedir()), platform = process.platform } = {},
): boolean {
  const isHidden = relative(folder, place)
    .split(sep)
    .some((name) => name.startsWith('.'));
  if (isHidden || home === null) return isHidden;
  // Elsewhere a folder answers to its name in any letters.
  const fold = (path: string) => (platform === 'linux' ? path : path.toLowerCase());
  return OWN_FOLDERS.some((name) => {
    const own = fold(join(home, name));
    return isInside(fold(place), own) && !isInside(fold(folder), own);
  });
}
