/*
 * Checks isTakenUp on pairs of conversations, the lead's and a member's, each written as a few
 * short lines. A reader turns every line into a chat message, and the table gives the expected
 * answer for each pair. What matters in the cases is the order in time, whether the lead made a
 * call, and how each side ended.
 */
import { expect, it } from 'vitest';
import type { ChatMessage, MessagePart } from '../../messages/records/chat_message';
import { isTakenUp } from './taken_up_answer';

/**
 * A finished call, shared by all messages that need one; the canceled variant is a copy with
 * another state.
 */
const call: MessagePart = { id: 'p', type: 'tool-call', state: 'done', callId: 'c', name: 'chat.send' };

/** As in `12 assistant call`: when, by whom, and who is behind it, whether it has called somebody, or its state. */
const read = (lines: readonly string[]): ChatMessage[] =>
  lines.map((line) => {
    // '17 user agt_lead' gives minute 17, the role user and agt_lead as the source. For an
    // assistant the third word means a call or a state instead. Times need two digits to form a
    // valid timestamp.
    const [time = '', role, detail] = line.split(' ');
    return {
      id: line,
      role: role === 'user' ? 'user' : 'assistant',
      parts: detail === 'call' ? [call] : detail === 'canceled' ? [{ ...call, state: 'canceled' }] : [],
      createdAt: `2026-01-01T00:${time}Z`,
      source: role === 'user' ? detail : undefined,
      status: detail === 'streaming' || detail === 'error' ? detail : 'complete',
    };
  });

// Neighbouring cases differ in little, which shows what decides: a lead that fails at 14, after a
// member's answer at 12, gives false, yet the same lead gives true if the member failed as well.
it.each<[what: string, ofLead: string[], ofMember: string[], expected: boolean]>([
  [
    'an answer of this window, which bears the time of its question',
    ['10 user', '10 assistant call'],
    ['12 assistant'],
    true,
  ],
  ['a stored answer', ['10 user', '14 assistant call'], ['12 assistant'], true],
  [
    'other things that were said since',
    ['10 user', '14 assistant call', '20 user', '22 assistant'],
    ['12 assistant'],
    true,
  ],
  [
    'a lead who is still at it',
    ['10 user', '10 assistant call', '10 assistant streaming'],
    ['12 assistant'],
    true,
  ],
  [
    'a lead who was cut off while it waited',
    ['10 user', '14 assistant canceled', '14 assistant error'],
    ['12 assistant'],
    true,
  ],
  ['a lead who has failed', ['10 user', '10 assistant call', '14 assistant error'], ['12 assistant'], false],
  [
    'both having failed',
    ['10 user', '10 assistant call', '14 assistant error'],
    ['12 assistant error'],
    true,
  ],
  [
    'an answer for a job of the lead',
    ['10 user', '14 assistant'],
    ['17 user agt_lead', '18 assistant'],
    true,
  ],
  ['an answer to the user', ['10 user', '14 assistant'], ['17 user user', '18 assistant'], false],
  ['a conversation that has not begun', [], ['12 assistant'], false],
])(
  'knows from the lead’s conversation whether it told what a member said: %s',
  (_, ofLead, ofMember, expected) => {
    expect(isTakenUp(read(ofLead), read(ofMember))).toBe(expected);
  },
);
