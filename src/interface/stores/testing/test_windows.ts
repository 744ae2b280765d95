import type { openWindows } from '../open_windows';

/** Windows that share a storage, for tests. Whoever is named opens one, or loads it anew; `close` ends it. */
export function createTestWindows() {
  const open = new Set<string>();
  const listeners = new Set<() => void>();
  let used = '';
  const tellAll = () => {
    for (const tell of [...listeners]) tell();
  };
  return {
    open(id: string): typeof openWindows {
      open.add(id);
      used = id;
      return {
        getId: () => id,
        isGone: (other) => !open.has(other),
        hasUser: () => id === used,
        onChange(listener) {
          listeners.add(listener);
          return () => listeners.delete(listener);
        },
      };
    },
    /** The user comes to a window that is open. */
    visit(id: string): void {
      used = id;
      tellAll();
    },
    close(id: string): void {
      open.delete(id);
      tellAll();
    },
  };
}
