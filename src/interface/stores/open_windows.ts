import { getOpenWindows, getWindowConfig, onOpenWindowsChanged } from '../data/window_operations';
import { hasWindowFocus, onWindowFocus } from './page_events';

const listeners = new Set<() => void>();
let id = '';
let open: readonly string[] = [];

/** The host tells which windows are open. One that is loaded anew, or crashes and comes back, stays open all the time. */
export const openWindows = {
  getId: (): string => id,

  isGone: (other: string): boolean => !open.includes(other),

  /** Tells when the user is in this window, perhaps after another one was closed in the middle of a sentence. */
  onArrival(listener: () => void): () => void {
    const stopFocus = onWindowFocus(listener);
    // The other one may end after its user has left it.
    listeners.add(listener);
    return () => {
      stopFocus();
      listeners.delete(listener);
    };
  },
};

function take(now: readonly string[]): void {
  open = now;
  if (hasWindowFocus()) for (const tell of [...listeners]) tell();
}

/** Completes when the page knows its own window and the others. */
export async function startOpenWindows(): Promise<void> {
  onOpenWindowsChanged(take);
  id = (await getWindowConfig())?.windowId ?? '';
  // At once, or an older answer would take the place of what the host has told since.
  take(await getOpenWindows());
}
