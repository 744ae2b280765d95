/*
 * Plays recorded turns of a real test daemon into a group live store, one event at a time, and
 * compares the text the store shows with the text the finished history gives. The turns are
 * recorded once for the whole suite; each test gets a new scripted bridge and store under a fake
 * clock. Tests first put into `stored` what the daemon's history should hold, then push an event,
 * so the history can keep up with the stream or lag behind it by a chosen number of steps.
 */
import { tmpdir } from 'node:os';
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { GroupRecorder, type RecordedRun, type RecordedStep } from '../../daemon/testing/group_recorder';
import { startDaemon, type TestDaemon } from '../../daemon/testing/start_daemon';
import type { JsonRecord } from '../../shared/api/json_record';
import type { SessionHistoryInput, SessionHistoryPage } from '../../shared/api/sessions/types';
import type { Team, TeamMessageAnswer } from '../../shared/api/team_records';
import { type ScriptedBridge, scriptBridge } from '../data/testing/scripted_bridge';
import { mapSessionHistoryToMessages } from '../messages/history/session_history';
import type { ChatMessage } from '../messages/records/chat_message';
import type { AnyPart } from '../messages/testing/any_part';
import { textSubmission } from '../session_chat/messages/outgoing_message';
import { createPageStorage } from '../stores/page_storage';
import { getPendingSteers } from '../stores/pending_steer_store';
import { createGroupLiveStore, type GroupLiveStore } from './group_live_store';

let daemon: TestDaemon;
let team: Team;
let runs: Record<'lead' | 'member' | 'steered' | 'failed', RecordedRun>;

beforeAll(async () => {
  daemon = await startDaemon();
  const recorder = new GroupRecorder(daemon);
  team = await recorder.createGroup(tmpdir());
  // Members are taken by position, the lead first; `openWindow` relies on the same order.
  const [lead = '', member = ''] = (team.members ?? []).map(({ id }) => id);
  // Interjects while an answer is being written: the one text chunk numbered 40 sets it off, so
  // the prompt must make an answer that is still running there.
  const steerOnce = async ({ eventType, seq }: JsonRecord) => {
    if (eventType === 'text_delta' && seq === 40) await recorder.steer(team, member, 'math');
  };
  // The awaits run one after another, so no two recordings overlap, though three of them talk to
  // the same member.
  runs = {
    lead: await recorder.record(team, lead, 'reasoning tools table'),
    member: await recorder.record(team, member, 'plan diff'),
    steered: await recorder.record(team, member, 'reasoning table silence 2', steerOnce),
    failed: await recorder.record(team, member, 'tools turn-failure'),
  };
}, 60_000);
afterAll(() => daemon.stop());
afterEach(() => {
  // Stopped while the fake clock is still in place, because a timer set on it can't be cleared
  // through the real one.
  stopStore();
  vi.useRealTimers();
});

/**
 * The clock moves by this after each event, so that work put off by up to 16 ms is done before a
 * test looks.
 */
const FRAME_MS = 16;

/** Pages as the daemon gives them out. */
function pageOf(
  stored: readonly JsonRecord[],
  { limit, beforeCursor }: SessionHistoryInput,
): SessionHistoryPage {
  // The cursor is the seq of the oldest record already given out, and the comparison is strict, so
  // pages don't overlap. With seqs 1 to 100 and a limit of 40 the first page holds 61 to 100 with
  // cursor 61, the next 21 to 60, the last 1 to 20 with no cursor.
  const older = beforeCursor ? stored.filter(({ seq }) => Number(seq) < Number(beforeCursor)) : stored;
  const messages = older.slice(-(limit ?? 40));
  const hasMore = older.length > messages.length;
  return { messages, hasMore, nextCursor: hasMore ? String(messages[0]?.seq) : null };
}

/** The conversation as a reader sees it, as one text. */
function transcriptOf(messages: readonly ChatMessage[]): string {
  return messages
    .map(({ role, parts }) => {
      // A tool call counts by its name alone, so differences in its arguments or result don't show
      // in these comparisons.
      const texts = parts.map(({ type, text, name }: AnyPart) =>
        type === 'tool-call' ? `[${name}]` : (text ?? ''),
      );
      return role === 'user' ? `\n> ${texts.join('')}\n` : texts.join('');
    })
    .join('');
}

/**
 * The history stored at the last step is the measure for everything the store shows on the way
 * there.
 */
const finalTranscript = ({ sessionId, steps }: RecordedRun) =>
  transcriptOf(mapSessionHistoryToMessages(steps.at(-1)?.stored ?? [], sessionId));

/** The daemon's records by session, as far as it has got. */
const stored = new Map<string, readonly JsonRecord[]>();
/**
 * Read when a message is sent, so a test must set it before it calls `send` or `steer`.
 */
let sendAnswer: TeamMessageAnswer = {};
let bridge: ScriptedBridge;
let store: GroupLiveStore;
let stopStore: () => void;

beforeEach(() => {
  // Comes before the store is made, so that the store's timers are set on the fake clock.
  vi.useFakeTimers();
  stored.clear();
  bridge = scriptBridge({
    listAgents: async () => [],
    getProviderDetails: async () => [],
    getDaemonStatus: async () => ({ state: 'connected', daemonUrl: '', error: null, daemonInfo: null }),
    getPendingApprovals: async () => [],
    // Looks into `stored` at the time of the call; a later change shows with the next read.
    getSessionHistory: async (input: SessionHistoryInput) => pageOf(stored.get(input.sessionId) ?? [], input),
    sendTeamMessage: async () => sendAnswer,
  });
  store = createGroupLiveStore(createPageStorage(() => undefined));
  stopStore = store.start();
});

/**
 * Counts on over all tests, so that each window gets a space name not used before.
 */
let windowCount = 0;

/** Shows the group in a new window, with a session for each member. */
async function openWindow(sessionIds: readonly string[]): Promise<void> {
  // In another space nothing of the one before is left.
  windowCount += 1;
  store.reset(`space ${windowCount}`, team);
  const memberIds = (team.members ?? []).map(({ id }) => id);
  // Sessions go to members by position: a single session lands with the first member, whose owner
  // key is `principal`, even if another member's run was recorded in it.
  const bindings = sessionIds.map((sessionId, index) => ({ sessionId, memberId: memberIds[index] ?? '' }));
  // Both at once: if projecting waits for a timer, it would hang until the clock is moved.
  await Promise.all([store.project(bindings), vi.advanceTimersByTimeAsync(FRAME_MS)]);
}

async function take({ envelope }: RecordedStep): Promise<void> {
  bridge.push('onChatStreamEvent', envelope);
  // The async form also lets promises settle, such as those of history reads the event sets off.
  await vi.advanceTimersByTimeAsync(FRAME_MS);
}

const transcript = (ownerKey = 'principal') => transcriptOf(store.agentMessages.get()[ownerKey] ?? []);

/**
 * With 50 steps, `partOf(steps, 0.4)` begins at index 20, and the hole between 0.3 and 0.6 leaves
 * out 15 to 29.
 */
const partOf = (steps: readonly RecordedStep[], from: number, to = 1) =>
  steps.slice(Math.floor(steps.length * from), Math.ceil(steps.length * to));

// The lag counts steps. With 1000, a run of up to 1000 steps keeps the history of its first step
// throughout, so the end has to come from the events.
it.each<[what: string, lag: number, change: (steps: readonly RecordedStep[]) => readonly RecordedStep[]]>([
  ['as it came', 0, (steps) => steps],
  ['with a history that lags behind', 25, (steps) => steps],
  ['with a history that knows the end late', 1000, (steps) => steps],
  ['with every event twice', 0, (steps) => steps.flatMap((step) => [step, step])],
  ['joined in the middle', 0, (steps) => partOf(steps, 0.4)],
  ['with a hole in the middle', 0, (steps) => [...partOf(steps, 0, 0.3), ...partOf(steps, 0.6)]],
])('never shows anything but the beginning of a turn: %s', async (_what, lag, change) => {
  // Collected instead of failing at once, so that a failure names every run and seq where the text
  // went wrong.
  const wrong: unknown[] = [];
  for (const [name, { sessionId, steps }] of Object.entries(runs)) {
    const whole = finalTranscript({ sessionId, steps });
    // With a lag of 25, step 30 sees the history of step 5, and step 10 that of step 0. The index
    // is found by identity, so a doubled step gets the same history both times.
    const storedAt = (step = steps[0]) =>
      steps[Math.max(0, step ? steps.indexOf(step) - lag : 0)]?.stored ?? [];
    const played = change(steps);
    stored.set(sessionId, storedAt(played[0]));
    await openWindow([sessionId]);
    for (const step of played) {
      stored.set(sessionId, storedAt(step));
      await take(step);
      // An empty transcript passes as a beginning; the check after the loop is what demands the
      // whole text.
      if (!whole.startsWith(transcript())) wrong.push([name, step.envelope.event.seq, transcript()]);
    }
    if (transcript() !== whole) wrong.push([name, 'end', transcript()]);
  }
  expect(wrong).toEqual([]);
});

it('gives a message another record only when it changes', async () => {
  const { sessionId, steps } = runs.steered;
  stored.set(sessionId, steps[0]?.stored ?? []);
  await openWindow([sessionId]);
  let known: readonly ChatMessage[] = [];
  let renewed = 0;
  // The last place at which each id was seen. An id that was exchanged on the way stays in here as
  // an extra entry: two messages, one of them renamed, give 0, 1, 1 instead of 0, 1.
  const places = new Map<string, number>();
  for (const [index, step] of steps.entries()) {
    stored.set(sessionId, steps[Math.max(0, index - 20)]?.stored ?? []);
    await take(step);
    const messages = store.agentMessages.get().principal ?? [];
    for (const [place, { id }] of messages.entries()) places.set(id, place);
    // Counts new objects with the same content as before; messages that are new or did change
    // don't count.
    renewed += messages.filter((message) => {
      const before = known.find(({ id }) => id === message.id);
      return before && before !== message && JSON.stringify(before) === JSON.stringify(message);
    }).length;
    known = messages;
  }
  expect(renewed).toBe(0);
  // Nor does a message get another id once the history has it.
  expect([...places.values()]).toEqual(known.map((_, place) => place));
});

it('goes on telling of a replaced model once the turn is stored', async () => {
  const { sessionId, steps } = runs.lead;
  await openWindow([sessionId]);
  const models = {
    fallbackFromProvider: 'p',
    fallbackFromModel: 'm',
    fallbackToProvider: 'q',
    fallbackToModel: 'n',
  };
  for (const [index, step] of steps.entries()) {
    stored.set(sessionId, step.stored);
    const { turnId, seq = 0 } = step.envelope.event;
    // Wraps a made-up event in the envelope of a recorded step, within the same turn.
    const tell = (event: object) =>
      take({ ...step, envelope: { ...step.envelope, event: { eventType: '', turnId, ...event } } });
    // The notice takes the seq of the recorded event at index 20, and from there on the recorded
    // ones move up by one. Without that the next event would have the same seq and be taken for a
    // repeated one. The stored history knows nothing of the notice, so it must outlast the
    // history's version of the turn.
    if (index === 20) await tell({ eventType: 'model_fallback', seq, ...models });
    await tell({ ...step.envelope.event, seq: index < 20 ? seq : seq + 1 });
  }
  const kinds = store.agentMessages.get().principal?.map(({ role, systemKind }) => systemKind ?? role);
  expect(kinds).toEqual(['user', 'assistant', 'model_fallback']);
});

it('follows two members at once', async () => {
  const { lead, member } = runs;
  const memberId = team.members?.[1]?.id;
  await openWindow([lead.sessionId, member.sessionId]);
  for (let index = 0; index < Math.max(lead.steps.length, member.steps.length); index += 1) {
    // Takes turns between the two sessions, so their events arrive interleaved; the shorter run
    // just drops out.
    for (const { sessionId, steps } of [lead, member]) {
      const step = steps[index];
      if (!step) continue;
      stored.set(sessionId, step.stored);
      await take(step);
    }
  }
  expect([transcript(), transcript(memberId)]).toEqual([finalTranscript(lead), finalTranscript(member)]);
  expect(Object.values(store.agents.get()).map((entry) => entry?.executing)).toEqual([false, false]);
});

it.each([
  ['into a known conversation', 0, true],
  ['that is stored late', 60, true],
  ['to somebody new', 0, false],
])('shows once what the user says: %s', async (_what, lag, isKnown) => {
  const { sessionId, steps } = runs.lead;
  const whole = finalTranscript(runs.lead);
  const [prompt] = mapSessionHistoryToMessages(steps[0]?.stored ?? [], sessionId);
  // The message made on sending gets about the same time as its recorded twin in the history.
  vi.setSystemTime(prompt?.createdAt ?? 0);
  await openWindow(isKnown ? [sessionId] : []);
  // For somebody new, this answer is where the session's id comes from.
  sendAnswer = { sessionId, outcome: 'accepted', turnId: prompt?.turnId ?? '' };
  // Not awaited yet: the message and the running state have to show before the daemon answers.
  const sending = store.talkTo(team.id, 'principal').send(textSubmission('reasoning tools table'));
  expect([transcript(), store.agents.get().principal?.executing]).toEqual([
    '\n> reasoning tools table\n',
    true,
  ]);
  await sending;
  for (const [index, step] of steps.entries()) {
    // No clamping here: with a lag of 60 the history stays empty for the first 60 steps, and step
    // 60 sees that of step 0.
    stored.set(sessionId, steps[index - lag]?.stored ?? []);
    await take(step);
    // Gives false instead of the text when it isn't a beginning of the whole, and `toMatch` fails
    // on that. A prompt shown twice would fail so.
    expect(whole.startsWith(transcript()) && transcript()).toMatch(/^\n> reasoning/);
  }
  expect([transcript(), store.activeSessionIdFor('principal')]).toEqual([whole, sessionId]);
});

it('keeps an interjection beside the conversation until the turn takes it', async () => {
  // Other tests have taken the recorded one in already.
  const recorded = runs.steered.steps.find(({ envelope }) => envelope.event.steerId)?.envelope.event.steerId;
  // Works on a copy, so the shared recording keeps its own id.
  const { sessionId, steps }: RecordedRun = JSON.parse(
    JSON.stringify(runs.steered).replaceAll(recorded ?? '', 'steer_again'),
  );
  stored.set(sessionId, steps[0]?.stored ?? []);
  await openWindow([sessionId]);
  const waiting = () => getPendingSteers(sessionId).map(({ content }) => content);
  const seen = new Set<string>();
  for (const [index, step] of steps.entries()) {
    // The recording reads the history more slowly than the turn goes on.
    stored.set(sessionId, steps[Math.max(0, index - 40)]?.stored ?? []);
    if (step.envelope.event.eventType === 'steer_pending') {
      // The answer carries the id of the event about to be taken, so the two must end up as one
      // waiting entry.
      sendAnswer = { sessionId, outcome: 'steered', steerId: step.envelope.event.steerId ?? '' };
      await store.talkTo(team.id, 'principal').steer(textSubmission('math'));
    }
    await take(step);
    // One text for both places: "math false" is waiting, " true" is taken in. Showing it in both
    // would add "math true", and two entries would read "math,math".
    seen.add(`${waiting()} ${transcript().includes('> math')}`);
  }
  expect([...seen]).toEqual([' false', 'math false', ' true']);
  expect(transcript()).toBe(finalTranscript(runs.steered));
});
