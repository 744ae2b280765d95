/** Local storage that may be missing, locked or full: reads then find nothing, and writes are dropped. */
export interface PageStorage {
  read(key: string): string | null;
  write(key: string, text: string): void;
  remove(key: string): void;
}

export function createPageStorage(
  find: () => Storage | undefined,
  onChange?: (key: string, text: string | null) => void,
): PageStorage {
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

type StorageChange = (key: string, text: string | null) => void;
let tell: StorageChange | undefined;

export const pageStorage = createPageStorage(
  () => (typeof window === 'undefined' ? undefined : window.localStorage),
  (key, text) => tell?.(key, text),
);

/** Tells of everything that this page writes into its storage or removes there. */
export function onPageStorageChange(listener: StorageChange): void {
  tell = listener;
}
