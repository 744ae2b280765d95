import { expect, it } from 'vitest';
import { createPendingSteerStore, steerEventText } from './pending_steer_store';
import { createMemoryPageStorage } from './testing/memory_storage';

const session = { sessionId: 's' };

it('makes one steer of what composer, answer and stream tell', () => {
  const store = createPendingSteerStore();
  const local = store.upsertPendingSteer({
    ...session,
    content: ' go ',
    createdAtUnixMs: 10,
    source: 'user',
  });
  const clientPendingId = local?.clientPendingId;
  expect(local).toEqual({
    steerId: clientPendingId,
    clientPendingId: expect.stringMatching(/^pending-steer-local-\d+-1$/),
    ...session,
    content: 'go',
    source: 'user',
    createdAtUnixMs: 10,
  });
  store.applySteerEvent({ threadId: 's', steerId: 'x', turnId: 't', textDelta: 'go', createdAtUnixMs: 30 });
  store.upsertPendingSteer({ ...session, steerId: 'x', clientPendingId, content: 'go', createdAtUnixMs: 10 });
  expect(store.getPendingSteers('s')).toEqual([{ ...local, steerId: 'x', turnId: 't' }]);

  // The answer may also come before the stream has told which local entry is meant.
  const other = store.upsertPendingSteer({ ...session, content: 'stop', createdAtUnixMs: 5 });
  store.applySteerEvent({ ...session, steerId: 'y', content: [{ type: 'text', text: 'Stop' }] });
  store.upsertPendingSteer({ ...other, ...session, content: 'stop', steerId: 'y' });
  expect(store.getPendingSteers('s').map(({ steerId }) => steerId)).toEqual(['y', 'x']);
});

it('finds what the running turn has still to take in, in a page that was loaded meanwhile', () => {
  const storage = createMemoryPageStorage();
  const earlier = createPendingSteerStore(storage);
  earlier.applySteerEvent({ ...session, steerId: 'x', turnId: 't', steerContent: 'go', createdAtUnixMs: 10 });
  earlier.applySteerEvent({ ...session, steerId: 'y', turnId: 't', steerContent: 'stop' });
  earlier.upsertPendingSteer({ ...session, content: 'on its way' });
  earlier.consumePendingSteer({ ...session, steerId: 'y' });
  const store = createPendingSteerStore(storage);
  store.resumePendingSteers('s', 'another turn');
  expect(store.getPendingSteers('s')).toEqual([]);
  // News before that takes nothing away, and shows once.
  store.upsertPendingSteer({ ...session, clientPendingId: 'a', content: 'go' });
  store.applySteerEvent({ ...session, steerId: 'z', turnId: 't', steerContent: 'on', createdAtUnixMs: 20 });
  store.resumePendingSteers('s', 't');
  expect(store.getPendingSteers('s')).toEqual([
    { ...session, steerId: 'x', clientPendingId: 'a', turnId: 't', content: 'go', createdAtUnixMs: 10 },
    { ...session, steerId: 'z', turnId: 't', content: 'on', createdAtUnixMs: 20 },
  ]);
});

it('brings no steer back once it is over', () => {
  const store = createPendingSteerStore();
  store.consumePendingSteer({ ...session, steerId: 'x' });
  expect(store.applySteerEvent({ ...session, steerId: 'x', steerContent: 'go' })).toBeNull();
  const steerIds = Array.from({ length: 512 }, (_, index) => `id-${index}`);
  store.consumeTurnSteers({ steerIds });
  expect(store.applySteerEvent({ ...session, steerId: 'x', steerContent: 'go' })?.steerId).toBe('x');
  expect(store.upsertPendingSteer({ ...session, steerId: 'id-0', content: 'go' })).toBeNull();
});

it('takes a steer that went back to the queue for no newer one of the same text', () => {
  const store = createPendingSteerStore();
  const queue = { ...session, items: [{ sourceSteerId: 'x', content: 'go' }] };
  store.upsertPendingSteer({ ...session, content: 'go' });
  store.dropSteersRecycledToQueue(queue);
  expect(store.getPendingSteers('s')).toEqual([]);
  const newer = store.upsertPendingSteer({ ...session, content: 'go' });
  store.dropSteersRecycledToQueue(queue);
  expect(store.getPendingSteers('s')).toEqual([newer]);
});

it.each([
  ['its steers and local ones of the turn', { turnId: 't', steerIds: ['a'] }, ['b', 'c', 'other']],
  ['all of the turn', { turnId: 't' }, ['c', 'other']],
  ['all of the session', {}, []],
])('ends a turn with %s', (_what, turn, left) => {
  const store = createPendingSteerStore();
  const add = (clientPendingId: string, steerId: string | null, turnId?: string) =>
    store.upsertPendingSteer({ ...session, clientPendingId, steerId, turnId, content: clientPendingId });
  add('a', 'a', 't');
  add('b', 'b-daemon', 't');
  add('c', 'c-daemon', 'u');
  add('free', null);
  add('other', null, 'u');
  store.consumeTurnSteers({ ...session, ...turn });
  expect(store.getPendingSteers('s').map(({ clientPendingId }) => clientPendingId)).toEqual(left);
});

it('moves steers to the session that the daemon named', () => {
  const store = createPendingSteerStore();
  store.upsertPendingSteer({ ...session, clientPendingId: 'a', content: 'go', createdAtUnixMs: 1 });
  store.upsertPendingSteer({ ...session, clientPendingId: 'b', content: 'on', createdAtUnixMs: 2 });
  store.applySteerEvent({ sessionId: 'real', steerId: 'x', steerContent: 'go', createdAtUnixMs: 3 });
  store.rekeyPendingSteers('s', 'real', 'a');
  expect(store.steers.get()).toMatchObject({
    s: [{ clientPendingId: 'b' }],
    real: [{ steerId: 'x', clientPendingId: 'a' }],
  });
  store.rekeyPendingSteers('s', 'real');
  expect(store.getPendingSteers('real').map(({ steerId }) => steerId)).toEqual(['b', 'x']);
  expect(Object.keys(store.steers.get())).toEqual(['real']);
});

it.each([
  [{ steerContent: ' ', textDelta: ' a ', content: 'b' }, 'a'],
  [{ content: [{ type: 'text', text: 'a ' }, { type: 'image' }, { type: 'text', text: 'b' }] }, 'a b'],
  [{ content: { text: 'a' } }, ''],
])('reads the text of %j', (event, text) => {
  expect(steerEventText(event)).toBe(text);
});
