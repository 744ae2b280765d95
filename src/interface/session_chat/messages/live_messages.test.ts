/*
 * Runs mergeLiveMessagesIntoHistory over pairs of stored and shown conversations and compares the
 * whole merged list, order included. The fixtures describe one turn twice: as the history has it,
 * under m1 and m2, and as the window has it, under u_r and a_r with a requestId. Which ids and
 * texts come out therefore tells whose record was kept. A last test checks identity instead of
 * equality.
 */
import { expect, it } from 'vitest';
import type { ChatMessage } from '../../messages/records/chat_message';
import { mergeLiveMessagesIntoHistory } from './live_messages';

const at = (second: number) => new Date(second * 1000).toISOString();
/**
 * The fields are spread last, so a case can override each default. An empty text gives no parts at
 * all, like an answer that has yet to say anything.
 */
const message = (
  role: ChatMessage['role'],
  id: string,
  text: string,
  fields: Partial<ChatMessage> = {},
): ChatMessage => ({
  id,
  role,
  parts: text ? [{ id: `p_${id}`, type: 'text', state: 'done', text }] : [],
  createdAt: at(1),
  status: 'complete',
  ...fields,
});

const storedQuestion = message('user', 'm1', 'Hi', { turnId: 't' });
const storedAnswer = message('assistant', 'm2', 'Hello', { turnId: 't' });
/**
 * The requestId makes the merge count a message as the window's own. Second 2 puts it after the
 * stored messages at second 1, which decides where one without a counterpart is inserted.
 */
const own = { requestId: 'r', createdAt: at(2) };
const question = message('user', 'u_r', 'Hi', { ...own, turnId: 't' });
const answer = message('assistant', 'a_r', 'Hello', { ...own, turnId: 't' });
/**
 * A part of this type is enough for the merge to see an error, even when the message's error field
 * is unset.
 */
const brokenOff = { id: 'p_err', type: 'error' } as const;
const streaming = { ...own, status: 'streaming' } as const;

// Each row gives the history first, then the screen, then the result. The rows about a broken-off
// answer turn on text length: the window's 'Hello' has 5 characters, so a stored answer of 0
// leaves it in place, while 'Hello there' with 11 replaces it. The unsent question at second 2
// lands between the stored ones at seconds 1 and 9.
it.each<[string, stored: ChatMessage[], shown: ChatMessage[], merged: ChatMessage[]]>([
  ['keeps what was followed live', [storedQuestion, storedAnswer], [question, answer], [question, answer]],
  [
    'takes over what the history tells better',
    [storedQuestion, { ...storedAnswer, parts: [] }],
    [question, answer],
    [question, { ...storedAnswer, parts: [] }],
  ],
  [
    'leaves a running answer ahead of its draft',
    [storedQuestion, { ...storedAnswer, id: 'draft-t' }],
    [question, { ...answer, ...streaming }],
    [question, { ...answer, ...streaming }],
  ],
  [
    'tells a repeated question from the one before',
    [storedQuestion, storedAnswer],
    [
      storedQuestion,
      storedAnswer,
      message('user', 'u_r', 'Hi', own),
      message('assistant', 'a_r', '', streaming),
    ],
    [
      storedQuestion,
      storedAnswer,
      message('user', 'u_r', 'Hi', own),
      message('assistant', 'a_r', '', streaming),
    ],
  ],
  [
    'recognises a question that was stored meanwhile',
    [storedQuestion],
    [message('user', 'u_r', 'Hi', own), message('assistant', 'a_r', '', streaming)],
    [message('user', 'u_r', 'Hi', own), message('assistant', 'a_r', '', streaming)],
  ],
  [
    'leaves a message that was never sent where it was',
    [storedQuestion, message('user', 'm3', 'Later', { createdAt: at(9) })],
    [message('user', 'u_r', 'Lost', { ...own, failedReason: 'busy' })],
    [
      storedQuestion,
      message('user', 'u_r', 'Lost', { ...own, failedReason: 'busy' }),
      message('user', 'm3', 'Later', { createdAt: at(9) }),
    ],
  ],
  [
    'goes on telling that an answer broke off, while nothing more is stored',
    [storedQuestion, { ...storedAnswer, parts: [] }],
    [question, { ...answer, status: 'error', parts: [...answer.parts, brokenOff] }],
    [question, { ...answer, status: 'error', parts: [...answer.parts, brokenOff] }],
  ],
  [
    'takes the stored answer that goes beyond where it broke off',
    [storedQuestion, message('assistant', 'm2', 'Hello there', { turnId: 't' })],
    [question, { ...answer, status: 'error', parts: [...answer.parts, brokenOff] }],
    [question, message('assistant', 'm2', 'Hello there', { turnId: 't' })],
  ],
  [
    'forgets a failure once there is an answer',
    [storedQuestion, storedAnswer],
    [{ ...question, failedReason: 'silence' }],
    [storedQuestion, storedAnswer],
  ],
])('%s', (_what, stored, shown, merged) => {
  expect(mergeLiveMessagesIntoHistory(stored, shown)).toEqual(merged);
});

it('keeps the records of unchanged messages', () => {
  // The clone is equal to the shown message but another object, so toBe passes only if the merge
  // hands back the shown record itself.
  const [kept] = mergeLiveMessagesIntoHistory([structuredClone(storedAnswer)], [storedAnswer]);
  expect(kept).toBe(storedAnswer);
});
