/*
 * Walks through the names that lifetimes() lists and removes entries of sessions and agents that
 * are gone, then the oldest beyond a limit. A name that is a prefix has one key per session, with
 * its age in a stamp key beside it; another name holds one JSON map, where position tells the age.
 * Both ways hand their entries, latest first, to findSurplus, which decides by session and limit.
 * The marker's version is checked before anything is touched, and written once the walk is
 * through.
 */
import { parseRecord } from '../../shared/api/json_record';
import { finiteOrNull, isNonBlankText } from '../../shared/api/json_value';
import { isPrefix, lifetimes, type SessionEntries } from './stored_values';

const MARKER_KEY = 'tessarin.session.reference_cleanup.v1';
const MARKER_VERSION = 1;
/** Of each kind, besides what belongs to sessions in use. */
const MAX_ENTRIES = 40;

interface SessionCleanupOptions {
  now?: number;
  /** Nothing of these sessions is removed. */
  activeSessionIds?: readonly string[];
  draftSessionIds?: readonly string[];
  /** All sessions that still exist; without them none counts as gone. The same for agents. */
  knownSessionIds?: readonly string[];
  knownAgentIds?: readonly string[];
}

function canParse(text: string): boolean {
  try {
    JSON.parse(text);
    return true;
  } catch {
    return false;
  }
}

function cleanStorage(storage: Storage, options: SessionCleanupOptions): void {
  const { now = Date.now(), activeSessionIds = [], draftSessionIds = [] } = options;
  const protectedSessions = new Set([...activeSessionIds, ...draftSessionIds]);
  // Without a list this stays undefined and no session counts as gone; an empty list is still a
  // list, and then every session that isn't protected is gone.
  const knownSessions =
    options.knownSessionIds && new Set([...options.knownSessionIds, ...protectedSessions]);
  const knownAgents = options.knownAgentIds && new Set(options.knownAgentIds);

  const stampKeyOf = (key: string) => `${MARKER_KEY}:touch:${key}`;
  const remove = (key: string) => {
    storage.removeItem(key);
    storage.removeItem(stampKeyOf(key));
  };

  /** Of entries from the latest to the oldest, those that must go. */
  function findSurplus<Entry extends { sessionId?: string }>(entries: readonly Entry[]): Entry[] {
    const isProtected = ({ sessionId }: Entry) => sessionId !== undefined && protectedSessions.has(sessionId);
    // With 3 protected entries 37 others may stay; with 45 none may, and the protected ones stay
    // all the same.
    let room = Math.max(0, MAX_ENTRIES - entries.filter(isProtected).length);
    // The order matters: whoever comes first takes the room, and a stale entry takes none.
    return entries.filter((entry) => {
      if (isProtected(entry)) return false;
      const isStale = entry.sessionId !== undefined && knownSessions?.has(entry.sessionId) === false;
      if (isStale || room === 0) return true;
      room -= 1;
      return false;
    });
  }

  function cleanKeys(prefix: string, { isJson }: SessionEntries): void {
    const entries: { key: string; sessionId: string; firstSeen: number }[] = [];
    // A copy of the names, since removing a key while counting through storage.key would shift the
    // rest and skip some.
    const keys = Array.from({ length: storage.length }, (_, index) => storage.key(index) ?? '');
    for (const key of keys.filter((name) => name.startsWith(prefix))) {
      const value = storage.getItem(key);
      if (value === null) continue;
      if (key === prefix || (isJson && !canParse(value))) {
        remove(key);
        continue;
      }
      const stamp = storage.getItem(stampKeyOf(key));
      const firstSeen = stamp ? finiteOrNull(Number(stamp)) : null;
      // Set once and not renewed by later runs, so that the order is by first sight, not by last
      // use.
      if (firstSeen === null) storage.setItem(stampKeyOf(key), String(now));
      entries.push({ key, sessionId: key.slice(prefix.length), firstSeen: firstSeen ?? now });
    }
    entries.sort((left, right) => right.firstSeen - left.firstSeen);
    for (const { key } of findSurplus(entries)) remove(key);
    // Each window has names of its own, so that stamps of keys that are gone would pile up.
    const stamps = keys.filter((name) => name.startsWith(stampKeyOf(prefix)));
    for (const key of stamps.map((name) => name.slice(stampKeyOf('').length)))
      if (storage.getItem(key) === null) remove(key);
  }

  function cleanMap(storageKey: string, { sessionOf, agentOf }: SessionEntries): void {
    const text = storage.getItem(storageKey);
    if (text === null) return;
    const stored = Object.entries(parseRecord(text) ?? {});
    const entries = stored.flatMap(([key, value]) => {
      const agentId = agentOf?.(key);
      // An entry of an unknown agent is dropped before the limit is applied, whatever session it
      // names.
      const isOrphaned = agentId !== undefined && knownAgents?.has(agentId) === false;
      return isNonBlankText(value) && !isOrphaned ? { key, value, sessionId: sessionOf?.(key, value) } : [];
    });
    // The last entry of the map counts as the latest, hence the turn; what is kept comes from the
    // unturned list, so that the order still holds at the next run.
    const surplus = new Set(findSurplus(entries.toReversed()));
    const kept = entries.filter((entry) => !surplus.has(entry)).map(({ key, value }) => [key, value]);
    // Counted against what was stored, so that dropping an invalid value is written back too,
    // while an unchanged map causes no write.
    if (kept.length === 0) remove(storageKey);
    else if (kept.length < stored.length)
      storage.setItem(storageKey, JSON.stringify(Object.fromEntries(kept)));
  }

  const { version } = parseRecord(storage.getItem(MARKER_KEY) ?? '') ?? {};
  if (typeof version === 'number' && version > MARKER_VERSION) return;
  for (const [name, lifetime] of lifetimes()) {
    if (typeof lifetime === 'string') continue;
    if (isPrefix(name)) cleanKeys(name, lifetime);
    else cleanMap(name, lifetime);
  }
  storage.setItem(MARKER_KEY, JSON.stringify({ version: MARKER_VERSION }));
}

/** Removes what the page has stored for sessions and agents that are gone, and the oldest of what is too much. */
export function cleanupSessionStorageReferences(
  options: SessionCleanupOptions = {},
  storage?: Storage,
): void {
  try {
    // Looked up inside the try, since reading window.localStorage can itself throw where the
    // browser denies storage.
    cleanStorage(storage ?? window.localStorage, options);
  } catch {
    // The next start tries again.
  }
}
