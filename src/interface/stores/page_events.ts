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

const onPageEvent =
  (name: 'focus' | 'blur') =>
  (listener: () => void): (() => void) => {
    pageEvents.addEventListener(name, listener);
    return () => pageEvents.removeEventListener(name, listener);
  };

/** The user comes back to this window, and may have changed things in another one. */
export const onWindowFocus = onPageEvent('focus');
const onWindowBlur = onPageEvent('blur');

/** A dialog or a reload takes the focus for a moment, in which nobody changes anything elsewhere. */
const SHORTEST_ABSENCE_MS = 150;

/** The user comes back from where he may have changed something. */
export function onWindowReturn(listener: () => void): () => void {
  let leftAt = Number.NEGATIVE_INFINITY;
  const noteLeaving = () => {
    leftAt = performance.now();
  };
  const stopNoting = onWindowBlur(noteLeaving);
  const stopFollowing = onWindowFocus(() => {
    if (performance.now() - leftAt >= SHORTEST_ABSENCE_MS) listener();
  });
  return () => {
    stopNoting();
    stopFollowing();
  };
}

/** Whether the user is in this window now. */
export const hasWindowFocus = (): boolean => typeof document !== 'undefined' && document.hasFocus();

/** The user comes to this window or leaves it. */
export function followWindowFocus(listener: () => void): () => void {
  const removals = [onWindowFocus(listener), onWindowBlur(listener)];
  return () => {
    for (const remove of removals) remove();
  };
}
