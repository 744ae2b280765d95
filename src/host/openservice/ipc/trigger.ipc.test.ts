/*
 * Runs the trigger handlers against a recorded daemon: a test calls a bridge member through the
 * gate, then compares the requests the daemon got or the value the caller got back. One daemon
 * serves nearly the whole file, so its request list and its answer are reset before each test. The
 * answer is either a fixed object or a function of the request line, which lets a test treat two
 * addresses differently. Besides addresses and bodies, the tests pin down refused input, the
 * second address of the trigger list and toggles that must go out once.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest';
import { triggerBridge } from '../../../shared/api/bridge/trigger.bridge';
import { RecordedDaemon } from '../testing/recorded_daemon';
import { registerTriggerIpc } from './trigger.ipc';

const daemon = new RecordedDaemon();
beforeAll(async () => {
  registerTriggerIpc(daemon);
  await daemon.start();
});
afterAll(() => daemon.stop());
beforeEach(() => {
  // Emptied in place, so the daemon goes on recording into the array that the tests read.
  daemon.requests.length = 0;
  daemon.answer = {};
});

type Member = keyof typeof triggerBridge;
/**
 * The member that no handler knows shows that a record reaches the daemon whole.
 */
const record = { id: '', anything: 1 };
const service = 'POST /tessarin.v1.hostservice';
const sources = '/api/v1/trigger-events/sources';
const channels = '/api/v1/trigger-channels';

// A row without a body expects a request recorded by its line alone. Creating, updating and
// toggling a trigger share one daemon call; a toggle differs only by its body, the id with
// `toggle: true`. The id 'a /' has to arrive as a%20%2F, or the space and the slash would not
// survive in the query.
it.each<[member: Member, input: unknown, line: string, body?: unknown]>([
  ['listTriggers', undefined, `${service}/ListTriggers`, {}],
  ['createTrigger', record, `${service}/CreateTrigger`, record],
  ['updateTrigger', record, `${service}/CreateTrigger`, record],
  ['deleteTrigger', ' ', `${service}/DeleteTrigger`, { id: ' ' }],
  ['toggleTrigger', 't', `${service}/CreateTrigger`, { id: 't', toggle: true }],
  ['fireTrigger', 't', `${service}/RunTrigger`, { id: 't' }],
  ['listEventSources', undefined, `GET ${sources}/list`],
  ['getEventSource', 'a /', `GET ${sources}/get?id=a%20%2F`],
  ['createEventSource', record, `POST ${sources}/create`, record],
  ['updateEventSource', record, `POST ${sources}/update`, record],
  ['toggleEventSource', { id: 's', enabled: true }, `POST ${sources}/toggle`, { id: 's', enabled: true }],
  ['deleteEventSource', 's', `POST ${sources}/delete`, { id: 's' }],
  ['listTriggerChannels', undefined, `GET ${channels}/configs`],
  ['getTriggerChannel', 'c', `GET ${channels}/configs/get?id=c`],
  ['createTriggerChannel', record, `POST ${channels}/configs/create`, record],
  ['updateTriggerChannel', record, `POST ${channels}/configs/update`, record],
  ['toggleTriggerChannel', record, `POST ${channels}/configs/toggle`, record],
  ['deleteTriggerChannel', 'c', `POST ${channels}/configs/delete`, { id: 'c' }],
  ['getTriggerChannelsHealth', undefined, `GET ${channels}/health`],
])('%s of %j asks the daemon', async (member, input, line, body) => {
  await daemon.call(triggerBridge[member], input);
  // Comparing the whole list also proves that a call sends exactly one request.
  expect(daemon.requests).toEqual([body === undefined ? [line] : [line, body]]);
});

it.each<[member: Member, input: unknown, refusal: string]>([
  ['updateTrigger', { id: 3 }, 'Invalid UpdateTriggerInput'],
  ['deleteTrigger', '', 'Invalid trigger id'],
  ['toggleTrigger', 3, 'Invalid trigger id'],
  ['fireTrigger', undefined, 'Invalid trigger id'],
  ['getEventSource', '', 'Invalid event source id'],
  ['updateEventSource', undefined, 'Invalid UpdateEventSourceInput'],
  ['toggleEventSource', { id: 's', enabled: 'true' }, 'Invalid ToggleEventSourceInput'],
])('%s refuses %j', async (member, input, refusal) => {
  // An Error as the expected value compares the whole message, where a string would accept a part
  // of it.
  await expect(daemon.call(triggerBridge[member], input)).rejects.toThrow(new Error(refusal));
  // An empty list shows that the input is checked before anything is sent.
  expect(daemon.requests).toEqual([]);
});

// A saved trigger is looked for under `job`, then under `trigger`: a null job is passed over, and
// with neither member the answer itself is returned. The text 'unread' is not JSON, so the two
// deletes can succeed only by leaving the body alone.
it.each<[member: Member, body: unknown, answer: unknown]>([
  ['createTrigger', { job: record, trigger: 1 }, record],
  ['createTrigger', { job: null, trigger: record }, record],
  ['createTrigger', {}, {}],
  ['fireTrigger', { trigger: record }, record],
  ['deleteTrigger', 'unread', undefined],
  ['deleteTriggerChannel', 'unread', undefined],
])('%s answers what stands in %j', async (member, body, answer) => {
  daemon.answer = { body };
  expect(await daemon.call(triggerBridge[member], 't')).toEqual(answer);
});

describe('the list of triggers', () => {
  const list = () => daemon.call(triggerBridge.listTriggers);

  // A string body is sent as raw text, so '[1]' is a bare list. In the second row `jobs` is no
  // list and is passed over, and `triggers` wins over `items`, giving [2].
  it.each([
    ['[1]', [1]],
    [{ jobs: 1, triggers: [2], items: [3] }, [2]],
    [{}, []],
  ])('is found in %j', async (body, triggers) => {
    daemon.answer = { body };
    expect(await list()).toEqual(triggers);
  });

  it.each([
    ['an unknown call', { status: 404 }],
    ['an unreadable answer', { body: '<' }],
  ])('is asked for at the older address after %s', async (_case, first) => {
    // Only the POST gets the faulty answer, so [1] can come only from a second request with
    // another method.
    daemon.answer = (line) => (line.startsWith('POST') ? first : { body: { triggers: [1] } });
    expect(await list()).toEqual([1]);
    // With both addresses unknown the list is empty, not a failure.
    daemon.answer = (line) => (line.startsWith('POST') ? first : { status: 404 });
    expect(await list()).toEqual([]);
  });

  it('fails with the daemon', async () => {
    daemon.answer = { status: 500, body: 'down' };
    await expect(list()).rejects.toThrow('Failed to list triggers (500): down');
    // A status of 500 is a real failure, so the older address is not tried: one request, not two.
    expect(daemon.requests).toHaveLength(1);
  });
});

it('knows no event sources where the daemon has none of their addresses', async () => {
  daemon.answer = { status: 404 };
  expect(await daemon.call(triggerBridge.listEventSources)).toEqual([]);
  daemon.answer = { status: 500, body: 'down' };
  await expect(daemon.call(triggerBridge.listEventSources)).rejects.toThrow(
    'Failed to list event sources (500): down',
  );
});

describe('a toggle', () => {
  const toggle = () => daemon.call(triggerBridge.toggleTrigger, 't');

  it('is not repeated when the daemon has got it', async () => {
    daemon.answer = (_line, response) => {
      // The request has been recorded by now, yet the caller sees a broken connection. Sending it
      // again would switch the trigger back.
      response.destroy();
      return undefined;
    };
    await expect(toggle()).rejects.toThrow('socket hang up');
    daemon.answer = { status: 404, body: 'no' };
    await expect(toggle()).rejects.toThrow('Failed to toggle trigger (404): no');
    // Two calls were made above, one cut off and one answered with 404. A repeat of either would
    // make this three or more.
    const toggles = daemon.requests.filter(([line]) => String(line).includes('CreateTrigger'));
    expect(toggles).toHaveLength(2);
  });

  it('is not repeated while a slow daemon may still do it', async () => {
    const slow = new RecordedDaemon();
    // A daemon of its own, because the shared one was registered with the default limit, and this
    // test would have to wait for that twice.
    registerTriggerIpc({ gate: slow.gate, rpc: slow.rpc, timeLimitMs: 200 });
    await slow.start();
    // Returning nothing leaves the request open until the caller's limit of 200 ms ends it.
    slow.answer = () => undefined;
    for (const member of [triggerBridge.toggleTrigger, triggerBridge.listTriggers]) {
      await expect(slow.call(member, 't')).rejects.toThrow('aborted due to timeout');
    }
    // After a timeout the list does not turn to its older address either, so there is one line for
    // each call.
    expect(slow.requests.map(([line]) => line)).toEqual([
      `${service}/CreateTrigger`,
      `${service}/ListTriggers`,
    ]);
    slow.stop();
  });
});
