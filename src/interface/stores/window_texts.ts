import { parseJson } from '../../shared/api/json_record';
import { moveEarlierTexts } from './earlier_texts';
import { type openWindows, startOpenWindows } from './open_windows';
import { type ListedStorage, pageStorage } from './page_storage';
import { startStorageJournal } from './storage_journal';
import type { StoredKey } from './stored_values';

/** Texts that windows keep in the storage that all share, each only under keys with its own id. */
export function createWindowTexts(
  storage: ListedStorage,
  prefix: 'tessarin:composer_drafts:v1:' | 'tessarin.sent.' | 'tessarin.unsaved.',
  { getId, isGone }: Pick<typeof openWindows, 'getId' | 'isGone'>,
) {
  const keyOf = (name: string): StoredKey => `${prefix}${name}@${getId()}`;
  return {
    keyOf,

    /** Null for one that is gone. */
    keep(name: string, value: unknown): void {
      if (value === null) storage.remove(keyOf(name));
      else storage.write(keyOf(name), JSON.stringify(value));
    },

    /** Those of all windows, or only what they have under some names. */
    list: (isWanted = (_name: string) => true) =>
      storage.list(prefix).flatMap((place) => {
        const [name = '', owner = ''] = place.split('@');
        if (!isWanted(name)) return [];
        const key: StoredKey = `${prefix}${place}`;
        const isOwn = owner === getId();
        const value = parseJson(storage.read(key) ?? '');
        return { key, name, owner, isOwn, isLeft: !isOwn && isGone(owner), value };
      }),
  };
}

/** Completes when the page has all that was typed last, and can tell its own window's texts from those of others. */
export async function startWindowTexts(): Promise<void> {
  await Promise.all([startStorageJournal(), startOpenWindows()]);
  moveEarlierTexts(pageStorage);
}
