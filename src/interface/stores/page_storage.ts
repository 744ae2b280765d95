import type { StoredKey } from './stored_values';

/** Local storage that may be missing, locked or full: reads then find nothing, and writes are dropped. */
export interface PageStorage {
  read(key: StoredKey): string | null;
  write(key: StoredKey, text: string): void;
  remove(key: StoredKey): void;
}

type StorageChange = (key: StoredKey, text: string | null) => void;

export function createPageStorage(find: () => Storage | undefined, onChange?: StorageChange): PageStorage {
  const attempt = <Result>(action: (storage: Storage) => Result): Result | null => {
    try {
      const storage = find();
      return storage ? action(storage) : null;
    } catch {
      return null;
    }
  };
  return {
    read: (key) => attempt((storage) => storage.getItem(key)),
    write(key, text) {
      attempt((storage) => storage.setItem(key, text));
      onChange?.(key, text);
    },
    remove(key) {
      attempt((storage) => storage.removeItem(key));
      onChange?.(key, null);
    },
  };
}

let tell: StorageChange | undefined;

export const pageStorage = createPageStorage(
  () => (typeof window === 'undefined' ? undefined : window.localStorage),
  (key, text) => tell?.(key, text),
);

/** Tells of everything that this page writes into its storage or removes there. */
export function onPageStorageChange(listener: StorageChange): void {
  tell = listener;
}
