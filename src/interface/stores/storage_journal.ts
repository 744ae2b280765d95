import { warnInDebugMode } from './debug_mode';
import { pageEvents } from './page_events';
import { onPageStorageChange, type PageStorage, pageStorage } from './page_storage';
import type { StoredKey } from './stored_values';

/** The time of the last entry, in the page's storage itself: later entries are those that the disk doesn't have. */
const STAMP_KEY = 'tessarin.storage.journal';
const DATABASE = 'tessarin.storage';
const ENTRIES = 'changes';
const WRITE_DELAY_MS = 200;
/** The pages wait for it. */
const LONGEST_WAIT_MS = 2000;
/** Longer than the browser ever keeps a change of the page's storage to itself. */
const KEPT_MS = 3_600_000;

interface JournalEntry {
  key: StoredKey;
  /** Null for a key that was removed. */
  text: string | null;
  at: number;
}

/** Holds the latest change of each key. */
export interface JournalEntries {
  readAll(): Promise<JournalEntry[]>;
  put(entries: readonly JournalEntry[]): void;
  remove(keys: readonly StoredKey[]): void;
}

/**
 * The browser writes the page's storage to the disk seconds after a change, so that a browser that is killed takes the
 * last words with it. This journal has them within a moment, and puts them back at the next start.
 */
export function createStorageJournal(
  storage: PageStorage,
  entries: JournalEntries,
  onRestored: (key: StoredKey) => void,
) {
  const unwritten = new Set<StoredKey>();
  let isRestored = false;

  function write(): void {
    if (!isRestored || unwritten.size === 0) return;
    const at = Date.now();
    // First, so that no other window takes these for lost.
    storage.write(STAMP_KEY, String(at));
    // As they are by now: another window may have written there since, and noted it already.
    entries.put([...unwritten].map((key) => ({ key, text: storage.read(key), at })));
    unwritten.clear();
  }

  return {
    write,

    note(key: StoredKey): void {
      if (key === STAMP_KEY) return;
      if (unwritten.size === 0) setTimeout(write, WRITE_DELAY_MS);
      unwritten.add(key);
    },

    async restore(): Promise<void> {
      const all = await entries.readAll();
      const stamp = Number(storage.read(STAMP_KEY));
      for (const { key, text, at } of all) {
        if (at <= stamp || unwritten.has(key)) continue;
        if (text === null) storage.remove(key);
        else storage.write(key, text);
        onRestored(key);
      }
      entries.remove(all.flatMap(({ key, at }) => (at <= stamp && at < Date.now() - KEPT_MS ? key : [])));
      isRestored = true;
      write();
    },
  };
}

const completed = <Result>(request: IDBRequest<Result>): Promise<Result> =>
  new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });

async function openEntries(): Promise<JournalEntries> {
  const opening = indexedDB.open(DATABASE, 1);
  opening.onupgradeneeded = () => opening.result.createObjectStore(ENTRIES, { keyPath: 'key' });
  const database = await completed(opening);
  const change = () => database.transaction(ENTRIES, 'readwrite').objectStore(ENTRIES);
  return {
    readAll: () => completed(database.transaction(ENTRIES).objectStore(ENTRIES).getAll()),
    put(entries) {
      const store = change();
      for (const entry of entries) store.put(entry);
      // Of itself it would wait for the page, which may be going.
      store.transaction.commit();
    },
    remove(keys) {
      const store = change();
      for (const key of keys) store.delete(key);
    },
  };
}

async function startJournal(): Promise<void> {
  const journal = createStorageJournal(pageStorage, await openEntries(), (key) =>
    pageEvents.dispatchEvent(new StorageEvent('storage', { key })),
  );
  onPageStorageChange(journal.note);
  window.addEventListener('pagehide', journal.write);
  await journal.restore();
}

/** Completes when the page's storage is as it was last, or when that takes too long. */
export async function startStorageJournal(): Promise<void> {
  const start = startJournal().catch((error) => warnInDebugMode('[stores] there is no journal', error));
  await Promise.race([start, new Promise((resolve) => setTimeout(resolve, LONGEST_WAIT_MS))]);
}
