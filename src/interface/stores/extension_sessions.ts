/*
 * Keeps a list of session ids under one storage key, one id per line and the latest at the end,
 * and mirrors it in an atom that is read anew when another window writes.
 */
import { atom, readonlyType } from 'nanostores';
import { onStoredElsewhere, pageEvents } from './page_events';
import { type PageStorage, pageStorage } from './page_storage';

const STORAGE_KEY = 'tessarin.extension.sessions';
const MOST_SESSIONS = 500;

/** The sessions in which an extension has said something in the user's name; all windows know them. */
export function createExtensionSessions(storage: PageStorage, events: EventTarget) {
  const readStored = () => (storage.read(STORAGE_KEY) ?? '').split('\n').filter(Boolean);
  const sessions = atom<readonly string[]>(readStored());
  onStoredElsewhere(events, STORAGE_KEY, () => sessions.set(readStored()));

  return {
    sessions: readonlyType(sessions),

    add(sessionId: string): void {
      // Starts from the storage, not from the atom. An id that is already listed moves to the end,
      // so it is dropped later.
      const others = readStored().filter((other) => other !== sessionId);
      const latest = [...others, sessionId].slice(-MOST_SESSIONS);
      storage.write(STORAGE_KEY, latest.join('\n'));
      sessions.set(latest);
    },
  };
}

export const extensionSessions = createExtensionSessions(pageStorage, pageEvents);
