import type { StoredKey } from './stored_values';

/** The window's events, by which the parts of a page tell each other of changes. */
export const pageEvents: EventTarget = typeof window === 'undefined' ? new EventTarget() : window;

export function firePageEvent(events: EventTarget, name: string, detail?: unknown): void {
  events.dispatchEvent(new CustomEvent(name, { detail }));
}

/** Another window of the same origin wrote or removed the storage key. */
export function onStoredElsewhere(
  events: EventTarget,
  storageKey: StoredKey,
  listener: () => void,
): () => void {
  const follow = (event: Event) => {
    // No key stands for all of them.
    if ('key' in event && (event.key === storageKey || event.key === null)) listener();
  };
  events.addEventListener('storage', follow);
  return () => events.removeEventListener('storage', follow);
}

/** The user comes back to this window, and may have changed things in another one. */
export function onWindowFocus(listener: () => void): () => void {
  pageEvents.addEventListener('focus', listener);
  return () => pageEvents.removeEventListener('focus', listener);
}

/** Whether the user is in this window now. */
export const hasWindowFocus = (): boolean => typeof document !== 'undefined' && document.hasFocus();
