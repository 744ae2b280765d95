import { parseJson } from '../../shared/api/json_record';
import { getWindowConfig } from '../data/window_operations';
import { createPageStorage, type ListedStorage, pageStorage } from './page_storage';
import type { StoredKey } from './stored_values';

const LOCK = 'tessarin.window.';
/** A window that is loaded anew has its lock back by then, and the last words of one that was closed have arrived. */
const SETTLING_MS = 1000;
const SAVE_DELAY_MS = 500;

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
  // An update loads all windows anew, and each has its own words again.
  const ofWindow = createPageStorage(() => window.sessionStorage);
  mayLoad = ofWindow.read('tessarin.loaded') !== null;
  ofWindow.write('tessarin.loaded', 'yes');
  const config = await getWindowConfig().catch(() => null);
  id = config?.windowId ?? crypto.randomUUID();
  navigator.locks.request(LOCK + id, { steal: true }, () => forever).catch(() => {});
  for (const place of pageStorage.list('')) {
    const [, owner = id] = place.split('@');
    if (owner !== id) openWindows.isGone(owner);
  }
  // It is answered after the requests before it.
  await navigator.locks.query();
  mayLoad = true;
}

/**
 * What a window writes down in the storage that all share, each only under names of its own. That is done a moment after
 * a change, or by `write` when the page goes.
 */
export function createWindowTexts(
  storage: ListedStorage,
  prefix: 'tessarin:composer_drafts:v1:' | 'tessarin.unsaved.',
  { getId, isGone }: Pick<typeof openWindows, 'getId' | 'isGone'>,
  onWritten = () => {},
) {
  /** Null for one that is gone. */
  const unwritten = new Map<string, unknown>();
  let delay: ReturnType<typeof setTimeout> | undefined;
  const keyOf = (name: string): StoredKey => `${prefix}${name}@${getId()}`;

  function write(): void {
    clearTimeout(delay);
    delay = undefined;
    if (unwritten.size === 0) return;
    for (const [name, value] of unwritten) {
      if (value === null) storage.remove(keyOf(name));
      else storage.write(keyOf(name), JSON.stringify(value));
    }
    unwritten.clear();
    onWritten();
  }

  return {
    unwritten,
    keyOf,
    write,

    keep(name: string, value: unknown): void {
      unwritten.set(name, value);
      delay ??= setTimeout(write, SAVE_DELAY_MS);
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
