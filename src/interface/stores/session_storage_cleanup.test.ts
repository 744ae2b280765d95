/*
 * Fills a storage in memory, runs the cleanup over it and compares what is left. The first test
 * names the known sessions and agents, so that entries go with their owner. The second names none,
 * so that the limit of 40 decides. The third has unusable values and a marker of a higher version.
 */
import { expect, it } from 'vitest';
import { cleanupSessionStorageReferences } from './session_storage_cleanup';
import { MemoryStorage } from './testing/memory_storage';

const MARKER = 'tessarin.session.reference_cleanup.v1';
const CHOICE = 'tessarin.session.model_choice.';
const MAPS = {
  'tessarin.work.conversation.v1': { 'team:lead': 's1', 'team2:lead': 'gone' },
  'tessarin.agent.userSession.v1': { agt_1: 's1', agt_gone: 's1', agt_2: 'gone' },
  'tessarin:agent-unread-seen-id:v1': {
    'agt_1:user:s1': 'm1',
    'agt_1:reflection:gone': 'm2',
    'agt_gone:user:s1': 'm3',
  },
};

const storeAll = (values: Record<string, unknown>) =>
  new MemoryStorage(
    Object.fromEntries(Object.entries(values).map(([key, value]) => [key, JSON.stringify(value)])),
  );
const numbered = (count: number, toEntry: (index: number) => [string, unknown]) =>
  Object.fromEntries(Array.from({ length: count }, (_, index) => toEntry(index)));

it('removes what belongs to sessions and agents that are gone', () => {
  // The session draft is not among the known ones below and stays because drafts are protected;
  // agt_gone goes although its session s1 exists.
  const storage = storeAll({ ...MAPS, [`${CHOICE}s1`]: {}, [`${CHOICE}gone`]: {}, [`${CHOICE}draft`]: {} });
  cleanupSessionStorageReferences(
    { now: 5, knownSessionIds: ['s1'], draftSessionIds: ['draft'], knownAgentIds: ['agt_1', 'agt_2'] },
    storage,
  );
  expect(storage.all()).toEqual(
    storeAll({
      'tessarin.work.conversation.v1': { 'team:lead': 's1' },
      'tessarin.agent.userSession.v1': { agt_1: 's1' },
      'tessarin:agent-unread-seen-id:v1': { 'agt_1:user:s1': 'm1' },
      [`${CHOICE}s1`]: {},
      [`${CHOICE}draft`]: {},
      [`${MARKER}:touch:${CHOICE}s1`]: 5,
      [`${MARKER}:touch:${CHOICE}draft`]: 5,
      [MARKER]: { version: 1 },
    }).all(),
  );
});

it('keeps the latest 40 of each kind besides the sessions in use', () => {
  const storage = storeAll({
    ...numbered(45, (index) => [`${CHOICE}s${index}`, {}]),
    ...numbered(45, (index) => [`${MARKER}:touch:${CHOICE}s${index}`, index]),
    'tessarin.work.conversation.v1': numbered(42, (index) => [`team${index}:lead`, 's']),
  });
  const choices = () => Object.keys(storage.all()).filter((key) => key.startsWith(CHOICE));
  cleanupSessionStorageReferences({ activeSessionIds: ['s0'] }, storage);
  // s0 is in use and takes one of the 40 places. The other 39 go to the highest stamps, s44 down
  // to s6, so that s1 to s5 are removed.
  expect(choices()).toEqual(
    [0, ...Array.from({ length: 39 }, (_, index) => index + 6)].map((id) => `${CHOICE}s${id}`),
  );
  expect(storage.getItem(`${MARKER}:touch:${CHOICE}s1`)).toBeNull();
  // A map has no stamps: the later entry counts as newer, so that of 42 the first two, team0 and
  // team1, go.
  const groups = Object.keys(JSON.parse(storage.getItem('tessarin.work.conversation.v1') ?? ''));
  expect([groups.length, groups[0]]).toEqual([40, 'team2:lead']);

  // With 45 sessions in use there is no room for others, yet none of these may go; s0, no longer
  // in use, does.
  const inUse = Array.from({ length: 45 }, (_, index) => `s${index + 1}`);
  for (const id of inUse) storage.setItem(CHOICE + id, '{}');
  cleanupSessionStorageReferences({ activeSessionIds: inUse }, storage);
  expect(choices().sort()).toEqual(inUse.map((id) => CHOICE + id).sort());
});

it('removes what cannot be read, unless a later version looks after it', () => {
  const broken = { [CHOICE]: '{}', [`${CHOICE}s`]: '{', 'tessarin.agent.userSession.v1': '[]' };
  const storage = new MemoryStorage(broken);
  cleanupSessionStorageReferences({}, storage);
  expect(Object.keys(storage.all())).toEqual([MARKER]);
  // Version 2 is above the cleanup's own 1, so that it stops before it removes anything or writes
  // its marker.
  const later = new MemoryStorage({ ...broken, [MARKER]: '{"version":2}' });
  cleanupSessionStorageReferences({}, later);
  expect(later.all()).toEqual({ ...broken, [MARKER]: '{"version":2}' });
});
