/*
 * Feeds event envelopes to the two follow functions and checks the messages they leave, for
 * relayed turns and for the window's own, and then the marking of an interrupted answer. Relayed
 * runs hand the list from one event to the next.
 */
import { expect, it } from 'vitest';
import type { ChatMessage } from '../../messages/records/chat_message';
import { followOwnTurn, followRelayedTurn, markStreamWatchdogInterrupted } from './followed_turns';

const waiting: ChatMessage = {
  id: 'a_r',
  role: 'assistant',
  parts: [],
  createdAt: '',
  status: 'streaming',
  requestId: 'r',
};
const question: ChatMessage = { ...waiting, id: 'u_r', role: 'user', status: 'complete' };
/**
 * Its id lacks the relayed prefix and its turn is `t`, so relayed events of that turn are dropped
 * as already shown.
 */
const draft: ChatMessage = { ...waiting, id: 'draft-t', turnId: 't', requestId: undefined };

const tell = (requestId: string, eventType: string, fields: object = {}) => ({
  requestId,
  sessionId: 's',
  type: 'event' as const,
  event: { eventType, turnId: 't', ...fields },
});
const started = tell('team:s', 'turn_started');
const said = tell('team:s', 'text_delta', { textDelta: 'Hi' });
const ended = tell('team:s', 'turn_completed');

it.each<[string, ChatMessage[], (typeof said)[], string[]]>([
  ['a turn of its own', [], [started, said, ended], ['team:s:t complete Hi']],
  ['the end of an unknown turn', [], [ended], []],
  ['a turn that the window streams itself', [waiting], [started, said], ['a_r streaming ']],
  ['a turn that the history shows', [draft], [said], ['draft-t streaming ']],
])('follows relayed events of %s', (_what, start, events, shown) => {
  const messages = events.reduce<readonly ChatMessage[]>(followRelayedTurn, start);
  // An answer without parts adds an empty string here, hence the space at the end of `a_r
  // streaming `.
  const outline = messages.map(({ id, status, parts }) => `${id} ${status} ${parts.map(({ text }) => text)}`);
  expect(outline).toEqual(shown);
});

it('tells the question and its answer which turn they are', () => {
  // Neither message has a turn yet; the question is found by the requestId `r` that it shares with
  // the answer.
  const messages = followOwnTurn([question, waiting], 'a_r', tell('r', 'text_delta', { textDelta: 'Hi' }));
  expect(messages.map(({ turnId }) => turnId)).toEqual(['t', 't']);
});

it('marks an interrupted answer once', () => {
  const interrupt = (messages: readonly ChatMessage[]) =>
    markStreamWatchdogInterrupted(messages, 'a_r', 'broken');
  const [answer] = interrupt(interrupt([waiting]));
  expect(answer).toMatchObject({ status: 'error', parts: [{ errorCode: 'STREAM_WATCHDOG_IDLE' }] });
  expect(answer?.parts).toHaveLength(1);
});
