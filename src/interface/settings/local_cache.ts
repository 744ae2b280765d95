import { JOURNAL_STAMP_KEY } from '../stores/storage_journal';

/** The look and the language of the window, and what the user has arranged and nobody else keeps. */
const KEPT_KEYS = [
  JOURNAL_STAMP_KEY,
  'kyt.theme',
  'tessarin-locale',
  'tessarin.workspace.state.v1',
  'tessarin.space.agent-groups.v1:',
  'tessarin.space.agent-ungrouped-order.v1:',
  'tessarin.work.team_board_layout.v1:',
];

/** Deletes caches and drafts. A key that ends in a colon stands for all that begin with it. */
export function clearStorage(storage: Storage): void {
  const isKept = (key: string) =>
    KEPT_KEYS.some((kept) => (kept.endsWith(':') ? key.startsWith(kept) : key === kept));
  for (const key of Object.keys(storage)) if (!isKept(key)) storage.removeItem(key);
}
