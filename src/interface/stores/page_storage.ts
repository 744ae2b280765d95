/** Local storage that may be missing, locked or full: reads then find nothing, and writes are dropped. */
export interface PageStorage {
  read(key: string): string | null;
  write(key: string, text: string): void;
  remove(key: string): void;
}

export function createPageStorage(find: () => Storage | undefined): PageStorage {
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
    write: (key, text) => void attempt((storage) => storage.setItem(key, text)),
    remove: (key) => void attempt((storage) => storage.removeItem(key)),
  };
}

export const pageStorage = createPageStorage(() =>
  typeof window === 'undefined' ? undefined : window.localStorage,
);
