/*
 * Plays relayed turn events and stored history into a real conversation and checks the messages,
 * waiting steers and approvals that result. Every test gets a fresh conversation whose two readers
 * go through variables, so a test sets what the daemon would answer and then loads or lets time
 * pass. Timers are faked for the whole module, so anything the conversation schedules runs only
 * when a test advances the clock.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { scriptBridge } from '../data/testing/scripted_bridge';
import { type ChatMessage, makeMessagePart } from '../messages/records/chat_message';
import { sessionChatRules } from '../messages/stream/conversation_rules';
import type { AnyPart } from '../messages/testing/any_part';
import { getPendingSteers, upsertPendingSteer } from '../stores/pending_steer_store';
import { windowNews } from '../stores/window_news';
import { type Conversation, type ConversationOptions, createConversation } from './conversation';

vi.useFakeTimers();

let conversation: Conversation;
let stored: ChatMessage[];
let readPage: ConversationOptions['readPage'];
let getPendingApprovals: ConversationOptions['getPendingApprovals'];

beforeEach(() => {
  stored = [];
  readPage = async () => ({ messages: stored });
  getPendingApprovals = async () => [];
  conversation = createConversation({
    sessionId: 's',
    projectId: 'p',
    rules: sessionChatRules,
    // Looks the variable up on each call; passing readPage itself would pin the default and ignore
    // what a test assigns later.
    readPage: (request) => readPage(request),
    getPendingApprovals: (sessionId) => getPendingApprovals(sessionId),
    onHistoryFailure: () => {},
  });
});

/**
 * Sends one event of turn t as relayed from elsewhere. The sequence number is what gives away a
 * repeated or lost piece, so the cases choose it by hand.
 */
const tell = (seq: number, eventType: string, fields: object = {}) =>
  conversation.follow({
    requestId: 'team:s',
    sessionId: 's',
    type: 'event',
    event: { eventType, turnId: 't', seq, ...fields },
  });
const say = (seq: number, textDelta: string) => tell(seq, 'text_delta', { textDelta });

const answer = (id: string, text: string, status: ChatMessage['status']): ChatMessage => ({
  id,
  role: 'assistant',
  parts: [{ id: 'p', type: 'text', state: 'done', text }],
  createdAt: '',
  status,
  turnId: 't',
});
const shown = () =>
  conversation.messages
    .get()
    .map(({ id, status, parts }) => `${id} ${status} ${parts.map(({ text }: AnyPart) => text)}`);

it.each<[what: string, play: () => void, shown: string[]]>([
  [
    'from its beginning',
    () => [tell(0, 'turn_started'), say(1, 'a'), say(2, 'b')],
    ['team:s:t streaming ab'],
  ],
  [
    'with a piece that comes twice',
    () => [tell(0, 'turn_started'), say(1, 'a'), say(2, 'b'), say(2, 'b')],
    ['team:s:t streaming ab'],
  ],
  [
    'of which a piece got lost, with the history',
    () => {
      // Number 2 is left out, so the pieces alone could give only "ac". The history is stored
      // after the events, so "abc" proves a later read, while the message keeps the id it got from
      // the stream.
      for (const event of [() => tell(0, 'turn_started'), () => say(1, 'a'), () => say(3, 'c')]) event();
      stored = [answer('draft-t', 'abc', 'streaming')];
    },
    ['team:s:t streaming abc'],
  ],
  [
    'that was joined late, with the history',
    () => {
      // The first piece heard is number 3, with no start before it, so there is no streamed
      // message to keep and the one from the history appears under its own id.
      stored = [answer('draft-t', 'abc', 'streaming')];
      say(3, 'c');
    },
    ['draft-t streaming abc'],
  ],
  [
    'that is over, without what comes late',
    () => [tell(0, 'turn_started'), say(1, 'a'), tell(2, 'turn_completed'), say(3, 'b')],
    ['team:s:t complete a'],
  ],
  [
    'that was cut off before its beginning is heard, as it is',
    () => {
      // The failed answer already belongs to turn t, so the relayed start and text must neither
      // revive it nor add a second message.
      conversation.messages.set([{ ...answer('a_r', '', 'error'), requestId: 'r' }]);
      for (const event of [() => tell(0, 'turn_started'), () => say(1, 'a')]) event();
    },
    ['a_r error '],
  ],
  ['of which only the end is heard', () => tell(9, 'turn_completed'), []],
])('follows a turn of others %s', async (_what, play, expected) => {
  play();
  // Lets a reload that the conversation has scheduled run and its promises settle before the
  // messages are compared.
  await vi.advanceTimersByTimeAsync(1000);
  expect(shown()).toEqual(expected);
});

// The window's own request r already fills the message, so applying the relayed "a" too would
// double the text. The jump from 1 to 5 must not count as a gap either.
it('leaves a turn alone that the window streams itself', () => {
  conversation.request.set({ requestId: 'r', isInterrupted: false });
  conversation.messages.set([{ ...answer('a_r', '', 'streaming'), requestId: 'r' }]);
  tell(0, 'turn_started');
  say(1, 'a');
  tell(5, 'steer_pending', { steerId: 'x', steerContent: 'b' });
  expect(shown()).toEqual(['a_r streaming ']);
  expect(conversation.stream.isBroken('t')).toBe(false);
});

const question = (id: string): ChatMessage => ({ ...answer(id, id, 'complete'), role: 'user', turnId: id });

it('offers a question no more once the conversation has gone on in another window', async () => {
  // An empty failedReason is enough to mark the question as one offered again; the stored copy
  // lacks it, and m2 after it shows that the conversation went on.
  conversation.messages.set([{ ...question('m1'), failedReason: '' }]);
  stored = [question('m1'), question('m2')];
  await conversation.history.load();
  expect(conversation.messages.get()).toEqual(stored);
});

it('offers no question of an earlier page again', async () => {
  const pages = [
    { messages: [question('m3')], hasMore: true, nextCursor: '3' },
    // Its answer begins the page behind it.
    { messages: [{ ...question('m1'), failedReason: '' }] },
  ];
  // Hands out one page per read, the newest first, then empty pages.
  readPage = async () => pages.shift() ?? { messages: [] };
  await conversation.history.load();
  await conversation.history.loadEarlier();
  expect(conversation.messages.get()).toEqual([question('m1'), question('m3')]);
});

it('shows nothing as waiting that the turn has heard, or has ended without, while nobody followed it', async () => {
  const waiting = () => getPendingSteers('s').map(({ steerId }) => steerId);
  for (const steerId of ['heard', 'unheard']) {
    upsertPendingSteer({ sessionId: 's', steerId, content: steerId, turnId: 't' });
  }
  const heard: ChatMessage = { ...answer('m', 'heard', 'complete'), role: 'user', steerId: 'heard' };
  // The turn still streams, so only the steer that the history names by its steerId goes; the
  // other may yet be heard.
  stored = [heard, answer('draft-t', 'So', 'streaming')];
  await conversation.history.load();
  expect(waiting()).toEqual(['unheard']);
  // With the turn complete nothing can take the remaining steer, so it goes as well.
  stored = [heard, answer('a', 'So', 'complete')];
  await conversation.history.load();
  expect(waiting()).toEqual([]);
});

it('asks the user in the end, however often the questions could not be read', async () => {
  stored = [answer('a', 'I need your word.', 'streaming')];
  // The count drops before it is checked, so three reads fail (2, 1, 0) and the fourth answers.
  // The load makes the first read; the rest must come from retries within the two seconds.
  let failures = 3;
  getPendingApprovals = async () => {
    failures -= 1;
    if (failures >= 0) throw new Error('away');
    return [{ approvalId: 'approval', callId: 'call' }];
  };
  // Keeps the nanostores store mounted, as a screen showing it would, while the retries run.
  const stop = conversation.history.pages.listen(() => {});
  await conversation.history.load();
  await vi.advanceTimersByTimeAsync(2000);
  // The stored answer has text only, so both the call and its approval are built from the pending
  // question.
  expect(conversation.messages.get()[0]?.parts.map(({ type }) => type)).toEqual([
    'text',
    'tool-call',
    'tool-approval',
  ]);
  stop();
});

it('takes no call for a running one while nobody knows whether it waits for the user', async () => {
  const call = makeMessagePart({
    type: 'tool-call',
    id: 'c',
    name: 'shell',
    state: 'running',
    callId: 'call',
  });
  stored = [{ ...answer('a', '', 'streaming'), parts: [call] }];
  const question = { approvalId: 'approval', callId: 'call' };
  const shown = () =>
    conversation.messages.get().flatMap(({ parts }) => parts.map(({ type, state }) => `${type} ${state}`));
  // The call is stored as running, but with the questions unreadable it has to show as possibly
  // waiting.
  getPendingApprovals = async () => Promise.reject(new Error('away'));
  await conversation.history.load();
  expect(shown()).toEqual(['tool-call pending_approval']);

  getPendingApprovals = async () => [question];
  await conversation.history.load();
  // A failed read after a good one must not take away the approval already shown.
  getPendingApprovals = async () => Promise.reject(new Error('away again'));
  await conversation.history.load();
  expect(shown()).toEqual(['tool-call pending_approval', 'tool-approval pending_approval']);
});

it.each(['approved', 'denied'] as const)('tells the other windows that a call was %s', async (decision) => {
  scriptBridge({ resolveApproval: async () => ({}) });
  // Replaced so that no news leaves the test; restored at the end because windowNews is shared by
  // the module.
  const tell = vi.spyOn(windowNews, 'tellDecision').mockReturnValue();
  await conversation.decide({ callId: 'c', approvalId: 'a', runId: '', decision });
  const isApproved = decision === 'approved';
  expect(tell.mock.calls).toEqual([[{ sessionId: 's', callId: 'c', approvalId: 'a', isApproved }]]);
  tell.mockRestore();
});
