import { getOpenWindows, getWindowConfig, onOpenWindowsChanged } from '../data/window_operations';
import { hasWindowFocus, onWindowFocus } from './page_events';

const listeners = new Set<() => void>();
let id = '';
let open: readonly string[] = [];

/** The host tells which windows are open. One that is loaded anew, or crashes and comes back, stays open all the time. */
export const openWindows = {
  getId: (): string => id,

  /** Earlier versions have named no window. */
  isGone: (other: string): boolean => !open.includes(other),

  /** Whoever goes on with what a closed window has left does so here. */
  hasUser: hasWindowFocus,

  /** Tells when the user comes to this window, and when another one may be gone. */
  onChange(listener: () => void): () => void {
    const stopFocus = onWindowFocus(listener);
    listeners.add(listener);
    return () => {
      stopFocus();
      listeners.delete(listener);
    };
  },
};

function take(now: readonly string[]): void {
  open = now;
  for (const tell of [...listeners]) tell();
}

/** Completes when the page knows its own window and the others. */
export async function startOpenWindows(): Promise<void> {
  onOpenWindowsChanged(take);
  const [config, now] = await Promise.all([getWindowConfig(), getOpenWindows()]);
  id = config?.windowId ?? '';
  take(now);
}
