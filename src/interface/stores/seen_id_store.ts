import { atom, readonlyType } from 'nanostores';
import { parseRecord } from '../../shared/api/json_record';
import { onStoredElsewhere, pageEvents } from './page_events';
import { type PageStorage, pageStorage } from './page_storage';
import type { StoredKey } from './stored_values';

type SeenIds = ReadonlyMap<string, string>;

function readSeenIds(text: string | null): SeenIds {
  const stored = Object.entries(parseRecord(text ?? '') ?? {});
  return new Map(
    stored.filter((entry): entry is [string, string] => Boolean(entry[1] && typeof entry[1] === 'string')),
  );
}

/** The clean-up leaves these, and as many again. */
const FRESH_COUNT = 20;

/** The last message that the user has seen in each conversation, kept between starts. */
export function createSeenIdStore(storageKey: StoredKey, storage: PageStorage = pageStorage) {
  const seen = atom(readSeenIds(storage.read(storageKey)));
  /** Grows when the user has looked at something in another window. */
  const seenElsewhere = atom(0);
  onStoredElsewhere(pageEvents, storageKey, () => {
    seen.set(readLatest());
    seenElsewhere.set(seenElsewhere.get() + 1);
  });

  /** Other windows write there, too. */
  function readLatest(): SeenIds {
    const stored = storage.read(storageKey);
    return stored === null ? seen.get() : readSeenIds(stored);
  }

  function replace(ids: SeenIds): void {
    seen.set(ids);
    storage.write(storageKey, JSON.stringify(Object.fromEntries(ids)));
  }

  /** Conversations on show are marked with each word that comes, which need not be written down each time. */
  const isFresh = (key: string) => [...seen.get().keys()].slice(-FRESH_COUNT).includes(key);

  return {
    seen: readonlyType(seen),
    seenElsewhere: readonlyType(seenElsewhere),
    /** Empty when the user has never looked. */
    seenId: (key: string): string => seen.get().get(key) ?? '',
    hasSeen: (key: string): boolean => seen.get().has(key),

    markSeen(key: string, messageId: string): void {
      if (messageId === '' || (messageId === seen.get().get(key) && isFresh(key))) return;
      const latest = new Map(readLatest());
      latest.delete(key); // The oldest are cleared away first, and this is the newest now.
      replace(latest.set(key, messageId));
    },

    removeByPrefix(prefix: string): void {
      if (prefix === '') return;
      const latest = readLatest();
      const kept = [...latest].filter(([key]) => !key.startsWith(prefix));
      if (kept.length < latest.size) replace(new Map(kept));
    },
  };
}

export type SeenIdStore = ReturnType<typeof createSeenIdStore>;
