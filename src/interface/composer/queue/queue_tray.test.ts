/*
 * Runs the queue tray against a scripted bridge that answers the requests and records them in
 * `calls`. Before each test a fresh tray is started and has loaded the same three waiting
 * messages, so a test begins with one read already made. The tests then change the queue through
 * the tray's methods, through pushed updates or through page events, and look at the tray's state
 * and the recorded requests.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { QueueItem, QueueState } from '../../../shared/api/sessions/types';
import { type ScriptedBridge, scriptBridge } from '../../data/testing/scripted_bridge';
import { firePageEvent, pageEvents } from '../../stores/page_events';
import { formatMessage } from '../../texts/message_formatter';
import { createQueueTray, QUEUE_REFRESH_EVENT, type QueueTray } from './queue_tray';
import { describeHoldReason, listWaitingItems } from './queue_view';

const owner = { sessionId: 's', projectId: 'p' };
/**
 * The content repeats the id, so a rewritten message can be told from an untouched one.
 */
const item = (queueItemId: string, position: number, status = 'pending'): QueueItem => ({
  queueItemId,
  position,
  status,
  content: queueItemId,
});
/**
 * The items are out of order on purpose: sorted by position and without the canceled one they read
 * a, b, c.
 */
const state: QueueState = {
  ...owner,
  items: [item('b', 2), item('a', 1, 'delivering'), item('gone', 0, 'canceled'), item('c', 3)],
};

let bridge: ScriptedBridge;
let tray: QueueTray;
let stop: () => void;
/**
 * Kept outside the bridge so that a test can let the read fail or leave it open.
 */
const read = vi.fn(async () => state);
const overtaken: string[] = [];

beforeEach(async () => {
  // The reset also clears the call count, which a later test expects to be 1 after the start.
  read.mockReset().mockResolvedValue(state);
  bridge = scriptBridge({
    queueState: read,
    queueEdit: async ({ queueItemId, content }) => ({ ...item(queueItemId, 2), content }),
    queueCancel: async () => {
      throw new Error('Too late.');
    },
    // Answers with the items in their old order but in merge mode; the first test relies on both.
    queueReorder: async () => ({ ...state, consumptionMode: 'merge' }),
    queueSetConsumptionMode: async () => state,
    assistantQueueState: async () => ({}),
  });
  overtaken.length = 0;
  tray = createQueueTray({ ...owner, onEditOvertaken: (text) => void overtaken.push(text) });
  stop = tray.start();
  // The first load has to be applied before a test acts, or its answer could arrive in the middle
  // of the test.
  await vi.waitFor(() => expect(tray.state.get().queue).toBe(state));
});
// Page events are shared, so a tray left running would answer those of the next test.
afterEach(() => stop());

const waiting = () => listWaitingItems(tray.state.get().queue).map(({ queueItemId }) => queueItemId);

it('shows what waits in its order and moves a message past its neighbour', async () => {
  expect(waiting()).toEqual(['a', 'b', 'c']);
  // Index 2 is c, which changes places with b: a, c, b. The answer brings back a, b, c, so the
  // next move finds no neighbour at index 3, and the mode is merge by then. Neither of those two
  // sends a request.
  await tray.move(2, -1);
  await tray.move(2, 1);
  await tray.setMode('merge');
  expect(bridge.calls.slice(1)).toEqual([['queueReorder', { ...owner, orderedIds: ['a', 'c', 'b'] }]]);
});

it('rewrites a message, and hands on what is left of an edit when its message is sent', async () => {
  tray.startEdit(item('b', 2));
  // Blank text sends nothing and leaves the edit open, so the text can still be changed below.
  tray.changeEdit('  ');
  await tray.saveEdit();
  tray.changeEdit(' new ');
  // The edit itself succeeds and just the read after it fails, so the item from the answer must
  // stay in the queue. That read is the last call, hence `at(-2)` for the edit.
  read.mockRejectedValue(new Error('offline'));
  await tray.saveEdit();
  expect(bridge.calls.at(-2)).toEqual(['queueEdit', { ...owner, queueItemId: 'b', content: 'new' }]);
  expect(tray.state.get()).toMatchObject({ edit: null, isBusy: false, error: '' });
  expect(listWaitingItems(tray.state.get().queue)[1]?.content).toBe('new');

  tray.startEdit(item('c', 3));
  tray.changeEdit('changed');
  // A message in delivery can't be rewritten any more: the edit ends and its changed text is
  // handed on.
  bridge.push('onQueueUpdated', { ...state, items: [item('c', 3, 'delivering')] });
  // Only what the user has written is worth to be kept.
  tray.startEdit(item('b', 2));
  bridge.push('onQueueUpdated', { ...state, items: [] });
  expect([tray.state.get().edit, overtaken]).toEqual([null, ['changed']]);
});

it('shows why a change failed until the next news', async () => {
  await tray.remove(item('b', 2));
  expect([tray.state.get().error, waiting()]).toEqual(['Too late.', ['a', 'b', 'c']]);
  // An update of another project is ignored and so doesn't clear the error.
  bridge.push('onQueueUpdated', { ...state, projectId: 'other' });
  expect(tray.state.get().error).toBe('Too late.');
  bridge.push('onQueueUpdated', state);
  expect(tray.state.get().error).toBe('');
});

it('lets a push win over a read that was under way, and reads again when asked', async () => {
  // Holds the resolver of the open read, so that the test can answer it after the push.
  let answer = (_: QueueState) => {};
  read.mockImplementation(() => new Promise((resolve) => (answer = resolve)));
  firePageEvent(pageEvents, QUEUE_REFRESH_EVENT, { sessionId: 'other' });
  expect(read).toHaveBeenCalledTimes(1);
  // An event that names no session is meant for this tray too.
  firePageEvent(pageEvents, QUEUE_REFRESH_EVENT, {});
  expect(read).toHaveBeenCalledTimes(2);
  bridge.push('onQueueUpdated', { ...state, items: [item('new', 1)] });
  answer(state);
  await Promise.resolve();
  expect(waiting()).toEqual(['new']);
});

it('asks for the assistant in its own way', async () => {
  // Started and stopped at once, as the first request is all that counts. The given project x
  // gives way to the assistant's own.
  createQueueTray({ sessionId: 's', projectId: 'x', scope: 'assistant' }).start()();
  await Promise.resolve();
  expect(bridge.calls.at(-1)).toEqual([
    'assistantQueueState',
    { sessionId: 's', projectId: '__assistant__' },
  ]);
});

// The first code is found once its blanks are trimmed, `quota` has no text and is shown as it is,
// and null gives the empty text.
it('explains why a queue is held, in its own words for an unknown reason', () => {
  expect(
    [' dispatch_failed ', 'quota', null].map((reason) => describeHoldReason(reason, formatMessage)),
  ).toEqual(['上次发送未送达，这条消息已回到排队。', 'quota', '']);
});
