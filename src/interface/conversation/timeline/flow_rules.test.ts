/*
 * Tests the rules of the message list as plain functions, without drawing anything. Conversations
 * are written as short words that `makeMessage` turns into records with the ids `m0`, `m1` and so
 * on, so the expected values are positions or ids.
 */
import { expect, it } from 'vitest';
import type { ChatMessage } from '../../messages/records/chat_message';
import {
  applyDecisions,
  findEndOfTurn,
  findOvertakenAnswer,
  isNewUserMessage,
  isTurnStart,
} from './flow_rules';
import { followList, openWindow, revealEarlier } from './history_window';

/** `u` the user's, `s` a steer, `a` an answer, `a…` one that is still written, `n` a notice. */
const makeMessage = (word: string, index: number): ChatMessage => ({
  id: `m${index}`,
  role: word === 'n' ? 'system' : word.startsWith('a') ? 'assistant' : 'user',
  inputMode: word === 's' ? 'steer' : undefined,
  status: word === 'a…' ? 'streaming' : 'complete',
  parts: [],
  createdAt: '',
});

// The columns are the conversation, the positions that begin a turn, the overtaken answer and the
// answer that ends the turn. In the last row neither `m3` nor `m4` begins one: the first follows a
// notice, the second another message of the user.
it.each([
  ['u a u a', [2], undefined, 'm3'],
  ['u a n', [], undefined, 'm1'],
  ['u a… s', [], 'm1', undefined],
  ['u a… u', [2], 'm1', undefined],
  ['u a u', [2], undefined, undefined],
  ['u a n u u a…', [], undefined, undefined],
])('%s begins turns at %j', (line, starts, overtaken, whole) => {
  const messages = line.split(' ').map(makeMessage);
  expect(
    messages.flatMap((message, index) => (isTurnStart(message, messages[index - 1]) ? index : [])),
  ).toEqual(starts);
  expect(findOvertakenAnswer(messages)?.id).toBe(overtaken);
  expect(findEndOfTurn(messages)?.id).toBe(whole);
});

// The message in question is always `m2`, behind `m0` and `m1`. `local` is an id that is no longer
// in the list, and a missing `requestId` marks what was said in another window. With nothing seen
// before, the request id isn't looked at.
it.each([
  ['a new message of the user', 'u', 'r', 'm0', true],
  ['the first one', 'u', undefined, undefined, true],
  ['no old one under a new id', 'u', 'r', 'local', false],
  ['none of another window', 'u', undefined, 'm0', false],
  ['none that the agent only now takes in', 's', 'r', 'm0', false],
])('goes to %s', (_, word, requestId, seenId, isNew) => {
  const messages = [...['u', 'a'].map(makeMessage), { ...makeMessage(word, 2), requestId }];
  expect(isNewUserMessage(messages, seenId, 'm2')).toBe(isNew);
});

it('shows a decision until the stream tells something newer', () => {
  const question = { id: 'p', type: 'tool-approval', callId: 'c', name: 'run', argumentsJson: '{}' } as const;
  const withApproval = (state: 'pending_approval' | 'canceled'): ChatMessage[] => [
    { ...makeMessage('a', 0), parts: [{ ...question, state }] },
  ];
  const decisions = [{ callId: 'c', runId: 'm0', decision: 'approved' }] as const;
  expect(applyDecisions(withApproval('pending_approval'), decisions)[0]?.parts[0]?.state).toBe('approved');
  const stopped = withApproval('canceled');
  // The call no longer waits, so the decision is passed over and the same array comes back.
  expect(applyDecisions(stopped, decisions)).toBe(stopped);
});

it('keeps folded what was folded, whatever comes before and after it', () => {
  const opened = openWindow('s', 40);
  // 40 less the 16 shown first leaves 24, and one step reveals up to 24.
  expect([opened.hidden, revealEarlier(opened).hidden]).toEqual([24, 0]);
  expect(followList(opened, 's', 70)).toBe(opened);
  expect(followList(revealEarlier(opened), 's', 70).hidden).toBe(0);
  expect(followList(opened, 't', 20).hidden).toBe(4);
  // Of three messages at most two stay folded, so one is always shown.
  expect(followList(opened, 's', 3).hidden).toBe(2);

  const loading = openWindow('s', 0);
  expect(followList(loading, 's', 50).hidden).toBe(34);
  // A conversation that begins with a single message counts as begun, not as loaded. It therefore
  // stays unfolded at 50, where the one that was still empty folds 34.
  const begun = followList(loading, 's', 1);
  expect(followList(begun, 's', 50).hidden).toBe(0);
});
