import { expect, test } from 'vitest';
import { AttachmentStore } from '../attachments/attachment_store';
import type { StoredMessage } from '../sessions/session_records';
import { repeatConversation } from './conversation';

const say = (role: StoredMessage['role'], content: string, seq: number): StoredMessage => ({
  id: `${seq}`,
  turnId: 't',
  seq,
  role,
  content,
  status: 'completed',
  createdAtUnixMs: 0,
});
const messages = [say('user', 'x'.repeat(400), 0), say('assistant', 'Yes', 1), say('user', 'Why?', 2)];
const question = { role: 'user', content: [{ type: 'text', text: 'Why?' }] };

test.each([
  [1000, 3],
  [50, 1],
  [0, 1],
])('a model with room for %i tokens gets %i messages, the first of which is the user’s', (room, count) => {
  const history = { messages, compactions: [], nextSeq: 3, revision: 0 };
  const repeated = repeatConversation(new AttachmentStore('/nowhere'), 's', history, room);
  expect([repeated.length, repeated[0]?.role, repeated.at(-1)]).toEqual([count, 'user', question]);
});

test('a model is given a question once that was asked again for want of an answer', () => {
  const asked = [say('user', 'Why?', 0), say('assistant', '', 1), say('user', 'Why?', 2)];
  const history = { messages: asked, compactions: [], nextSeq: 3, revision: 0 };
  expect(repeatConversation(new AttachmentStore('/nowhere'), 's', history, 1000)).toEqual([question]);
});
