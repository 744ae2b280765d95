/*
 * Plays a killed browser and two windows, with storages in memory and entries in a map that the
 * journals share. The clock starts at 1000 and is moved by hand, so that the times of entries and
 * stamps are fixed.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { createStorageJournal, type JournalEntries } from './storage_journal';
import type { StoredKey } from './stored_values';
import { createMemoryPageStorage } from './testing/memory_storage';

beforeEach(() => {
  vi.useFakeTimers({ now: 1000 });
});
afterEach(() => {
  vi.useRealTimers();
});

const DRAFT = 'tessarin:composer_drafts:v1:chat';
const SENT = 'tessarin.seenVersion';

function createEntries(): JournalEntries {
  const held = new Map<string, Awaited<ReturnType<JournalEntries['readAll']>>[number]>();
  return {
    readAll: async () => [...held.values()],
    put: (entries) => entries.forEach((entry) => void held.set(entry.key, entry)),
    remove: (keys) => keys.forEach((key) => void held.delete(key)),
  };
}

it('puts back what the disk did not have when the browser was killed', async () => {
  const entries = createEntries();
  const storage = createMemoryPageStorage({ [SENT]: 'old' });
  const journal = createStorageJournal(storage, entries, () => {});
  await journal.restore();
  const write = (key: StoredKey, text: string | null) => {
    if (text === null) storage.remove(key);
    else storage.write(key, text);
    journal.note(key);
    // Past the journal's delay of 200 ms, so that the change is in the entries: a at 1200, ab at
    // 1500.
    vi.advanceTimersByTime(300);
  };
  write(DRAFT, 'a');
  // What had reached the disk after the first change, with the stamp 1200.
  const disk = {
    [SENT]: 'old',
    [DRAFT]: 'a',
    'tessarin.storage.journal': storage.read('tessarin.storage.journal') ?? '',
  };
  write(DRAFT, 'ab');
  // The page goes, and no timer of it fires any more.
  storage.remove(SENT);
  journal.note(SENT);
  journal.write();

  const restored: string[] = [];
  const afterKill = createMemoryPageStorage(disk);
  await createStorageJournal(afterKill, entries, (key) => restored.push(key)).restore();
  // Against the stamp 1200 the entries of 1500 and 1600 count as lost; the second has null for its
  // text and so removes the key.
  expect([afterKill.read(DRAFT), afterKill.read(SENT), restored]).toEqual(['ab', null, [DRAFT, SENT]]);

  // A page that ended well has everything, and what it has changed without the journal stays.
  storage.write(DRAFT, 'by hand');
  // Here the stamp is 1600 and no entry is later, so that nothing is put back.
  await createStorageJournal(storage, entries, () => {}).restore();
  expect(storage.read(DRAFT)).toBe('by hand');
});

it('has the latest of what two windows change at once, whichever of them notes it last', async () => {
  const entries = createEntries();
  const storage = createMemoryPageStorage();
  const [one, other] = [1, 2].map(() => createStorageJournal(storage, entries, () => {}));
  for (const journal of [one, other]) await journal?.restore();
  storage.write(DRAFT, 'earlier');
  one?.note(DRAFT);
  storage.write(DRAFT, 'later');
  other?.note(DRAFT);
  // The first window writes last but reads the storage at that moment, so that it puts the later
  // text, not the one it had noted.
  for (const journal of [other, one]) journal?.write();
  expect(await entries.readAll()).toEqual([{ key: DRAFT, text: 'later', at: 1000 }]);
});
