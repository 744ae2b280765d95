/*
 * Runs the group live store against a scripted daemon and checks what it shows and what it sends.
 * A test puts what the daemon remembers into stored, or its replies to messages into answers, then
 * moves the store by reset, project, say or pushed events. The group must be chosen by reset
 * before project can tie sessions to its members. The script and the page storage start empty for
 * each test, but waiting steers and the language live outside the store and have to be put back by
 * hand.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { Agent } from '../../shared/api/agent_records';
import type { DaemonStatusPayload } from '../../shared/api/daemon_status';
import { daemonFailures, Failure } from '../../shared/api/failure';
import { type JsonRecord, recordOf } from '../../shared/api/json_record';
import { RELAYED_REQUEST_PREFIX, type SessionHistoryInput } from '../../shared/api/sessions/types';
import type { Team, TeamMessageAnswer } from '../../shared/api/team_records';
import { type ScriptedBridge, scriptBridge } from '../data/testing/scripted_bridge';
import { otherWindows } from '../data/window_channel';
import type { AnyPart } from '../messages/testing/any_part';
import { textSubmission } from '../session_chat/messages/outgoing_message';
import { createPageStorage } from '../stores/page_storage';
import { clearPendingSteers, getPendingSteers } from '../stores/pending_steer_store';
import { spaceAgents } from '../stores/space_lists';
import { activeLocale, REFERENCE_LOCALE } from '../texts/active_locale';
import { createGroupLiveStore, type GroupLiveStore } from './group_live_store';

/**
 * The lead's conversation is found under the key 'principal', that of another member under the
 * member's id, here 'm2'.
 */
const team: Team = {
  id: 'press',
  title: 'Press',
  members: [
    { id: 'm1', agentId: 'ada', title: 'Editor', isLead: true },
    { id: 'm2', agentId: 'ben', title: 'Engineer' },
  ],
};
const otherTeam: Team = { id: 'shop', members: [{ id: 'm3', agentId: 'cem', isLead: true }] };

const connected: DaemonStatusPayload = { state: 'connected', daemonUrl: '', error: null, daemonInfo: null };

/**
 * Taken from the front, one for each message sent. A Failure is thrown, a promise holds the
 * message on its way until it resolves, and an empty list answers {}.
 */
let answers: (TeamMessageAnswer | Failure | Promise<TeamMessageAnswer>)[];
let bridge: ScriptedBridge;
let store: GroupLiveStore;
let stop: () => void;
let storage: Map<string, string>;
/** By session, the newest last. */
let stored: Record<string, string[]>;
/** Of the stored messages, where the daemon knows. */
let senders: string[];
/**
 * Makes every read of a history fail, while unreadableId does so for one session.
 */
let isAway: boolean;
let unreadableId: string;

beforeEach(() => {
  answers = [];
  stored = {};
  senders = [];
  isAway = false;
  unreadableId = '';
  bridge = scriptBridge({
    listAgents: async () => [{ id: 'ada', name: 'Ada' }],
    getProviderDetails: async () => [],
    getDaemonStatus: async () => connected,
    getPendingApprovals: async () => [],
    // A session exists for the daemon as soon as it has an entry in stored, so a test can let one
    // appear midway.
    listTeamAgentSessions: async () => Object.keys(stored).map((sessionId) => ({ sessionId, role: 'main' })),
    // The id depends on what shows at the time of asking: 'second' while 'new' is the lead's
    // conversation, else 'new'.
    createTeamConversation: async () => ({
      sessionId: store.activeSessionIdFor('principal') === 'new' ? 'second' : 'new',
    }),
    queueEnqueue: async () => ({}),
    stopChat: async () => {},
    sendTeamMessage: async () => {
      const answer = (await answers.shift()) ?? {};
      if (answer instanceof Failure) throw answer;
      return answer;
    },
    getSessionHistory: async ({ sessionId, limit = 40, beforeCursor }: SessionHistoryInput) => {
      if (isAway || sessionId === unreadableId) throw new Error('away');
      const texts = stored[sessionId] ?? [];
      // The cursor is the index at which the former page began. Of 60 messages, a limit of 16
      // gives 44 to 59 and the cursor '44'; a limit of 40 before that gives 4 to 43.
      const end = beforeCursor ? Number(beforeCursor) : texts.length;
      const start = Math.max(0, end - limit);
      // Ids and roles count from the start of the conversation, not of the page, so a message
      // keeps both in whichever page it comes. Even places are the user's.
      const messages = texts.slice(start, end).map(
        (content, index): JsonRecord => ({
          id: `${sessionId}-${start + index}`,
          role: (start + index) % 2 === 0 ? 'user' : 'assistant',
          status: 'completed',
          content,
          source: senders[start + index],
        }),
      );
      return { messages, hasMore: start > 0, nextCursor: start > 0 ? String(start) : null };
    },
  });
  clearPendingSteers('s');
  storage = new Map();
  // The store is created in here, so this has to come before reset, and after the storage has been
  // emptied.
  openWindow();
  store.reset('space', team);
  void spaceAgents('space').read();
});
afterEach(() => stop());

/**
 * Opens a new store on the same storage, as a reload of the window would. Whoever calls it again
 * within a test must call stop first, for the old function is overwritten here and the old store
 * would go on listening.
 */
function openWindow(): void {
  store = createGroupLiveStore(
    createPageStorage(() => ({
      length: 0,
      clear: () => storage.clear(),
      key: () => null,
      getItem: (key) => storage.get(key) ?? null,
      setItem: (key, value) => storage.set(key, value),
      removeItem: (key) => storage.delete(key),
    })),
  );
  stop = store.start();
}

/**
 * Begins with 'connected' so that the loss which follows is a change, whatever status the window
 * knew before.
 */
function reconnect(): void {
  for (const state of ['connected', 'disconnected', 'connected'] as const) {
    bridge.push('onDaemonStatusChanged', { ...connected, state });
  }
}

/**
 * One text for each message, its parts joined. A message without text falls out, since flatMap
 * drops the empty list.
 */
const textsOf = (ownerKey = 'principal') =>
  (store.agentMessages.get()[ownerKey] ?? []).flatMap(
    ({ parts }) => parts.map(({ text }: AnyPart) => text).join('') || [],
  );

const refusal = (code: string, status = 400) => new Failure('no', { code, status });

const lines = (name: string, count: number) =>
  Array.from({ length: count }, (_, index) => `${name} ${index}`);

const sentModes = () =>
  bridge.calls.flatMap(([member, input]) => (member === 'sendTeamMessage' ? recordOf(input).mode : []));

/** Says something to the lead; answers what became of the draft. */
async function say(text: string, way: 'send' | 'steer' = 'send') {
  // The last callback wins, so a draft that has left and is then given back counts as 'back'.
  let draft = '';
  await store.talkTo(team.id, 'principal')[way](textSubmission(text), {
    leave: () => {
      draft = 'left';
    },
    forget: () => {
      draft = 'forgotten';
    },
    giveBack: () => {
      draft = 'back';
    },
  });
  return draft;
}

it.each<
  [
    what: string,
    way: 'send' | 'steer',
    daemon: (TeamMessageAnswer | Failure)[],
    expected: { modes: string[]; shown: string[]; waiting: number; error?: string },
  ]
>([
  [
    'begins a turn',
    'send',
    [{ sessionId: 's', outcome: 'accepted' }],
    { modes: ['queue'], shown: ['Hi'], waiting: 0 },
  ],
  [
    'waits in the queue, which shows it',
    'send',
    [{ sessionId: 's', outcome: 'queued' }],
    { modes: ['queue'], shown: [], waiting: 0 },
  ],
  [
    'finds the turn over',
    'steer',
    [refusal(daemonFailures.noActiveTurn), { sessionId: 's', turnId: 't' }],
    { modes: ['steer', 'queue'], shown: ['Hi'], waiting: 0 },
  ],
  [
    'has begun a turn of its own',
    'steer',
    [{ sessionId: 's', turnId: 't' }],
    { modes: ['steer'], shown: ['Hi'], waiting: 0 },
  ],
  [
    'finds a turn begun',
    'send',
    [refusal(daemonFailures.sessionBusy), { sessionId: 's', outcome: 'steered', steerId: 'x' }],
    { modes: ['queue', 'steer'], shown: [], waiting: 1 },
  ],
  [
    'is refused',
    'send',
    [refusal(daemonFailures.groupDisabled)],
    { modes: ['queue'], shown: [], waiting: 0, error: 'no' },
  ],
  [
    'is refused twice',
    'steer',
    [refusal('', 409), refusal('', 409)],
    { modes: ['steer', 'queue'], shown: [], waiting: 0, error: 'no' },
  ],
])('shows what became of a message that %s', async (_what, way, daemon, expected) => {
  answers = daemon;
  // A steer needs a conversation to go into, so the session is made known first; a plain send may
  // begin without one.
  if (way === 'steer') await store.project([{ memberId: 'm1', sessionId: 's' }]);
  const draft = await say('Hi', way);
  const error = store.talkFailure.get();
  // The error is left out when empty, because toEqual would tell an empty text from a missing key.
  expect({
    modes: sentModes(),
    shown: textsOf(),
    waiting: getPendingSteers('s').length,
    ...(error && { error }),
  }).toEqual(expected);
  // The user gets the words back only if the message failed in the end; a refusal that the second
  // mode made good doesn't count.
  expect(draft).toBe(error ? 'back' : 'forgotten');
});

it('sends the same words as often as they are said', async () => {
  answers = [new Failure('socket hang up', { code: 'ECONNRESET' }), { sessionId: 's' }, { sessionId: 's' }];
  expect([await say('Go'), await say('Go'), await say('Go')]).toEqual(['back', 'forgotten', 'forgotten']);
  // Three calls for three times the same words: nothing is held back as a repetition. The third
  // goes out as a steer though it was said with 'send', as the second has begun a turn by then.
  expect(sentModes()).toEqual(['queue', 'queue', 'steer']);
});

it('finds a conversation that the window doesn’t know yet, and begins none by looking', async () => {
  store.reset('space', otherTeam);
  const found = [await store.findConversation(otherTeam.id, 'principal')];
  // Only now does the daemon list a session; the lookup before it has to answer with an empty id
  // instead of creating one.
  stored.s = ['Hi', 'Hello'];
  found.push(await store.findConversation(otherTeam.id, 'principal'));
  expect(found.map(({ sessionId }) => sessionId)).toEqual(['', 's']);
  expect(bridge.calls.map(([member]) => member)).not.toContain('createTeamConversation');
});

it('stops a first message on its way, and begins no other conversation, whichever group shows by then', async () => {
  let arrive = (_answer: TeamMessageAnswer): void => {};
  answers = [
    new Promise((resolve) => {
      // Keeps the answer back, so that the change of group, the stop and the search for a
      // conversation all happen while the session has no name yet.
      arrive = resolve;
    }),
  ];
  const saying = say('Go');
  store.reset('space', otherTeam);
  const stopping = store.talkTo(team.id, 'principal').stop();
  const finding = store.ensureConversation(team.id, 'principal');
  // The name 's' comes with this answer. Stopping and finding both have to wait for it, which is
  // why neither is awaited earlier.
  arrive({ sessionId: 's', turnId: 't' });
  await Promise.all([saying, stopping]);
  expect(await finding).toEqual({ projectId: 'ada', sessionId: 's' });
  const changes = ['sendTeamMessage', 'createTeamConversation', 'stopChat'];
  // The list is compared as a whole and in order: one message, then one stop under the relayed
  // request's name, and no conversation created.
  expect(bridge.calls.filter(([member]) => changes.includes(member))).toEqual([
    ['sendTeamMessage', expect.objectContaining({ teamId: team.id, memberId: 'm1' })],
    ['stopChat', `${RELAYED_REQUEST_PREFIX}s`],
  ]);
});

it('reads earlier pages as they are asked for, and the end anew without losing them', async () => {
  stored.s = lines('line', 60);
  await store.project([{ memberId: 'm1', sessionId: 's' }]);
  // The first read brings the last 16 of the 60 lines.
  expect(textsOf()).toEqual(lines('line', 60).slice(44));
  await store.loadEarlierHistory('principal');
  expect(textsOf()).toEqual(lines('line', 60).slice(4));
  stored.s = lines('line', 66);
  // The status 'running' contradicts what the window knows, which outdates the history and makes
  // project read its end again.
  await store.project([{ memberId: 'm1', sessionId: 's', status: 'running' }]);
  expect(textsOf()).toEqual(lines('line', 66).slice(4));
  // More has come than the end shows: a page from before no longer joins it.
  const earlier = store.loadEarlierHistory('principal');
  stored.s = lines('line', 100);
  reconnect();
  await earlier;
  await vi.waitFor(() => expect(textsOf()).toEqual(lines('line', 100).slice(84)));
});

it('shows a group again at once, and drops what is told of it meanwhile', async () => {
  stored = { s: ['Hi', 'Hello'], other: ['And here?', 'Here too.'] };
  const reading = store.project([{ memberId: 'm1', sessionId: 's' }]);
  // The group changes while its history is being read; what arrives afterwards must not show up in
  // the other group.
  store.reset('space', otherTeam);
  await reading;
  expect(textsOf()).toEqual([]);
  await store.project([{ memberId: 'm3', sessionId: 'other' }]);
  store.reset('space', team);
  await store.project([{ memberId: 'm1', sessionId: 's' }]);
  store.reset('space', otherTeam);
  // No project call comes before this: reset alone shows what the window still holds of the group.
  expect(textsOf()).toEqual(['And here?', 'Here too.']);
  store.forgetTeam(otherTeam.id);
  expect([textsOf(), store.ownsSession(otherTeam.id, 'other')]).toEqual([[], false]);
});

it('keeps the conversation that the user has just opened, though an earlier one has more to show', async () => {
  stored.s = ['Hi', 'Hello'];
  await store.project([{ memberId: 'm1', sessionId: 's' }]);
  await store.startNewConversation();
  // An empty one takes the place of another.
  await store.startNewConversation();
  // The daemon names only the earlier session here. The choice still counts as new, so it is
  // neither compared with that session nor given up for being empty.
  await store.project([{ memberId: 'm1', sessionId: 's' }]);
  expect([textsOf(), store.activeSessionIdFor('principal')]).toEqual([[], 'new']);
  answers = [{ sessionId: 'new', outcome: 'accepted' }];
  await say('Again');
  expect(textsOf()).toEqual(['Again']);
});

it('goes on in the conversation that was begun anew in another window, unless another one shows', async () => {
  stored = { s: ['Hi', 'Hello'] };
  await store.project([{ memberId: 'm1', sessionId: 's' }]);
  // The renewal of 'another' concerns a conversation that doesn't show and must change nothing;
  // that of 's' is followed.
  for (const sessionId of ['another', 's']) {
    const data = { kind: 'renewal', ownerId: 'press', sessionId, nextId: `after ${sessionId}` };
    otherWindows.dispatchEvent(new MessageEvent('message', { data }));
  }
  // Nothing is awaited, as dispatchEvent runs its listeners before it returns.
  expect([textsOf(), store.activeSessionIdFor('principal')]).toEqual([[], 'after s']);
});

it('falls back on an earlier conversation with the lead when the latest is empty', async () => {
  stored = { first: ['Hi', 'Hello'], second: ['Later', 'Yes'] };
  // 'third' has no entry in stored and reads as empty. The search then goes from the newest
  // backwards, so it stops at 'second' and never shows 'first'.
  await store.project(['first', 'second', 'third'].map((sessionId) => ({ memberId: 'm1', sessionId })));
  expect([textsOf(), store.activeSessionIdFor('principal')]).toEqual([['Later', 'Yes'], 'second']);
});

it('shows the conversation that the lead will answer in, though only an earlier one can be read', async () => {
  stored = { first: ['Hi', 'Hello'], second: ['Later', 'Yes'] };
  const bindings = Object.keys(stored).map((sessionId) => ({ memberId: 'm1', sessionId }));
  unreadableId = 'second';
  await store.project(bindings);
  // A failed read isn't an empty conversation: without knowing what 'second' holds, the store must
  // not fall back on 'first'.
  expect([textsOf(), store.activeSessionIdFor('principal')]).toEqual([[], 'second']);
  unreadableId = '';
  await store.project(bindings);
  expect([textsOf(), store.activeSessionIdFor('principal')]).toEqual([['Later', 'Yes'], 'second']);
});

it('opens the conversation that was open before, though the group was read ahead', async () => {
  stored = { first: ['Hi', 'Hello'], second: ['Later', 'Yes'] };
  const bindings = Object.keys(stored).map((sessionId) => ({ memberId: 'm1', sessionId }));
  await store.project(bindings);
  stop();
  openWindow();
  // Reading ahead skips the selected group, so another one has to be selected meanwhile.
  store.reset('space', otherTeam);
  await store.prewarmTopTeamsPrincipalHistory('space', [team]);
  store.reset('space', team);
  // Shown before project has run, from what was read ahead.
  expect(textsOf()).toEqual(['Later', 'Yes']);
  await store.project(bindings);
  expect(textsOf()).toEqual(['Later', 'Yes']);
});

it('gives the conversations their new names when another member leads', async () => {
  stored = { s: ['Hi', 'Hello'], t: ['To do', 'Done'] };
  const bindings = [
    { memberId: 'm1', sessionId: 's' },
    { memberId: 'm2', sessionId: 't' },
  ];
  await store.project(bindings);
  // The promise of project doesn't wait for members whose turn isn't running, so m2's history may
  // come later.
  await vi.waitFor(() => expect(textsOf('m2')).toEqual(['To do', 'Done']));
  const members = team.members?.map((member) => ({ ...member, isLead: member.id === 'm2' }));
  // The same group with another lead counts as a change of group: 'principal' now means m2's
  // session 't', and 's' moves to the key 'm1'.
  store.reset('space', { ...team, members });
  const shown = () => [textsOf(), textsOf('m1'), store.activeSessionIdFor('principal')];
  expect(shown()).toEqual([['To do', 'Done'], ['Hi', 'Hello'], 't']);
  await store.project(bindings);
  expect(shown()).toEqual([['To do', 'Done'], ['Hi', 'Hello'], 't']);
});

it('names who has said something to a member, whoever leads the group by now', async () => {
  stored.s = ['Hi', 'Hello', 'To do', 'Done', 'More', 'Done'];
  // Matches the stored messages by index. The user's side has the places 0, 2 and 4: the first is
  // from the user, the second from the agent 'ada', and the third has no known sender and so no
  // label.
  senders = ['user', '', 'ada', '', '', ''];
  await store.project([{ memberId: 'm2', sessionId: 's' }]);
  await vi.waitFor(() => expect(textsOf('m2')).toHaveLength(6));
  const said = store.agentMessages.get().m2?.filter(({ role }) => role === 'user');
  expect(said?.map(({ senderLabel }) => senderLabel)).toEqual(['用户', 'Ada · 主理人', undefined]);
});

it('tells an empty conversation from one that is still being read', async () => {
  // An owner without an entry counts as read, so isListed has to be true as well before emptiness
  // means anything.
  const isRead = () => store.isListed.get() && store.paginationByOwner.get().m2?.isRead !== false;
  expect(isRead()).toBe(false);
  await store.project([{ memberId: 'm2', sessionId: 's' }]);
  // The sessions are listed by now, but m2's history is still on its way.
  expect(isRead()).toBe(false);
  await vi.waitFor(() => expect(isRead()).toBe(true));

  answers = [refusal(daemonFailures.groupDisabled)];
  await say('Hi');
  // After a refused first message there is nothing to read, so the lead's conversation must not
  // look as if it were loading.
  expect(store.paginationByOwner.get().principal?.isRead).toBe(true);
  store.reset('space', otherTeam);
  expect(store.isListed.get()).toBe(false);
});

it('takes no turn for running in a conversation that is opened after the daemon has died', () => {
  const openJob = (sessionId: string) => {
    bridge.push('onChatStreamEvent', {
      sessionId,
      requestId: RELAYED_REQUEST_PREFIX + sessionId,
      type: 'event',
      event: { eventType: 'turn_started', turnId: 't' },
    });
    // Opens the session only when called, so a test can put a lost connection between the start of
    // the turn and the opening.
    return () => store.openSession(sessionId, 'press', { id: 'm1', agentId: 'ada' }).isTurnRunning.get();
  };
  // Opened at once, the first job shows its turn as running; the second is opened only after the
  // reconnection, which must have wiped the remembered start.
  const isRunning = openJob('job')();
  const isOtherRunning = openJob('other job');
  reconnect();
  expect([isRunning, isOtherRunning()]).toEqual([true, false]);
});

it('names agents in the calls of a conversation that was read before them', async () => {
  const call = { callId: 'c', toolName: 'notify', argumentsJson: '{"expertId":"ben"}' };
  let answer = (_agents: Agent[]): void => {};
  // Takes the place of the bridge from beforeEach, with an agent list that stays open until answer
  // is called.
  scriptBridge({
    listAgents: () =>
      new Promise<Agent[]>((resolve) => {
        answer = resolve;
      }),
    getPendingApprovals: async () => [],
    getSessionHistory: async () => ({ messages: [{ id: 'm', role: 'assistant', toolCalls: [call] }] }),
  });
  // Another space, because the agents of 'space' have already been asked for in beforeEach.
  store.reset('other', team);
  void spaceAgents('other').read();
  await store.project([{ memberId: 'm1', sessionId: 's' }]);
  const named = () => {
    const part: AnyPart | undefined = store.agentMessages.get().principal?.[0]?.parts[0];
    return part?.argumentsJson;
  };
  expect(named()).toBe(call.argumentsJson);
  answer([{ id: 'ben', name: 'Ben' }]);
  // The conversation isn't read again for this: the store listens to the profiles and shows what
  // it holds anew, now with the name beside the id.
  await vi.waitFor(() => expect(named()).toBe('{"expertId":"ben","expertName":"Ben"}'));
});

it('says in the language of the window that an event has begun a turn', async () => {
  stored.s = ['【事件触发：Mail】\nHello'];
  await store.project([{ memberId: 'm1', sessionId: 's' }]);
  const sender = () => store.agentMessages.get().principal?.[0]?.senderLabel;
  expect(sender()).toBe('事件 · Mail');
  // Changing the language is enough to change the label, as the store listens to it.
  activeLocale.set('en-US');
  expect(sender()).toBe('Event · Mail');
  // The language is shared by the whole module, so the tests that follow would otherwise get
  // English labels.
  activeLocale.set(REFERENCE_LOCALE);
});

it('tells why a conversation could not be read until the daemon is there again', async () => {
  isAway = true;
  await store.project([{ memberId: 'm1', sessionId: 's' }]);
  expect(store.error.get()).toBe('对话读取失败：away');
  reconnect();
  // Checked without waiting, and with isAway still set: the reconnection itself clears the
  // message, not a read that succeeds.
  expect(store.error.get()).toBe('');
});
