/*
 * Keeps texts in a map behind the browser's Storage interface, and wraps it in the page storage
 * that stores take. The wrapper and all() share one map, so a test sees the raw texts that a store
 * has written.
 */
import { createPageStorage, type ListedStorage } from '../page_storage';

/** A page's local storage for tests. */
export class MemoryStorage implements Storage {
  private readonly texts: Map<string, string>;

  constructor(texts: Record<string, string> = {}) {
    this.texts = new Map(Object.entries(texts));
  }

  get length(): number {
    return this.texts.size;
  }

  /**
   * Keys come in the order in which they were first set. Removing one moves the later ones up, so
   * a walk by index must not remove on its way.
   */
  key(index: number): string | null {
    return [...this.texts.keys()][index] ?? null;
  }

  getItem(key: string): string | null {
    return this.texts.get(key) ?? null;
  }

  setItem(key: string, text: string): void {
    this.texts.set(key, text);
  }

  removeItem(key: string): void {
    this.texts.delete(key);
  }

  clear(): void {
    this.texts.clear();
  }

  all(): Record<string, string> {
    return Object.fromEntries(this.texts);
  }
}

export function createMemoryPageStorage(
  texts?: Record<string, string>,
): ListedStorage & { all: MemoryStorage['all'] } {
  const storage = new MemoryStorage(texts);
  return { ...createPageStorage(() => storage), all: () => storage.all() };
}

/** Storage that fails at every touch, as in a page that may not store anything. */
export const lockedStorage = createPageStorage(() => {
  throw new Error('Storage is locked');
});
