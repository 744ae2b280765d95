/*
 * Checks how a stored history becomes the messages that a model is given: what is dropped when
 * room is short, how files are shown and cut, and how tool calls are paired with their results.
 * Histories are written by hand. Tests with files keep them in a temporary folder that they remove
 * at the end; the others share a store whose folder is never needed, as their messages have no
 * attachments.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { recordOf } from '../../shared/api/json_record';
import { AttachmentStore } from '../attachments/attachment_store';
import type { SessionHistory, StoredMessage } from '../sessions/session_records';
import { countTokens, repeatConversation } from './conversation';

const say = (role: StoredMessage['role'], content: string, seq: number): StoredMessage => ({
  id: `${seq}`,
  turnId: 't',
  seq,
  role,
  content,
  status: 'completed',
  createdAtUnixMs: 0,
});
/**
 * The 400 letters are too much for a room of 50, while the two later messages are tiny.
 */
const messages = [say('user', 'x'.repeat(400), 0), say('assistant', 'Yes', 1), say('user', 'Why?', 2)];
const repeat = (history: SessionHistory, room: number) =>
  repeatConversation(new AttachmentStore('/nowhere'), 's', history, room);
const question = { role: 'user', content: [{ type: 'text', text: 'Why?' }] };

// With room for 50, “Yes” is left out along with the long question, since an answer may not come
// first. With room for 0 the latest question is still given, as there would be nothing to answer
// without it.
test.each([
  [1000, 3],
  [50, 1],
  [0, 1],
])('a model with room for %i tokens gets %i messages, the first of which is the user’s', (room, count) => {
  const history = { messages, compactions: [], nextSeq: 3, revision: 0 };
  const { messages: repeated, isWhole } = repeat(history, room);
  expect([repeated.length, repeated[0]?.role, repeated.at(-1)]).toEqual([count, 'user', question]);
  expect(isWhole).toBe(count === messages.length);
});

test('a model is given as much of long files as leaves room for the question', () => {
  const folder = mkdtempSync(join(tmpdir(), 'tessarin-files-'));
  const attachments = new AttachmentStore(folder);
  // Either file alone is far beyond the room of 1000 tokens. The second is in Chinese, so the cut
  // is also tried on text that isn't ASCII.
  const files = ['x'.repeat(1_000_000), '日志'.repeat(100_000)].map((text, index) =>
    attachments.add('s', { name: `${index}.log`, mimeType: 'text/plain', bytes: Buffer.from(text) }),
  );
  // A message refers to its files through `contentParts` in its metadata; `content` holds only the
  // question.
  const contentParts = files.map(({ id, name }) => ({ type: 'file', attachmentId: id, name }));
  const asked = { ...say('user', 'Why?', 0), metadataJson: JSON.stringify({ contentParts }) };
  const history = { messages: [asked], compactions: [], nextSeq: 1, revision: 0 };
  const { messages: repeated } = repeatConversation(attachments, 's', history, 1000);
  expect(countTokens(repeated)).toBeLessThan(600);
  // The order matters: each file's name, beginning and note on the cut, then the question last. At
  // least 900 letters in a row must be left of the first file, and the `s` flag lets `.*` run
  // across line breaks.
  expect(JSON.stringify(repeated)).toMatch(/0\.log:.*x{900}.*too long.*1\.log:.*日志.*too long.*Why\?/s);
  rmSync(folder, { recursive: true });
});

test('a model is given the whole of a file that it may write back', () => {
  const folder = mkdtempSync(join(tmpdir(), 'tessarin-files-'));
  const attachments = new AttachmentStore(folder);
  const text = `<img src="data:image/png;base64,${'A'.repeat(9000)}">`;
  // The same file is given twice and differs only in `isShared`. Unshared, its picture data shrink
  // to `[Picture]`; shared, the text arrives unchanged, since writing back a shortened one would
  // lose the picture.
  const given = [false, true].map((isShared) => {
    const file = { name: 'a.html', mimeType: 'text/html', bytes: Buffer.from(text), isShared };
    const contentParts = [{ type: 'file', attachmentId: attachments.add('s', file).id, name: 'a.html' }];
    const asked = { ...say('user', 'Why?', 0), metadataJson: JSON.stringify({ contentParts }) };
    const history = { messages: [asked], compactions: [], nextSeq: 1, revision: 0 };
    // Only the first part is compared, which is the file's.
    return repeatConversation(attachments, 's', history, 100_000).messages[0]?.content[0];
  });
  expect(given).toEqual(
    ['<img src="[Picture]">', text].map((shown) => ({ type: 'text', text: `The file a.html:\n\n${shown}` })),
  );
  rmSync(folder, { recursive: true });
});

test('a model is given the calls that it has made, each with its result', () => {
  const call = { type: 'tool', callId: 'c', name: 'file.read', argumentsJson: '{"path":"a.md"}' } as const;
  const answer: StoredMessage = {
    ...say('assistant', 'Let me see.It is empty.', 1),
    orderedParts: [
      { type: 'text', text: 'Let me see.' },
      { ...call, resultText: '', status: 'success' },
      { ...call, callId: 'd', resultText: null, status: 'canceled' },
      { type: 'text', text: 'It is empty.' },
    ],
  };
  const history = { messages: [say('user', 'Why?', 0), answer], compactions: [], nextSeq: 2, revision: 0 };
  // The model sees the tool's name with an underscore in place of the dot.
  const named = { toolName: 'file_read' };
  // One stored answer becomes three messages, because the results have to stand between the calls
  // and the text that follows them. The empty result of `c` stays an ordinary result, while the
  // `null` of the canceled `d` becomes an error text, so no call is left without a result.
  expect(repeat(history, 1000).messages).toEqual([
    question,
    {
      role: 'assistant',
      content: [
        { type: 'text', text: 'Let me see.' },
        { type: 'tool-call', toolCallId: 'c', ...named, input: { path: 'a.md' } },
        { type: 'tool-call', toolCallId: 'd', ...named, input: { path: 'a.md' } },
      ],
    },
    {
      role: 'tool',
      content: [
        { type: 'tool-result', toolCallId: 'c', ...named, output: { type: 'text', value: '' } },
        {
          type: 'tool-result',
          toolCallId: 'd',
          ...named,
          output: { type: 'error-text', value: 'Interrupted' },
        },
      ],
    },
    { role: 'assistant', content: 'It is empty.' },
  ]);
});

test.each([
  ['file.read', '[The rest is left out here. Call file_read again to see it.]'],
  ['team.member.list', '[The rest is left out here. Call team_member_list again to see it.]'],
  ['chat.send', ''],
])('a model is told that it sees only the beginning of what it has looked up: %s', (name, note) => {
  const repeatedValue = (resultText: string) => {
    const call = { type: 'tool', callId: 'c', name, argumentsJson: '{}', status: 'success' } as const;
    const answer = { ...say('assistant', '', 1), orderedParts: [{ ...call, resultText }] };
    const history = { messages: [say('user', 'Why?', 0), answer], compactions: [], nextSeq: 2, revision: 0 };
    // Nothing is said after the call, so the last message is the one with the tool's result.
    return recordOf(recordOf(repeat(history, 9000).messages.at(-1)?.content[0]).output).value;
  };
  // Exactly 2000 characters pass whole; one more brings the cut, even though the room of 9000
  // tokens would hold them.
  expect(repeatedValue('x'.repeat(2000))).toBe('x'.repeat(2000));
  // `filter(Boolean)` drops an empty note, so no line break is expected behind the cut text of
  // `chat.send`.
  expect(repeatedValue('x'.repeat(2001))).toBe(['x'.repeat(2000), note].filter(Boolean).join('\n'));
});
