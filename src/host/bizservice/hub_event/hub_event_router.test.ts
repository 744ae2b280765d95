/*
 * Sends daemon events through a router into a fake window and compares what the window's page was
 * sent. The first table gives one event and its full pushes; the second gives several events of
 * one batch and a short summary of each push that is left after folding; the last test covers
 * batches that go out without waiting, and a closing window. The window streams session 'open'
 * itself, so events of 'open' and of the background session 's' take different ways. Pushes wait
 * in a batch, so a test has to move the fake clock before it looks.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { FakeWindow } from '../../../platform/testing/fake_window';
import { normalizeAgUiStreamEvent } from '../../../shared/api/sessions/types';
import { createStreamRecord } from '../../domainservice/stream/active_stream_registry';
import { createTestBinding } from '../../openservice/testing/test_binding';
import type { WindowBinding } from '../window/window_binding';
import { HubEventRouter } from './hub_event_router';

type HubEvent = [name: string, payload: unknown];
type Push = [channel: string, value: unknown];

let window: FakeWindow;
let binding: WindowBinding;
let router: HubEventRouter;

beforeEach(() => {
  // Faked before the router sets any timer, so that a batch's wait ends only when a test moves the
  // clock.
  vi.useFakeTimers({ now: 1000 });
  window = new FakeWindow();
  binding = createTestBinding({ window });
  // The relay stub answers to one name only; otherwise a relay status would join the pushes of
  // every row. The session stub always answers, so a row shows whether the router asked it at all.
  router = new HubEventRouter({
    adaptBrowserSessionStatus: () => ({ status: 'browser' }),
    adaptHubBrowserRelayEvent: (name) => (name === 'BrowserRelayUpdated' ? { status: 'relay' } : undefined),
  });
  // One stream of each kind on the same session: an approval there has to reach both, while
  // ordinary text of that session is not relayed a second time.
  binding.activeChatStreams.set('r', createStreamRecord({ requestId: 'r', sessionId: 'open' }));
  binding.activeAssistantChatStreams.set('a', createStreamRecord({ requestId: 'a', sessionId: 'open' }));
});

afterEach(() => void vi.useRealTimers());

/**
 * Sends without a pause, so all events land in one batch unless one of them or a full queue
 * flushes it.
 */
const send = (events: HubEvent[]) => {
  for (const [name, payload] of events) router.emitHubEvent(binding, name, payload);
};

const inTurn = (sessionId: string) => ({ sessionId, turnId: 't', timestampUnixMs: 1 });
const chatPush = (requestId: string, sessionId: string, event: object): Push => [
  'desktop:chat-stream-event',
  { requestId, sessionId, type: 'event', event },
];
/**
 * The expected push of a turn that runs outside the window's own streams: its request id is made
 * from the session, as in 'team:s'. The event goes through the shared normalizer, so a change
 * there moves the expectation too.
 */
const relayed = (sessionId: string, fields: object): Push =>
  chatPush(
    `team:${sessionId}`,
    sessionId,
    normalizeAgUiStreamEvent({ ...inTurn(sessionId), payloadJson: undefined, ...fields }),
  );

const text = { eventType: 'text_delta', delta: 'x' };
const approval = { eventType: 'turn_suspended_for_approval', callId: 'c' };
const receipt = { eventType: 'task.result' };
/**
 * Session, turn and delta stand only inside this JSON text, so its row passes only if the router
 * reads them from there.
 */
const packed = JSON.stringify({ ...inTurn('s'), delta: 'x' });
/**
 * Has no sessionId field of its own: the 's' in the expected request id 'browser:s' comes out of
 * the JSON text.
 */
const frame = { payloadJson: '{"sessionId":"s"}', image: 'data' };

// An empty list means that the event must push nothing. Some events push twice, and the order
// counts: an approval goes to the assistant stream before the chat stream, a queue's change goes
// out as a project event and then as a queue, and a browser frame that says whether the page is
// running also reports the session.
test.each<[name: string, event: HubEvent, pushes: Push[]]>([
  ['a background turn', ['text_delta', { ...inTurn('s'), ...text }], [relayed('s', text)]],
  [
    'fields in the event’s own text',
    ['text_delta', { payloadJson: packed }],
    [relayed('s', { ...text, payloadJson: packed })],
  ],
  ['a broken text', ['text_delta', { ...inTurn('s'), payloadJson: '{' }], []],
  ['an event without a turn', ['text_delta', { sessionId: 's' }], []],
  [
    'a steer notice without a turn',
    ['steer_pending', { sessionId: 's', timestampUnixMs: 1 }],
    [relayed('s', { eventType: 'steer_pending', turnId: '' })],
  ],
  ['a turn that the window streams itself', ['text_delta', { ...inTurn('open'), ...text }], []],
  [
    'a task’s receipt in such a turn',
    ['task.result', { ...inTurn('open'), ...receipt }],
    [relayed('open', receipt)],
  ],
  ['the raw form of a chunk', ['chat_stream_delta', { ...inTurn('s'), ...text }], []],
  [
    'a chunk under that name in its AG-UI form',
    ['chat_stream_delta', { ...inTurn('s'), type: 'TEXT_MESSAGE_CONTENT' }],
    [relayed('s', { type: 'TEXT_MESSAGE_CONTENT', eventType: 'TEXT_MESSAGE_CONTENT' })],
  ],
  [
    'an approval for streams of the window',
    ['turn_suspended_for_approval', { ...inTurn('open'), ...approval }],
    [
      ['desktop:assistant-chat-stream-event', expect.objectContaining({ requestId: 'a', sessionId: 'open' })],
      chatPush('r', 'open', expect.objectContaining(approval)),
    ],
  ],
  [
    'an approval elsewhere',
    ['turn_suspended_for_approval', { ...inTurn('s'), payload: approval, payloadJson: undefined }],
    [chatPush('team:s', 's', expect.objectContaining(approval))],
  ],
  ['a relay status', ['BrowserRelayUpdated', {}], [['desktop:browser-relay-event', { status: 'relay' }]]],
  [
    'a browser session',
    ['BrowserSessionChanged', {}],
    [['desktop:browser-session-changed', { status: 'browser' }]],
  ],
  [
    'a queue',
    ['QueueUpdated', { state: { items: [{ source_steer_id: 's' }] } }],
    [['desktop:queue-updated', { items: [{ source_steer_id: 's', sourceSteerId: 's' }] }]],
  ],
  [
    'a queue’s change as a project event',
    ['ProjectEventChanged', { eventType: 'changed', topic: 'queue_updated' }],
    [
      ['desktop:project-event-changed', { event: 'changed', eventType: 'changed', topic: 'queue_updated' }],
      ['desktop:queue-updated', { eventType: 'changed', topic: 'queue_updated' }],
    ],
  ],
  ['a project event without a record', ['ProjectEventChanged', 3], [['desktop:project-event-changed', 3]]],
  [
    'a task',
    ['task.updated', { payloadJson: '{"taskId":"t","spaceId":"s","more":1}' }],
    [['desktop:task-event', { taskId: 't', spaceId: 's', more: 1 }]],
  ],
  ['a task without a space', ['task.updated', { taskId: 't' }], []],
  [
    'a browser frame',
    ['browser.frame', { ...frame, running: true }],
    [
      chatPush('browser:s', 's', {
        ...frame,
        running: true,
        eventType: 'browser.frame',
        event: 'browser.frame',
        sessionId: 's',
      }),
      ['desktop:browser-session-changed', { status: 'browser' }],
    ],
  ],
  [
    'a project group’s session',
    ['TeamSession', { teamId: 'g' }],
    [chatPush('team.session:g', '', { teamId: 'g', eventType: 'team.session', event: 'team.session' })],
  ],
])('%s', async (_name, event, pushes) => {
  send([event]);
  // Matches the batcher's interval of 20 ms. The async form is needed because the batcher awaits
  // the page before it flushes, and that promise has to settle first.
  await vi.advanceTimersByTimeAsync(20);
  expect(window.page.sent).toEqual(pushes);
});

/**
 * The chunks share session, turn and message unless a row overrides one, so by default nothing but
 * the number and what stands between them can keep them apart.
 */
const chunk = (delta: string, seq: number, more: object = {}): HubEvent => [
  'text_delta',
  { ...inTurn('s'), eventType: 'text_delta', messageId: 'm', delta, seq, ...more },
];
const queue = (sessionId: string, revision: number): HubEvent => ['QueueUpdated', { sessionId, revision }];
const task = (taskId: string, status: number): HubEvent => ['task.updated', { taskId, spaceId: 's', status }];
/**
 * Entity and status together tell one change from another, so 'new' and 'old' of the same entity
 * both stay. With an empty entity id nothing is folded.
 */
const change = (entityId: string, status: string, revision: number): HubEvent => [
  'ProjectEventChanged',
  { entityId, status, revision },
];
/**
 * Leaves out the running flag, so that no browser session push comes along.
 */
const browserFrame = (sessionId: string, image: number): HubEvent => ['browser.frame', { sessionId, image }];

/** The members that tell this table's pushes apart. */
const summaryOf = ([, value]: Push): string => {
  // Joined text reads “delta=textDelta first-last”, as in “ABC=ABC 4-6”, which shows that both
  // names carry the whole text. A chunk without a firstSeq shows its own number twice, “A=A 4-4”.
  // Pushes without an event are their values in order, so an empty entity id leaves a leading
  // space.
  const { event, ...rest } = value as { event?: Record<string, unknown> };
  const { delta, textDelta, firstSeq, seq, image, sessionId, eventType } = event ?? {};
  if (image) return `${sessionId}:${image}`;
  if (event) return delta ? `${delta}=${textDelta} ${firstSeq ?? seq}-${seq}` : String(eventType);
  return Object.values(rest).join(' ');
};

// In the row of doubled text the second A (4) and the second B (5) are dropped, while both C stay
// because 0 counts as no number; the joined chunk ends with the last number seen, hence “4-0”. A
// newer state replaces the older one where that stood, so a's second state still comes before b.
// Text is joined only with its direct neighbour: a queue push in between keeps A and B apart and
// so keeps the order.
test.each<[rule: string, events: HubEvent[], pushes: string[]]>([
  [
    'the latest state of each queue, in the first one’s place',
    [queue('a', 1), queue('b', 1), queue('a', 2)],
    ['a 2', 'b 1'],
  ],
  ['the latest state of each task', [task('a', 1), task('b', 1), task('a', 2)], ['a s 2', 'b s 1']],
  [
    'the latest of one change to one entity',
    [
      change('a', 'new', 1),
      change('a', 'old', 2),
      change('a', 'new', 3),
      change('', 'new', 4),
      change('', 'new', 5),
    ],
    ['a new 3', 'a old 2', ' new 4', ' new 5'],
  ],
  [
    'the latest frame of each page',
    [browserFrame('a', 1), browserFrame('b', 1), browserFrame('a', 2)],
    ['a:2', 'b:1'],
  ],
  [
    'adjacent text of one message, with its first number',
    [chunk('A', 4), chunk('B', 5), chunk('C', 6)],
    ['ABC=ABC 4-6'],
  ],
  [
    'text that a daemon sends twice once, and all of what has no number',
    [chunk('A', 4), chunk('A', 4), chunk('B', 5), chunk('B', 5), chunk('C', 0), chunk('C', 0)],
    ['ABCC=ABCC 4-0'],
  ],
  ['other text apart', [chunk('A', 4), chunk('B', 5, { messageId: 'n' })], ['A=A 4-4', 'B=B 5-5']],
  [
    'text around another push apart',
    [chunk('A', 4), queue('a', 1), chunk('B', 5)],
    ['A=A 4-4', 'a 1', 'B=B 5-5'],
  ],
  [
    'reasoning apart from text',
    [
      chunk('A', 4, { eventType: 'thinking_delta' }),
      chunk('B', 5, { eventType: 'thinking_delta' }),
      chunk('C', 6),
    ],
    ['AB=AB 4-5', 'C=C 6-6'],
  ],
])('a batch holds %s', async (_rule, events, pushes) => {
  send(events);
  // None of these events may flush by itself; the batch waits for its timer.
  expect(window.page.sent).toEqual([]);
  await vi.advanceTimersByTimeAsync(20);
  expect(window.page.sent.map(summaryOf)).toEqual(pushes);
  // The flush leaves no timer behind that would send again.
  expect(vi.getTimerCount()).toBe(0);
});

test('a turn’s end and a full batch go out at once, and nothing reaches a closing window', () => {
  // The error ends the turn and takes the waiting queue state with it, in the same flush: two
  // pushes.
  send([queue('a', 1), ['RUN_ERROR', inTurn('s')]]);
  expect(window.page.sent).toHaveLength(2);

  // 127 different queues stay one below the limit of 128. The new state of q0 replaces its old
  // one, so the count stays at 127 and nothing goes out. Queue 'last' is the 128th and flushes
  // all: 2 + 128 = 130.
  send(Array.from({ length: 127 }, (_, index) => queue(`q${index}`, 1)));
  send([queue('q0', 2)]);
  expect(window.page.sent).toHaveLength(2);
  send([queue('last', 1)]);
  expect(window.page.sent).toHaveLength(130);

  send([queue('a', 1)]);
  // Marked closing before the disposal, as the router asks. The push of 'a' is dropped with the
  // batcher, and 'b' is turned away on arrival.
  binding.isClosing = true;
  router.disposeHubIpcBatcher(binding);
  send([queue('b', 1)]);
  vi.runAllTimers();
  expect(window.page.sent).toHaveLength(130);
});
