import { parseJson } from '../../shared/api/json_record';
import { getWindowConfig } from '../data/window_operations';
import { createPageStorage, type ListedStorage, pageStorage } from './page_storage';
import { startStorageJournal } from './storage_journal';
import type { StoredKey } from './stored_values';

const LOCK = 'tessarin.window.';
/** A window that is loaded anew has its lock back by then, and the last words of one that was closed have arrived. */
const SETTLING_MS = 1000;

/** Whether each of the others is gone. */
const others = new Map<string, boolean>();
const listeners = new Set<() => void>();
const forever = new Promise<never>(() => {});
let id = '';
/** Whether a window without its lock may only be loading. */
let mayLoad = false;

function follow(other: string): void {
  others.set(other, false);
  const takeNote = async () => {
    if (mayLoad) await new Promise((resolve) => setTimeout(resolve, SETTLING_MS));
    if (others.has(other)) others.set(other, true);
    for (const tell of [...listeners]) tell();
    return forever;
  };
  navigator.locks.request(LOCK + other, { mode: 'shared' }, takeNote).catch(() => others.delete(other));
}

/** Each window holds a lock for as long as it has a page: so the others know whether it is gone. */
export const openWindows = {
  getId: (): string => id,

  /** Earlier versions have named no window. */
  isGone(other: string): boolean {
    if (other && !others.has(other)) follow(other);
    return others.get(other) ?? true;
  },

  /** Tells when another window is gone; the answer ends that. */
  onGone(listener: () => void): () => void {
    listeners.add(listener);
    return () => listeners.delete(listener);
  },
};

/** Completes when a page can tell its own window's texts from those of others, be these open or gone. */
export async function startWindowTexts(): Promise<void> {
  const ofWindow = createPageStorage(() => window.sessionStorage);
  const known = ofWindow.read('tessarin.window');
  // An update loads all windows anew, and each has its own words again.
  mayLoad = known !== null;
  const journal = startStorageJournal(known === null);
  id = known ?? (await getWindowConfig().catch(() => null))?.windowId ?? crypto.randomUUID();
  ofWindow.write('tessarin.window', id);
  navigator.locks.request(LOCK + id, { steal: true }, () => forever).catch(() => {});
  await journal;
  for (const place of pageStorage.list('')) {
    const [, owner = id] = place.split('@');
    if (owner !== id) openWindows.isGone(owner);
  }
  // It is answered after the requests before it.
  await navigator.locks.query();
  mayLoad = true;
}

/** What a window writes down in the storage that all share, each only under names of its own. */
export function createWindowTexts(
  storage: ListedStorage,
  prefix: 'tessarin:composer_drafts:v1:' | 'tessarin.unsaved.',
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

    /** Those of all windows. */
    list: () =>
      storage.list(prefix).map((place) => {
        const key: StoredKey = `${prefix}${place}`;
        const [name = '', owner = ''] = place.split('@');
        const isOwn = owner === getId();
        const value = parseJson(storage.read(key) ?? '');
        return { key, name, isOwn, isLeft: !isOwn && isGone(owner), value };
      }),
  };
}
