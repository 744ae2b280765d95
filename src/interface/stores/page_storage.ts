import type { StoredKey } from './stored_values';

/** Local storage that may be missing, locked or full: reads then find nothing, and writes are dropped. */
export interface PageStorage {
  read(key: StoredKey): string | null;
  write(key: StoredKey, text: string): void;
  remove(key: StoredKey): void;
}

export interface ListedStorage extends PageStorage {
  /** The rest of each key that begins with the prefix, in their order. */
  list(prefix: string): string[];
}

type StorageChange = (key: StoredKey) => void;

export function createPageStorage(find: () => Storage | undefined, onChange?: StorageChange): ListedStorage {
  const attempt = <Result>(action: (storage: Storage) => Result): Result | null => {
    try {
      const storage = find();
      return storage ? action(storage) : null;
    } catch {
      return null;
    }
  };
  return {
    list(prefix) {
      const keys = attempt((storage) => Array.from(storage, (_, index) => storage.key(index) ?? ''));
      return (keys ?? []).flatMap((key) => (key.startsWith(prefix) ? key.slice(prefix.length) : [])).sort();
    },
    read: (key) => attempt((storage) => storage.getItem(key)),
    write(key, text) {
      attempt((storage) => storage.setItem(key, text));
      onChange?.(key);
    },
    remove(key) {
      attempt((storage) => storage.removeItem(key));
      onChange?.(key);
    },
  };
}

let tell: StorageChange | undefined;

export const pageStorage = createPageStorage(
  () => (typeof window === 'undefined' ? undefined : window.localStorage),
  (key) => tell?.(key),
);

/** Tells of everything that this page writes into its storage or removes there. */
export function onPageStorageChange(listener: StorageChange): void {
  tell = listener;
}
