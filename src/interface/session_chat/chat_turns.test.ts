/*
 * Plays scripted turns against a real session chat and checks what the conversation, the window's
 * own request and the host calls come to. Before each test a fresh chat is built on a fake client
 * that logs each call by name in `calls`, while `refusal`, `takesSteers`, `steered` and `stored`
 * decide what the host answers and what the history holds. `play` feeds sends, stream envelopes
 * and passing time to the chat in order; `outline` and `running` then squeeze its state into short
 * strings to compare. Time is faked throughout, so silences of minutes cost nothing.
 */
import { atom } from 'nanostores';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import {
  type ChatStreamEnvelope,
  RELAYED_REQUEST_PREFIX,
  type SteerChatAnswer,
} from '../../shared/api/sessions/types';
import { scriptBridge } from '../data/testing/scripted_bridge';
import { type ChatMessage, makeMessagePart } from '../messages/records/chat_message';
import { getPendingSteers } from '../stores/pending_steer_store';
import { textSubmission } from './messages/outgoing_message';
import { createSessionChat, type SessionChat } from './session_chat';

// Nothing restores the real clock, so `Date` and the timers stay faked for all tests here, and an
// hour skipped in one test isn't taken back for the next.
vi.useFakeTimers();

let calls: string[];
/**
 * Read at the moment of a call, so a test can set it after the chat has been built. It then hits
 * every client call, not just the next one.
 */
let refusal: Error | null;
let takesSteers: boolean;
let steered: SteerChatAnswer;
let stored: ChatMessage[];
let chat: SessionChat;

beforeEach(() => {
  calls = [];
  refusal = null;
  takesSteers = true;
  steered = { outcome: 'steered' };
  stored = [];
  const answer =
    <Result>(name: string, result: Result) =>
    async () => {
      // Logged before the refusal is thrown, so refused calls show up in `calls` too.
      calls.push(name);
      if (refusal) throw refusal;
      return result;
    };
  chat = createSessionChat({
    sessionId: 's',
    projectId: 'p',
    isConnected: atom(true),
    isWatched: true,
    joinsRunningTurn: true,
    client: {
      start: answer('start', null),
      // The answer is built anew for each call, as tests replace `steered` after the chat exists.
      // `takesSteers` is read once the call has been logged; when false, the call still resolves,
      // with `success: false`, unlike a `refusal`, which rejects.
      steer: async () => ({ ...(await answer('steer', steered)()), success: takesSteers }),
      enqueue: answer('queue', null),
      stop: answer('stop', null),
    },
    requireSpace: () => 'space',
    ensureSession: async () => 's',
    getModel: () => null,
    report: (failure) => calls.push(`${failure} failed`),
    tell: (news) => calls.push(news),
    onTurnEnd: () => calls.push('end'),
    // Without `hasMore` the page counts as the whole history, so no cursor is needed.
    readPage: async () => ({ messages: stored }),
    getPendingApprovals: async () => [],
    onHistoryFailure: () => {},
  });
});

afterEach(() => chat.dispose());

/**
 * A number is seconds to pass, a tuple is a stream event with its fields. `error` and `busy` both
 * become error envelopes with different texts; `completed`, `cancelled` and other plain words go
 * out as the envelope's own type.
 */
type Step =
  | number
  | [eventType: string, fields?: object]
  | 'stop'
  | 'completed'
  | 'cancelled'
  | 'error'
  | 'busy'
  | 'send'
  | 'sleep';

async function play(steps: readonly Step[]): Promise<void> {
  for (const step of steps) {
    // Looked up for each step, since a send in the same script opens a new request. With none
    // open, the envelope goes to `r`.
    const requestId = chat.request.get()?.requestId ?? 'r';
    const address = { requestId, sessionId: 's' };
    // The async variant also lets promises settle between timers, so a step of 0 is enough to
    // finish work that is already due.
    if (typeof step === 'number') await vi.advanceTimersByTimeAsync(step * 1000);
    else if (step === 'send') await chat.send(textSubmission('Hi'));
    else if (step === 'sleep') vi.setSystemTime(Date.now() + 3_600_000);
    else if (step === 'stop') await chat.stop();
    else {
      // The fields come after `turnId` and before `eventType`: a step may name another turn, but
      // can't change its own event type. No `seq` is set unless the step brings one.
      const envelope: ChatStreamEnvelope = Array.isArray(step)
        ? { ...address, type: 'event', event: { turnId: 't', ...step[1], eventType: step[0] } }
        : step === 'error' || step === 'busy'
          ? { ...address, type: 'error', error: step === 'busy' ? '[SESSION_BUSY] wait' : 'broken' }
          : { ...address, type: step };
      chat.follow(envelope);
    }
  }
}

/**
 * An empty `failedReason` leaves no trace here, just like a missing one. Tests that need to tell
 * the two apart read the field itself.
 */
const outline = () =>
  chat.messages
    .get()
    .map(({ role, status, parts, failedReason }) =>
      [role, status, ...parts.map(({ type }) => type), failedReason && 'failed'].filter(Boolean).join(' '),
    );
const asked = 'user complete text';
const running = () => {
  const own = chat.request.get();
  return own ? (own.isInterrupted ? 'interrupted' : 'running') : 'idle';
};
const word: Step = ['text_delta', { textDelta: 'a' }];
const tool = { callId: 'c', toolName: 'build' };

// Each row gives the steps, then the expected outline, request state and host calls. The limit is
// 45 seconds of silence: 44 pass, 45 interrupt the request and call `stop`. An event starts the
// count anew, so 44, a word and 44 more make 88 seconds without an interruption. A running tool or
// an open approval suspends the count, hence the 600 seconds; after the tool's result, 45 are too
// many again.
it.each<[string, Step[], messages: string[], state: string, calls: string[]]>([
  ['waits 44 seconds', ['send', 44], [asked, 'assistant streaming'], 'running', ['start']],
  [
    'offers the question again after 45 seconds without a word',
    ['send', 45],
    [`${asked} failed`],
    'interrupted',
    ['start', 'stop'],
  ],
  [
    'counts from the last event',
    ['send', 44, word, 44],
    [asked, 'assistant streaming text'],
    'running',
    ['start'],
  ],
  [
    'takes no sleep of the computer for silence',
    ['send', word, 'sleep', 5],
    [asked, 'assistant streaming text'],
    'running',
    ['start'],
  ],
  [
    'keeps what the answer had come to',
    ['send', word, 45, word, 'cancelled'],
    [asked, 'assistant error text error'],
    'idle',
    ['start', 'stop'],
  ],
  [
    'lets a tool take its time',
    ['send', ['tool_executing', tool], 600],
    [asked, 'assistant streaming tool-call'],
    'running',
    ['start'],
  ],
  [
    'lets the user think about an approval, but not the model afterwards',
    ['send', ['turn_suspended_for_approval', tool], 600, ['tool_result', tool], 45],
    [asked, 'assistant error tool-call tool-approval error'],
    'interrupted',
    ['start', 'stop'],
  ],
  [
    'begins anew after an interruption',
    ['send', 45, 'send', 10],
    [asked, 'assistant streaming'],
    'running',
    ['start', 'stop', 'stop', 'stopped', 'start'],
  ],
  [
    'is over with the turn',
    ['send', word, 'completed', 60],
    [asked, 'assistant complete text'],
    'idle',
    ['start', 'end'],
  ],
  [
    'is over with a stop',
    ['send', word, 'stop', word, 'cancelled', 60],
    [asked, 'assistant complete text status'],
    'idle',
    ['start', 'stop', 'stopped', 'end'],
  ],
  [
    'steers what runs already',
    ['send', word, 'send'],
    [asked, 'assistant streaming text'],
    'running',
    ['start', 'steer'],
  ],
  [
    'goes on behind what the user has said meanwhile',
    [
      'send',
      ['text_delta', { seq: 0, textDelta: 'a' }],
      ['steer_pending', { seq: 1, steerId: 'x', steerContent: 'b' }],
      ['text_delta', { seq: 2, textDelta: 'c' }],
      ['turn_steered', { seq: 3, steerId: 'x', steerContent: 'b' }],
    ],
    [asked, 'assistant complete text', asked, 'assistant streaming'],
    'running',
    ['start'],
  ],
  [
    'gives the message to a turn that nobody here knew of',
    ['send', 'busy', 0],
    [],
    'idle',
    ['start', 'steer', 'end', 'steered'],
  ],
  [
    'tells a stream that broke before the first word',
    ['send', 'error'],
    [`${asked} failed`],
    'idle',
    ['start', 'start failed', 'end'],
  ],
  [
    'tells a turn that failed before the first word, once',
    ['send', ['turn_failed', { toolResult: 'no credit' }], 'error'],
    [`${asked} failed`],
    'idle',
    ['start', 'start failed', 'end'],
  ],
  [
    'tells a turn that failed half-way',
    ['send', word, ['turn_failed', { toolResult: 'no credit' }], 'completed'],
    [asked, 'assistant error text error'],
    'idle',
    ['start', 'start failed', 'end'],
  ],
])('the watch over a stream: %s', async (_what, steps, messages, request, made) => {
  await play(steps);
  // Compared as one value, so a failing row shows all three at once.
  expect([outline(), running(), calls]).toEqual([messages, request, made]);
});

/**
 * The relayed prefix marks a turn that this window didn't start. Its `turnId` is the one that the
 * steer's answer names below.
 */
const beginLateTurn = () =>
  chat.follow({
    requestId: `${RELAYED_REQUEST_PREFIX}s`,
    sessionId: 's',
    type: 'event',
    event: { eventType: 'turn_started', turnId: 'late' },
  });
/**
 * The stored message shares the turn with the sent one but not the id, so the id can't be what
 * keeps it from showing twice.
 */
const readLateTurn = async () => {
  const createdAt = new Date().toISOString();
  const parts = [makeMessagePart({ id: 'p', type: 'text', text: 'Hi' })];
  stored = [{ id: 'm', role: 'user', parts, createdAt, status: 'complete', turnId: 'late' }];
  await chat.history.load();
};

// The steps in the second column run while the steer is still under way, those in the third after
// its answer.
it.each([
  ['before', [], [beginLateTurn, readLateTurn]],
  ['after the beginning of', [beginLateTurn], [readLateTurn]],
  ['after the history of', [beginLateTurn, readLateTurn], []],
])('shows a message that came too late at once, and once: %s its turn', async (_when, before, after) => {
  steered = { outcome: 'degraded_new_turn', turnId: 'late' };
  const sending = chat.steer(textSubmission('Hi'));
  for (const hear of before) await hear();
  await sending;
  // Checked before the remaining steps: the message must show without waiting for its turn or the
  // history.
  expect(outline()[0]).toBe(asked);
  for (const hear of after) await hear();
  expect(outline()).toEqual([asked, 'assistant streaming']);
});

it('keeps a message in sight whose turn ends before the daemon has answered', async () => {
  await play(['send', word]);
  // Neither call is awaited yet. Both run up to their first pause, so the turn has completed while
  // the steer's answer is still out, and the message must be listed as pending just then.
  const sending = chat.steer(textSubmission('Hi'));
  const ending = play(['completed']);
  expect(getPendingSteers('s')).toMatchObject([{ content: 'Hi' }]);
  await Promise.all([sending, ending]);
  expect(getPendingSteers('s')).toEqual([]);
});

it('says that a running turn did not take a message', async () => {
  takesSteers = false;
  await play(['send', word, 'send']);
  // No second `start` either: the message isn't turned into a new turn behind the user's back.
  expect(calls).toEqual(['start', 'steer', 'steer failed']);
});

it('offers a message again that the host has refused', async () => {
  refusal = new Error('[SESSION_BUSY] running');
  await play(['send', 0]);
  expect([outline(), running()]).toEqual([[`${asked} failed`], 'idle']);
});

it('leaves nothing of another try that the daemon never had, beside the answer so far', async () => {
  await play(['send', word, ['turn_failed', { toolResult: 'no credit' }], 'cancelled']);
  const answered = 'assistant error text error';
  // The word comes last because it makes the third try stay. The two errors before it must each
  // take away both the repeated question and its empty answer.
  for (const failure of ['error', 'error', word] as const) {
    const [question] = chat.messages.get();
    if (question) await chat.retry(question);
    expect(outline()).toEqual([asked, answered, asked, 'assistant streaming']);
    await play([failure]);
    if (failure === 'error') {
      // The first question can be asked again, but carries no reason, which the outline wouldn't
      // show.
      expect([outline(), chat.messages.get()[0]?.failedReason]).toEqual([[asked, answered], '']);
    }
  }
  expect(outline()).toEqual([asked, answered, asked, 'assistant streaming text']);
  expect(calls.filter((call) => call === 'retry failed')).toHaveLength(2);
});

it('ends its request when nobody follows it any more', async () => {
  await play(['send', word]);
  chat.dispose();
  // `isTurnRunning` also looks at listed turns and running messages, so false says more than an
  // idle request.
  expect([outline(), running(), chat.isTurnRunning.get()]).toEqual([
    [asked, 'assistant complete text'],
    'idle',
    false,
  ]);
});

it('offers a question again that the daemon may never have got when nobody followed it any more', async () => {
  await chat.send(textSubmission('Hi'), { leave() {}, forget() {}, giveBack() {} });
  chat.dispose();
  // No word had come, so the empty answer goes and the question stays with an empty reason. Had
  // there been a word, the answer would stay as complete, as in the test before.
  expect([outline(), chat.messages.get()[0]?.failedReason, running()]).toEqual([[asked], '', 'idle']);
});

it('keeps a question that is asked again until the running turn has taken it', async () => {
  await play(['send', 'error']);
  const turnId = 'other';
  // A second later than the failed question, which is expected to stay in front of it.
  const createdAt = new Date(Date.now() + 1000).toISOString();
  stored = [{ id: 'm', role: 'user', parts: [], createdAt, status: 'complete', turnId }];
  chat.follow({
    requestId: `${RELAYED_REQUEST_PREFIX}s`,
    sessionId: 's',
    type: 'event',
    event: { eventType: 'turn_started', turnId },
  });
  // Outlasts the 400 ms that `loadSoon` waits before it reads the history.
  await play([1]);
  const [question] = chat.messages.get();
  const askAgain = () => question && chat.retry(question);
  takesSteers = false;
  await askAgain();
  // The refused try leaves the failed question where it was, so the same one can be asked once
  // more.
  expect(outline()).toEqual([`${asked} failed`, 'user complete', 'assistant streaming']);
  takesSteers = true;
  await askAgain();
  expect(outline()).toEqual(['user complete', 'assistant streaming']);
});

it('forgets a message once the history has it, though the model is silent yet', async () => {
  const forget = vi.fn();
  await chat.send(textSubmission('Hi'), { leave: () => {}, giveBack: () => {}, forget });
  // Copies what is shown, the silent answer included, under new ids and without the request. The
  // outline below proves that the copies replace the shown messages instead of joining them.
  stored = chat.messages
    .get()
    .map((message) => ({ ...message, id: `stored_${message.id}`, requestId: null, turnId: 't' }));
  await play([1]);
  expect([forget.mock.calls.length, outline()]).toEqual([1, [asked, 'assistant streaming']]);
});

it('forgets a refused message that is written once more', async () => {
  const forgotten: string[] = [];
  const draft = (name: string) => ({
    leave: () => {},
    giveBack: () => {},
    forget: () => forgotten.push(name),
  });
  for (const name of ['first', 'second']) {
    await chat.send(textSubmission('Hi'), draft(name));
    await play(['error']);
  }
  // The second refused message takes the place of the first, whose draft is let go; the second
  // draft is still needed.
  expect([outline(), forgotten]).toEqual([[`${asked} failed`], ['first']]);
});

// The rows are set up before `chat` exists, so they hold functions that look it up when called.
it.each([
  ['the turn goes on', () => {}, 'pending_approval'],
  ['the daemon has died', () => chat.loseConnection(), 'canceled'],
])('takes back a decision that the daemon never heard of, when %s', async (_what, meanwhile, state) => {
  scriptBridge({
    resolveApproval: async () => {
      // Runs before the rejection, so a lost connection has already canceled the call, and taking
      // back the decision must not make it pending again.
      meanwhile();
      throw new Error('offline');
    },
  });
  await play(['send', ['turn_suspended_for_approval', tool]]);
  await chat.decide({ callId: 'c', runId: '', decision: 'approved' });
  const [call, approval] = chat.messages.get().at(-1)?.parts ?? [];
  expect([call, approval]).toMatchObject([{ state }, { state, approvalDecision: null }]);
});

it.each([
  ['the daemon is heard of one', () => play([word])],
  [
    'the history has it',
    async () => {
      const questions = chat.messages.get().filter(({ role }) => role === 'user');
      stored = questions.map((question, index) => ({ ...question, id: `m${index}`, requestId: null }));
      await chat.history.load();
    },
  ],
])('keeps the words of a refused message until %s', async (_what, hear) => {
  const draft = {
    leave: () => calls.push('leave'),
    forget: () => calls.push('forget'),
    giveBack: () => calls.push('back'),
  };
  const retry = async () => {
    const question = chat.messages.get().findLast(({ failedReason }) => failedReason);
    if (question) await chat.retry(question);
  };
  await chat.send(textSubmission('Hi'), draft);
  await play(['error']);
  await retry();
  await play(['error']);
  await retry();
  // Two refusals and two retries so far, and the daemon has confirmed nothing.
  expect(calls).not.toContain('forget');
  await hear();
  await play(['error']);
  // The error after the confirmation must not give the words back, and the retries must not make
  // the draft leave a second time.
  expect(calls.filter((call) => /leave|back|forget/.test(call))).toEqual(['leave', 'forget']);
});
