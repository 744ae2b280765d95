/*
 * Pins down which rows the line comparison yields for small texts, and how it treats a changed
 * part that is too large to compare line by line. Rows are written as short strings, so that an
 * expectation shows sign, text and both line numbers at once.
 */
import { expect, it } from 'vitest';
import { countDiffChanges, type DiffRow, diffLines } from './line_diff';

const signs = { equal: '=', remove: '-', add: '+' };
/**
 * A removed second line "B" becomes "-B 2:" and an added one "+X :2"; the side without the line
 * stays blank.
 */
const write = ({ kind, text, oldLine, newLine }: DiffRow) =>
  `${signs[kind]}${text} ${oldLine ?? ''}:${newLine ?? ''}`;

it.each<[string, string, string, string[]]>([
  ['nothing', '', '', []],
  ['a first text', '', 'A\n\nB', ['+A :1', '+ :2', '+B :3']],
  ['a text that goes', 'A\n', '', ['-A 1:']],
  ['other line breaks', 'A\r\nB\r\n', 'A\nB', ['=A 1:1', '=B 2:2']],
  ['a changed line', 'A\nB\nC', 'A\nX\nC', ['=A 1:1', '-B 2:', '+X :2', '=C 3:3']],
  ['lines that change places', 'A\nB', 'B\nA', ['-A 1:', '=B 2:1', '+A :2']],
  ['repeated lines', 'A\nB', 'A\nC\nB\nB', ['=A 1:1', '+C :2', '+B :3', '=B 2:4']],
])('compares %s', (_case, oldText, newText, rows) => {
  expect(diffLines(oldText, newText).map(write)).toEqual(rows);
});

const numbered = (count: number, prefix: string) =>
  Array.from({ length: count }, (_, index) => (index % 2 === 0 ? `same ${index}` : `${prefix} ${index}`));

it.each([
  ['line by line', 400, { added: 200, removed: 200 }],
  ['as a whole where it is too large', 401, { added: 402, removed: 401 }],
])('shows a changed part %s', (_case, count, changes) => {
  // With 400, 200 of the 399 numbered lines are shared, leaving 199 and the first line changed:
  // 200 on each side. With 401, 200 lines are shared as well, yet all 401 and 402 count as
  // changed.
  const oldLines = ['old', ...numbered(count - 1, 'old')];
  const newLines = ['new', ...numbered(count - 1, 'new'), ...(count > 400 ? ['end'] : [])];
  const rows = diffLines(oldLines.join('\n'), newLines.join('\n'));
  expect(countDiffChanges(rows)).toEqual(changes);
  expect(rows.filter(({ kind }) => kind !== 'add').map(({ text }) => text)).toEqual(oldLines);
});
