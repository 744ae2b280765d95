import type { openWindows } from '../window_texts';

/** Windows that share a storage, for tests. Whoever is named opens one, or loads it anew; `close` ends it. */
export function createTestWindows() {
  const open = new Set<string>();
  const listeners = new Set<() => void>();
  return {
    open(id: string): typeof openWindows {
      open.add(id);
      return {
        getId: () => id,
        isGone: (other) => !open.has(other),
        onGone(listener) {
          listeners.add(listener);
          return () => listeners.delete(listener);
        },
      };
    },
    close(id: string): void {
      open.delete(id);
      for (const tell of [...listeners]) tell();
    },
  };
}
