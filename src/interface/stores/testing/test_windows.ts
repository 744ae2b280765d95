import type { openWindows } from '../open_windows';

/** Windows that share a storage, for tests. Whoever is named opens one, or loads it anew; `close` ends it. */
export function createTestWindows() {
  const open = new Set<string>();
  const arrivals = new Map<string, () => void>();
  return {
    open(id: string): typeof openWindows {
      open.add(id);
      return {
        getId: () => id,
        isGone: (other) => !open.has(other),
        onArrival(listener) {
          arrivals.set(id, listener);
          return () => arrivals.delete(id);
        },
      };
    },
    /** The user comes to a window that is open. */
    visit: (id: string): void => arrivals.get(id)?.(),
    close: (id: string): void => void open.delete(id),
  };
}
