/*
 * Checks how the values, search results and paths that tools deal in become short text for
 * display. Tables pair raw input with the expected reading, and the single tests cover length
 * limits and the choice of search sources.
 */
import { expect, test } from 'vitest';
import {
  extractSearchSources,
  formatToolValue,
  isSameToolText,
  skillNameFromPath,
  truncateValue,
  uriTail,
} from './tool_text';

const uuid = '0a1b2c3d-0000-4000-8000-0123456789ab';

// Objects and their JSON text are read alike. The last column is for failed calls, where the exit
// code and the placeholder for missing output are left out: an empty stdout with exit code 3 gives
// 'exit_code: 3' normally and nothing there.
test.each([
  [{ stdout: 'ok\n', exit_code: 0 }, 'ok', 'ok'],
  ['{"stdout":"","stderr":"","exit_code":0}', '(命令执行完成，无标准输出)', ''],
  [{ stdout: '', exit_code: 3 }, 'exit_code: 3', ''],
  [{ stdout: 'x', stderr: 'y', exit_code: 3 }, 'x\ny\n[exit_code: 3]', 'x\ny'],
  [{ mode: 'sync', data: { stdout: 'done' } }, 'done', 'done'],
  [{ mode: 'async', status: 'failed', error: { message: 'gone' } }, 'gone', 'gone'],
  [{ execId: 'x', mode: 'async', status: 'running', data: {} }, '', ''],
  ['[1,2]', '[1,2]', '[1,2]'],
  [[1], '[\n  1\n]', '[\n  1\n]'],
  ['null', '', ''],
  ['\u001b[1;32mok\u001b(B\u001b[m\r\n10%\r20%\r', 'ok\n20%', 'ok\n20%'],
  [{ log: '\u001b]0;title\u0007done' }, '{\n  "log": "done"\n}', '{\n  "log": "done"\n}'],
  ['{broken}', '{broken}', '{broken}'],
])('%o reads as %o, and as %o of a failed call', (value, text, failedText) => {
  expect(formatToolValue(value)).toEqual({ text, truncated: false });
  expect(formatToolValue(value, true).text).toBe(failedText);
});

test('only the beginning of a long value is shown', () => {
  // Two limits apply, 8192 characters and 120 lines. The second value has only 400 characters, so
  // it is the line limit that cuts it.
  expect(formatToolValue('x'.repeat(10_000))).toEqual({ text: 'x'.repeat(8192), truncated: true });
  expect(formatToolValue('y\n'.repeat(200))).toEqual({
    text: Array(120).fill('y').join('\n'),
    truncated: true,
  });
});

// Line ends, runs of spaces and JSON quoting make no difference, but two empty texts don't count
// as the same.
test.each([
  ['a\r\nb', 'a\nb', true],
  ['a   b ', 'a b', true],
  ['"a\\nb"', 'a\nb', true],
  ['', '', false],
  ['a', 'b', false],
])('%o beside the error %o: the same %s', (output, error, expected) => {
  expect(isSameToolText(output, error)).toBe(expected);
});

test('a search names each site once', () => {
  // The second address differs from the first only in scheme, port and path, so its site is
  // already named. Other schemes and unreadable addresses are left out.
  const urls = ['https://a.org/1', 'http://a.org:81/2', 'ftp://b.org', 'nonsense', 'http://c.org'];
  const results = [...urls.map((url) => ({ url, title: 'T' })), null, { title: 'x' }];
  const expected = [
    { url: 'https://a.org/1', title: 'T' },
    { url: 'http://c.org', title: 'T' },
  ];
  expect(extractSearchSources({ results })).toEqual(expected);
  expect(extractSearchSources(JSON.stringify({ results }))).toEqual(expected);
  expect(extractSearchSources('no results')).toEqual([]);
});

test('values fit on one line', () => {
  expect(truncateValue('a\r\n\tb')).toBe('a b');
  expect(truncateValue('x'.repeat(61))).toBe(`${'x'.repeat(60)}…`);
  // The ellipsis must stay even though only line breaks fill the space up to the limit, or the
  // command would seem to end at 'safe'.
  expect(truncateValue(`echo safe${'\n'.repeat(3000)}rm -rf`)).toBe('echo safe …');
  expect(truncateValue({ title: 'a' })).toBe('{"title":"a"}');
  expect(uriTail({ uri: `attachment://${uuid}` })).toBe('0a1b2c3d…89ab');
  expect(uriTail({ uri: 'file://a/b/' })).toBe('b');
});

// The name is the folder right above the file, whatever the slashes or case, but 'skills' itself
// is no name.
test.each([
  ['/home/me/skills/pdf/SKILL.md', 'pdf'],
  ['C:\\skills\\pdf\\skill.md.', 'pdf'],
  ['read "web-search/SKILL.md" first', 'web-search'],
  ['SKILL.md', null],
  ['skills/SKILL.md', null],
  ['skills/pdf/SKILL.mdx', null],
  [undefined, null],
])('the skill of %s is %s', (path, name) => {
  expect(skillNameFromPath(path)).toBe(name);
});
