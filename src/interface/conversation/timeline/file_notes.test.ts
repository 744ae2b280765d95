/*
 * Checks that the error of a failed read moves from the answer to the attached file, and that
 * records keep their identity where nothing new was noted.
 */
import { expect, it } from 'vitest';
import { makeChatMessage, makeMessagePart } from '../../messages/records/chat_message';
import { moveFileNotes } from './file_notes';

const file = (name: string) =>
  makeMessagePart({ id: name, type: 'attachment', name, attachmentId: `att ${name}` });
/**
 * The path serves as call id too, and `att` plus the name links the read to the part that `file`
 * makes.
 */
const failedRead = (path: string, errorText: string) =>
  makeMessagePart({
    ...{ id: `read ${path}`, type: 'tool-call', name: 'file.read', state: 'error', isError: true, errorText },
    ...{ callId: path, argumentsJson: JSON.stringify({ path, attachmentId: `att ${path}` }) },
  });
const message = (id: string, role: 'user' | 'assistant', ...parts: Parameters<typeof makeMessagePart>[0][]) =>
  makeChatMessage({ id, role, parts: parts.map(makeMessagePart), createdAt: '', status: 'complete' });

it('says at a file what the model did not get of it', () => {
  const answer = message(
    'a',
    'assistant',
    failedRead('long.log', 'too long'),
    failedRead('other.txt', 'gone'),
  );
  const messages = [message('q', 'user', file('long.log'), file('short.txt')), answer];
  const moved = moveFileNotes(messages);
  // The failure of `other.txt` stays in the answer, because the question has no such file
  // attached.
  expect(moved).toEqual([
    { ...messages[0], parts: [{ ...file('long.log'), note: 'too long' }, file('short.txt')] },
    { ...answer, parts: [failedRead('other.txt', 'gone')] },
  ]);
  const grown = [...messages.slice(0, 1), { ...answer, parts: [...answer.parts] }];
  // `toBe` matters here: a new answer record with the same failures must give back the very same
  // question record.
  expect(moveFileNotes(grown)[0]).toBe(moved[0]);
  const others = [message('q', 'user', file('short.txt')), answer];
  expect(moveFileNotes(others)).toBe(others);
});
