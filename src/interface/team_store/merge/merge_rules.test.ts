/*
 * Checks the merge rules through small hand-made conversations. They cover finding a sent message
 * again in the history, choosing and completing copies of an answer, naming segments, ordering
 * turns, sharing out tokens and finding a goal. The builders below give each message the same turn
 * unless a case says otherwise, so that copies can meet by their turn.
 */
import { expect, it } from 'vitest';
import type { ChatMessage, MessagePart } from '../../messages/records/chat_message';
import { computeContextUsage } from './context_usage';
import { parseGoalToolPayload } from './goal_payload';
import { liveSegmentOrdinal, nextLiveAssistantId } from './live_segments';
import { appendLocalUserMessage } from './local_user_message';
import { mergeHistoryWithLive } from './merge_history';
import { hasUnsettledLocalSteer } from './settled_messages';
import { isNewerTurn, mayBeNewerTurn } from './turn_order';

/**
 * Fractions work because the seconds go in as milliseconds: at(3.5) is 10:00:03.500.
 */
const at = (seconds: number) => new Date(Date.UTC(2026, 0, 1, 10, 0, 0, seconds * 1000)).toISOString();

/**
 * The fields come last and so replace the defaults, the whole list of parts included. The time is
 * empty unless a case gives one.
 */
const say = (id: string, text: string, fields: Partial<ChatMessage> = {}): ChatMessage => ({
  id,
  role: 'assistant',
  status: 'complete',
  createdAt: '',
  turnId: 't1',
  parts: [{ id: `${id}-text`, type: 'text', text }],
  ...fields,
});
const ask = (id: string, text: string, fields: Partial<ChatMessage> = {}) =>
  say(id, text, { role: 'user', ...fields });
const call = (callId: string, fields: Partial<MessagePart> = {}): MessagePart => ({
  id: callId,
  type: 'tool-call',
  callId,
  ...fields,
});

// All cases send "go on" at second 5. A record 1.5 seconds older still counts as that message, one
// 2.1 seconds older does not. An interjection counts even at 4 seconds, and an answer from before
// the sending rules out a record that is otherwise near enough.
it.each<[what: string, stored: ChatMessage[], sentAt: number, isSettled: boolean]>([
  ['recorded a little before it was sent', [ask('p', 'go on', { createdAt: at(3.5) })], 5, true],
  ['the same words, said earlier', [ask('p', 'go on', { createdAt: at(2.9) })], 5, false],
  [
    'the same words, answered before',
    [ask('p', 'go on', { createdAt: at(4) }), say('a', 'Done.', { createdAt: at(2) })],
    5,
    false,
  ],
  ['recorded as an interjection', [ask('p', 'go on', { inputMode: 'steer', createdAt: at(1) })], 5, true],
  ['other words', [ask('p', 'stop', { createdAt: at(5) })], 5, false],
])('knows a message of this window again in the history: %s', (_what, stored, sentAt, isSettled) => {
  // The list starts empty, so the local message is the only one that can be unsettled.
  const live = appendLocalUserMessage([], 's', 'go on', Date.parse(at(sentAt)));
  expect(hasUnsettledLocalSteer(live, stored)).toBe(!isSettled);
});

it('knows a message without text by its files, also once it is answered', () => {
  const file = { attachmentId: 'f1', name: 'a.png', mimeType: 'image/png' };
  // The text is a mere placeholder beside a file, so the message keeps a single image part and no
  // text to compare.
  const live = appendLocalUserMessage([], 's', '（图片 a.png）', Date.parse(at(5)), [file]);
  const [sent] = live;
  expect(sent?.parts).toEqual([expect.objectContaining({ type: 'image', attachmentId: 'f1' })]);
  const stored = [ask('p', '', { parts: sent?.parts }), say('a', 'Nice.')];
  expect(hasUnsettledLocalSteer(live, stored)).toBe(false);
});

// The live copy wins by its text, 11 characters against 5. Its call keeps its own arguments and
// takes the result, the duration and the final state from the stored one. The time stays the
// stored one, at(1) and not at(9).
it('shows the richer copy of an answer, with what only the other one tells of its calls', () => {
  const stored = say('m1', 'Hello', { createdAt: at(1) });
  stored.parts = [...stored.parts, call('c1', { resultText: 'found', durationMs: 5, state: 'success' })];
  const live = say('team:s:t1', 'Hello world', { createdAt: at(9), status: 'streaming' });
  live.parts = [...live.parts, call('c1', { argumentsJson: '{"q":1}', state: 'running' })];
  const [merged, ...others] = mergeHistoryWithLive([stored], [live], { inFlight: true });
  expect([merged, others]).toEqual([
    {
      ...live,
      createdAt: at(1),
      parts: [
        live.parts[0],
        call('c1', { argumentsJson: '{"q":1}', resultText: 'found', durationMs: 5, state: 'success' }),
      ],
    },
    [],
  ]);
  // With equal text the stored copy's call makes it richer, 50702 against 50001. Nothing needs
  // filling in, so the very same object must come back.
  expect(mergeHistoryWithLive([stored], [say('team:s:t1', 'Hello')], { inFlight: false })[0]).toBe(stored);
});

it('keeps the final copy of an answer that the history still holds as a draft', () => {
  // "Hello" goes on from "Hel" in the same segment of the turn, so the draft goes. The empty live
  // list shows that this happens without any live answer.
  const messages = [ask('p', 'Hi'), say('draft-t1', 'Hel'), say('m1', 'Hello')];
  expect(mergeHistoryWithLive(messages, [], { inFlight: false }).map(({ id }) => id)).toEqual(['p', 'm1']);
});

it('names the segments of a live answer in their order', () => {
  const answer = say('team:s:t1', 'So far');
  const steer = ask('u1', 'And tables', { inputMode: 'steer' });
  // A steer after the answer opens segment 1. In the third id "_steer_2" counts as one step
  // whatever its number, and "_steer_local_1" makes it two. In the fourth the 3 is the ordinal and
  // the 7 only keeps ids apart. An unreadable suffix gives null, not 0.
  expect([
    nextLiveAssistantId([answer], 'team:s:t1'),
    nextLiveAssistantId([answer, steer], 'team:s:t1'),
    liveSegmentOrdinal('team:s:t1_steer_2_steer_local_1', 't1'),
    liveSegmentOrdinal('team:s:t1_steer_local_3_7', 't1'),
    liveSegmentOrdinal('team:s:t1_steer_x', 't1'),
  ]).toEqual(['team:s:t1', 'team:s:t1_steer_local_1', 2, 3, null]);
});

it('reads the order of turns from their ids, where these tell it', () => {
  // The second and third lines compare the same pair: it is not surely newer, yet it may be. The
  // last two ids differ in their final digit alone, and that proves no order.
  expect([
    isNewerTurn('turn_10', 'turn_9'),
    isNewerTurn('turn_a10', 'turn_b9'),
    mayBeNewerTurn('turn_a10', 'turn_b9'),
    isNewerTurn('turn_9a3f0c2b1d4e7', 'turn_9a3f0c2b1d4e6'),
  ]).toEqual([true, false, true, false]);
});

// In the first case history is 400 + 200 = 600, and 1000 - 300 - 400 - 100 leaves 200 for the
// rest. In the second the parts add up to 300 of 200 tokens, so each shrinks to two thirds,
// rounded so that the sum is still 200.
it.each([
  // The completion is history by now, and what nobody accounts for is something else.
  [
    { promptTokens: 1000, completionTokens: 200, systemTokens: 300, historyTokens: 400, toolTokens: 100 },
    [300, 600, 100, 200],
  ],
  [{ promptTokens: 200, systemTokens: 100, historyTokens: 100, toolTokens: 100 }, [67, 67, 66, 0]],
])('shares the tokens of the last turn: %j', (metadata, counts) => {
  // The last record has no metadata, so the figures have to come from the one before it.
  const records = [{ role: 'assistant', metadataJson: JSON.stringify(metadata) }, { role: 'assistant' }];
  const capacity = { capacityTokens: 10, reservedOutputTokens: 1 };
  const stats = computeContextUsage(records, { agentId: 'a', sessionId: 's' }, () => capacity);
  const { system, history, tools, other } = stats?.breakdown ?? {};
  expect([system, history, tools, other].map((share) => share?.count)).toEqual(counts);
});

// A goal may lie inside other objects or come as JSON text. An object with its own id and tasks
// goes before a goal nested in it, and text that is no JSON gives no goal instead of throwing.
it.each([
  [{ data: { goal: { goalId: 'g', tasks: [] } } }, 'g'],
  [{ goal: { goalId: 'g' }, goalId: 'own', tasks: [] }, 'own'],
  ['{"goalId":"g","tasks":[]}', 'g'],
  ['no JSON', undefined],
])('finds the goal in %j', (result, goalId) => {
  expect(parseGoalToolPayload(result)?.goalId).toBe(goalId);
});
