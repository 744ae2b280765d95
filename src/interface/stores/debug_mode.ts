/*
 * Keeps the debug flag in the page storage and announces its changes as a page event. The flag is
 * read from the storage at each question, so no copy in memory can grow stale.
 */
import { firePageEvent, pageEvents } from './page_events';
import { type PageStorage, pageStorage } from './page_storage';

const STORAGE_KEY = 'kyt.debug';

/** Fired with the new flag at each change. */
export const DEBUG_CHANGE_EVENT = 'kyt:debug-change';

function createDebugMode(storage: PageStorage, events: EventTarget) {
  // Both "1" and "true" switch it on, though only "1" is written here; a missing entry means off.
  const isDebugModeEnabled = () => ['1', 'true'].includes(storage.read(STORAGE_KEY) ?? '');

  function setDebugMode(enabled: boolean): void {
    if (enabled) storage.write(STORAGE_KEY, '1');
    else storage.remove(STORAGE_KEY);
    // Fired after the storage has changed, so that a listener who asks again gets the new flag.
    firePageEvent(events, DEBUG_CHANGE_EVENT, enabled);
  }

  function toggleDebugMode(): boolean {
    const enabled = !isDebugModeEnabled();
    setDebugMode(enabled);
    return enabled;
  }

  return { isDebugModeEnabled, setDebugMode, toggleDebugMode };
}

export const { isDebugModeEnabled, setDebugMode, toggleDebugMode } = createDebugMode(pageStorage, pageEvents);

/** For failures that a user cannot act on. */
export function warnInDebugMode(message: string, error: unknown): void {
  if (isDebugModeEnabled()) console.warn(message, error);
}
