/*
 * Checks two forms of the same line comparison: the rows of `compareFile`, which carry line
 * numbers and are limited in size, and the text of `patchOf`, which has to match character for
 * character.
 */
import { expect, test } from 'vitest';
import { compareFile, patchOf } from './file_change';

const numbered = (count: number) => Array.from({ length: count }, (_, index) => `${index + 1}`);
/**
 * Rows of kind `hunk` and `meta` bring their whole text along, so they get no sign.
 */
const signs = { hunk: '', meta: '', context: ' ', add: '+', remove: '-' };

const shownOf = (before: string, after: string) => {
  const { path: _, rows, ...counts } = compareFile('a.sh', before, after);
  return { lines: rows.map(({ kind, text }) => signs[kind] + text), ...counts };
};

test('shows whole lines that change with those around them, each piece with its place', () => {
  const before = numbered(20);
  const after = before.toSpliced(14, 1, '15!').toSpliced(4, 1);
  const { rows } = compareFile('a.sh', before.join('\n'), after.join('\n'));
  // A missing number stays blank: `5: 5` is a removed line, and `:14 15!` an added one, at 14
  // because a line before it is gone.
  const places = rows.map(({ text, oldLine = '', newLine = '' }) => `${oldLine}:${newLine} ${text}`);
  expect(places.join(', ')).toBe(
    ': @@ -2,7 +2,6 @@, 2:2 2, 3:3 3, 4:4 4, 5: 5, 6:5 6, 7:6 7, 8:7 8, ' +
      ': @@ -12,7 +11,7 @@, 12:11 12, 13:12 13, 14:13 14, 15: 15, :14 15!, 16:15 16, 17:16 17, 18:17 18',
  );
});

// Here a final break opens one more, empty line, so `a\n` gives two added rows. Lines that differ
// only in their ending give no row and are counted in `changedEndings`.
test.each([
  ['a new file', '', 'a\n', ['@@ -0,0 +1,2 @@', '+a', '+'], 0],
  ['line endings alone', 'a\r\nb\r\nc', 'a\nb\r\nc', [], 1],
  ['line endings beside a change', 'a\r\nb\r\n', 'a\nc\n', ['@@ -1,3 +1,3 @@', ' a', '-b', '+c', ' '], 1],
  ['a carriage return that ends no line', 'a', 'a\rb', ['@@ -1,1 +1,1 @@', '-a', '+a\rb'], 0],
  ['nothing', 'a', 'a', [], 0],
])('tells %s', (_, before, after, lines, changedEndings) => {
  expect(shownOf(before, after)).toEqual({ lines, changedEndings, omittedLines: 0 });
});

// In a patch the final break belongs to its line, so `a\n` is one line, and a carriage return
// stays in the text.
test.each([
  ['a new file', '', 'a\n', ['@@ -0,0 +1,1 @@', '+a']],
  ['one that is emptied', 'a\n', '', ['@@ -1,1 +0,0 @@', '-a']],
  ['a line at the end', 'a\n\n', 'a\n\nb\n', ['@@ -1,2 +1,3 @@', ' a', ' ', '+b']],
  [
    'a last line without a break',
    'a\nb',
    'a\nb\n',
    ['@@ -1,2 +1,2 @@', ' a', '-b', '\\ No newline at end of file', '+b'],
  ],
  ['line endings', 'a\r\nb\r\n', 'a\r\nc\n', ['@@ -1,2 +1,2 @@', ' a\r', '-b\r', '+c']],
])('other programs can apply the change of %s', (_, before, after, lines) => {
  // The tab marks where a name with spaces ends.
  const names = ['--- a/my notes.md\t', '+++ b/my notes.md\t'];
  expect(patchOf('my notes.md', before, after)).toBe([...names, ...lines, ''].join('\n'));
});

test('finds the few changes in a long text, wherever they stand', () => {
  const before = numbered(9000);
  // Again from the end upwards. The inserted `1` repeats the first line, and must still show as
  // added at 5001.
  const after = before.toSpliced(8000, 1).toSpliced(5000, 0, '1', 'Between').with(10, 'New');
  const changes = compareFile('a.csv', before.join('\n'), after.join('\n')).rows.filter(
    ({ kind }) => kind === 'add' || kind === 'remove',
  );
  expect(changes.map(({ text, oldLine = '', newLine = '' }) => `${oldLine}:${newLine} ${text}`)).toEqual([
    '11: 11',
    ':11 New',
    ':5001 1',
    ':5002 Between',
    '8001: 8001',
  ]);
});

test('counts what is too much to be sent', () => {
  const { rows, omittedLines } = compareFile('a.log', numbered(100_000).join('\n'), 'New');
  // One hunk row, 100,000 removed lines and one added, whether sent or left out.
  expect(rows.length + omittedLines).toBe(100_002);
  expect(JSON.stringify(rows).length).toBeLessThan(1_000_000);
});
