/*
 * Picks the text and colour of the shared folder's badge from the bound path, the typed path and
 * what the lookup found. The first matching case wins, so a missing folder is reported before an
 * unsaved one.
 */
import type { BadgeProps } from '../../design/badge';
import type { FolderFinding } from './group_settings';
import type { SettingsTexts } from './settings_texts';

interface FolderStatus {
  text: keyof SettingsTexts['folderStatus'];
  variant: BadgeProps['variant'];
}

/** How the typed folder stands to the one in use and to this computer. */
export function sharedFolderStatus(boundFolder: string, draft: string, found: FolderFinding): FolderStatus {
  const [bound, typed] = [boundFolder.trim(), draft.trim()];
  // Compared untrimmed, so "/new " over "/new" is unsaved.
  const isChanged = boundFolder !== draft;
  if (!bound && !typed) return { text: 'unset', variant: 'secondary' };
  if (typed && found === false) return { text: 'unavailable', variant: 'destructive' };
  if (typed && found === 'unknown') return { text: 'unchecked', variant: 'warning' };
  if (!typed) return { text: 'empty', variant: 'destructive' };
  // Null means that no finding has come yet.
  if (found === null) return { text: 'checking', variant: 'secondary' };
  return isChanged ? { text: 'unsaved', variant: 'warning' } : { text: 'set', variant: 'success' };
}
