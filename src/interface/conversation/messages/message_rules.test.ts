/*
 * Checks the rules for showing messages without drawing anything: which items a message yields and
 * where they stand, what is copied, how prose is changed, which page is handed over and how names
 * read. Most message parts are written as short words in a line, which makePart turns into records
 * with ids p0, p1 and so on, so an expected result can name them by position.
 */
import { expect, it } from 'vitest';
import type { MessagePart, ToolCallPart } from '../../messages/records/chat_message';
import { deriveBrowserHandoff } from './browser_handoff';
import {
  copyTextOf,
  isPureToolMessage,
  keyOfItem,
  placeOfItem,
  readMessageItems,
  type WordRules,
} from './message_items';
import { memberLabelOf, readableNarrative } from './message_names';
import { formatReasoningText, withNumberedLists } from './prose_lines';

/**
 * Options come as a bare string, as an object with a label and as an empty object; the last must
 * not keep the question from becoming a card.
 */
const ask = '{"questions":[{"question":"Which?","options":["a",{"label":"b"},{}]}]}';
const sent = '{"message":{"content":"hello"}}';

/** `~thought`, `"text"`, `name` of a finished call, `?name` of one that waits, `type:` of anything else. */
const makePart = (word: string, index: number): MessagePart => {
  const id = `p${index}`;
  if (word.startsWith('~')) return { id, type: 'reasoning', text: word.slice(1) };
  if (word.startsWith('"')) return { id, type: 'text', text: word.slice(1, -1) };
  if (word === 'image:') return { id, type: 'image' };
  if (word === 'error:') return { id, type: 'error', errorText: 'lost' };
  const name = word.replace('?', '');
  if (word.startsWith('?')) {
    return { id, type: 'tool-approval', callId: id, name, argumentsJson: '{}', state: 'pending_approval' };
  }
  const isAsk = name === 'ask';
  return {
    id,
    type: 'tool-call',
    callId: id,
    name,
    state: 'success',
    argumentsJson: isAsk ? ask : '{}',
    resultText: name.includes('message.send') ? sent : 'ok',
  };
};
/**
 * The line is split at blanks, so no text in it can contain one.
 */
const makeParts = (line: string) => line.split(' ').map(makePart);

// Groups are joined by a plus. Items without a place are left out of the expected line, as p0 is
// where the message has an error and its text starts with the warning sign.
it.each<[line: string, expected: string, rules?: Partial<WordRules>]>([
  ['~a ~b file.read file.read "text"', 'activity p0+p1, activity p2+p3, text p4'],
  ['"text" ask task', 'text p0, card p1, activity p2'],
  ['?shell.run image: error:', 'card p0, card p1, card p2'],
  ['file.read @brq.zuli:message.send file.read', 'activity p0, card p1, activity p2'],
  ['~a "⚠️failed" "text" file.read', 'activity p3', { showsWords: false }],
  ['"⚠️failed" "text"', 'text p1', { hasError: true }],
])('shows %s as %s', (line, expected, rules = {}) => {
  const items = readMessageItems(makeParts(line), { isLive: false, showsChannelTurns: true });
  const shown = items.flatMap((item) => {
    const place = placeOfItem(item, { showsWords: true, hasError: false, ...rules });
    // Groups and folded texts hold several parts, the other kinds just one.
    const parts = 'parts' in item ? item.parts : [item.part];
    return place ? `${place} ${parts.map(({ id }) => id).join('+')}` : [];
  });
  expect(shown.join(', ')).toBe(expected);
  // Covers hidden items as well: two equal keys would make the set smaller than the list.
  expect(new Set(items.map(keyOfItem)).size).toBe(items.length);
});

it('knows a message that only adds lines of tool calls', () => {
  const isPure = (line: string, memberId?: string, isInDrawer = false) =>
    isPureToolMessage({ role: 'assistant', memberId }, makeParts(line), isInDrawer);
  // Blank text beside calls doesn't count, but a message with nothing except blank text isn't
  // pure.
  expect([isPure('file.read "" grep'), isPure('file.read "text"'), isPure('""')]).toEqual([
    true,
    false,
    false,
  ]);
  // For a member, text doesn't matter; the drawer or a call that waits for approval makes the
  // answer false.
  expect([isPure('"text"', 'm'), isPure('"text"', 'm', true), isPure('?grep', 'm')]).toEqual([
    ...[true, false, false],
  ]);
  // The call and the empty text leave no gap: just one blank line stands between a and b.
  expect(copyTextOf(makeParts('"a" grep "" "b"'))).toBe('a\n\nb');
});

/**
 * Has a blank line within the fence, which must survive.
 */
const yaml = '```yaml\na: 1\n---\n\nb: 2\n```';

// Three tildes don't close a fence of four, so the blank line between them stays. A numbered first
// line is left alone, while the second gets a blank line before it and a full stop for its
// bracket.
it.each([
  [formatReasoningText, '\r\n\r\na\r\n \r\n\r\nb\n', 'a\nb'],
  [formatReasoningText, `a\n\n${yaml}\n\n~~~~\n\n~~~\n`, `a\n${yaml}\n~~~~\n\n~~~`],
  [withNumberedLists, '1) one\n2) two\n```\n3) three\n```', '1) one\n\n2. two\n```\n3) three\n```'],
  [formatReasoningText, '1. ```\n\n   ```\n\nb', '1. ```\n\n   ```\nb'],
])('changes prose but no code: %#', (format, text, expected) => {
  expect(format(text)).toBe(expected);
});

const browserCall = (fields: Partial<ToolCallPart>): ToolCallPart => ({
  id: 'b',
  type: 'tool-call',
  callId: 'b',
  name: 'Browser.open',
  ...fields,
});

it.each([
  [
    { resultText: '已打开“https://www.example.com/a”，完成' },
    { url: 'https://www.example.com/a', host: 'example.com' },
  ],
  [
    {
      argumentsJson: '{"url":"https://a.example","reason":" look "}',
      resultText: '{"tabUrl":"https://b.example"}',
    },
    { url: 'https://b.example', host: 'b.example', reason: 'look' },
  ],
  [{}, {}],
])('hands over the page of %j', (fields, handoff) => {
  // The later browser call decides even if it names no page: with no fields the result is empty,
  // not the old address. The grep call after it has no effect.
  const other = browserCall({ resultText: '{"url":"https://old.example","driver":"builtin"}' });
  expect(deriveBrowserHandoff([other, browserCall(fields), makePart('grep', 3)])).toEqual(handoff);
});

// The expected words are the Chinese ones. An id is described, not shown, and a name is trimmed.
it('names members and tools as people do', () => {
  expect([
    memberLabelOf({ memberName: ' Ana ', memberId: 'agt_1' }),
    memberLabelOf({ memberId: 'agt_1' }),
    memberLabelOf({}),
  ]).toEqual(['Ana', '智能体', '成员']);
  // The Chinese full stop isn't part of the tool's id and has to remain.
  expect(readableNarrative('正在用 @tessarin.core:file.read。')).toBe('正在用 读取文件。');
});
