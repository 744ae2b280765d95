/*
 * Follows the calls of editing tools from raw arguments and output to the rows that a card shows.
 * Most tests go through extractToolDiff, with either a ready diff or a pair of texts, and check
 * rows, line numbers and status together. The others cover the copied patch and the small helpers
 * for names, languages, highlighted markup and blank lines.
 */
import { expect, test } from 'vitest';
import { diffLanguageFor } from './diff_languages';
import { foldBlankRows } from './diff_rows';
import { patchOf } from './line_diff';
import { linesOfMarkup } from './markup_lines';
import { extractToolDiff, isEditToolName } from './tool_diff';

/**
 * The hunk announces five lines on each side, and only counting them tells what follows: "--- d"
 * and "+++ d" are still a removed "-- d" and an added "++ d", while "--- a/y.ts" comes after the
 * fifth line and is a file name. The empty line is a context line without its leading space.
 */
const diffText = [
  '--- a/x.ts',
  '+++ b/x.ts',
  '@@ -7,5 +9,5 @@ head',
  ' a',
  '-b',
  '+c',
  '',
  '--- d',
  '+++ d',
  ' e',
  '\\ No newline at end of file',
  '--- a/y.ts',
].join('\n');

test('a diff among the arguments is read line by line', () => {
  const input = { path: ' src\\X.TS ', old_text: 'a', new_text: 'b', diff: diffText };
  // The diff wins over the two texts beside it, which therefore stay null. Numbering starts at 7
  // and 9; the removed b moves only the old side on and the added c only the new one, so the empty
  // line is 9 and 11.
  expect(extractToolDiff('@tessarin.core:file.patch', input, 'ok')).toEqual({
    path: 'src\\X.TS',
    language: 'typescript',
    oldText: null,
    newText: null,
    unifiedDiff: diffText,
    rows: [
      { kind: 'meta', text: '--- a/x.ts' },
      { kind: 'meta', text: '+++ b/x.ts' },
      { kind: 'hunk', text: '@@ -7,5 +9,5 @@ head' },
      { kind: 'context', text: 'a', oldLine: 7, newLine: 9 },
      { kind: 'remove', text: 'b', oldLine: 8 },
      { kind: 'add', text: 'c', newLine: 10 },
      { kind: 'context', text: '', oldLine: 9, newLine: 11 },
      { kind: 'remove', text: '-- d', oldLine: 10 },
      { kind: 'add', text: '++ d', newLine: 12 },
      { kind: 'context', text: 'e', oldLine: 11, newLine: 13 },
      { kind: 'meta', text: '\\ No newline at end of file' },
      { kind: 'meta', text: '--- a/y.ts' },
    ],
    additions: 2,
    deletions: 2,
    status: 'success',
    errorText: null,
  });
});

test('the next file begins where it does, also after a hunk that counts too many lines', () => {
  // Each hunk announces nine lines but has one on each side. By count alone, the names of the
  // second file would be read as a removed and an added line.
  const files = ['x', 'y'].map((name) => `--- a/${name}\n+++ b/${name}\n@@ -1,9 +1,9 @@\n-a\n+b`);
  const model = extractToolDiff('file.patch', { diff: files.join('\n') }, 'ok');
  expect(model?.rows.map(({ kind }) => kind).join(' ')).toBe(
    'meta meta hunk remove add meta meta hunk remove add',
  );
});

// Each row holds the old text, the new one and the lines expected below the file names. A final
// line break shows as an added empty line, and an empty text as -0,0. Where several alignments are
// equally long, the rows fix which one is chosen: from a, b to b, a it is b that stays. The last
// row splits at all three kinds of line break.
test.each([
  ['a', 'a\n', ['@@ -1,1 +1,2 @@', ' a', '+']],
  ['a', 'b', ['@@ -1,1 +1,1 @@', '-a', '+b']],
  ['', 'b', ['@@ -0,0 +1,1 @@', '+b']],
  ['a\nb', 'b\na', ['@@ -1,2 +1,2 @@', '-a', ' b', '+a']],
  ['a\nb\nc', 'c\na\nb\na', ['@@ -1,3 +1,4 @@', '+c', ' a', ' b', '-c', '+a']],
  ['a\nb\nc', 'c\nb\na', ['@@ -1,3 +1,3 @@', '-a', '-b', ' c', '+b', '+a']],
  ['a\r\nb\rc\nd', 'c\nx\nb\nd', ['@@ -1,4 +1,4 @@', '-a', '-b', ' c', '+x', '+b', ' d']],
])('%o becomes %o', (old, text, lines) => {
  // No path is given, so the names fall back to a/file and b/file; without an output the status is
  // success.
  const model = extractToolDiff('edit', { param: { old, new: text } }, undefined);
  expect(model?.unifiedDiff).toBe(['--- a/file', '+++ b/file', ...lines].join('\n'));
  expect(model?.status).toBe('success');
});

test('a copied diff is one that other programs apply', () => {
  const copied = (input: object) => {
    const model = extractToolDiff('file.edit', input, 'ok');
    return model && patchOf(model);
  };
  // The name contains a space and so ends with a tab. The final line break adds no line here: each
  // side counts one.
  expect(copied({ path: 'a b.ts', old: 'a\n', new: 'b\n' })).toBe(
    '--- a/a b.ts\t\n+++ b/a b.ts\t\n@@ -1,1 +1,1 @@\n-a\n+b\n',
  );
  // These two changed lines look just like file names and must come through untouched.
  const change = '@@ -1 +1 @@\n--- x\n+++ y';
  const diff = (...names: string[]) =>
    names.map((name) => `--- ${name}\n+++ ${name.replace(/^a/, 'b')}\n${change}`);
  // A name without a folder gets one, but /dev/null stays as it is.
  expect(copied({ diff: ['--- /dev/null\n+++ new.ts\n@@ -0,0 +1 @@\n+a', ...diff('x.ts')].join('\n') })).toBe(
    ['--- /dev/null\n+++ b/new.ts\n@@ -0,0 +1 @@\n+a', `--- a/x.ts\n+++ b/x.ts\n${change}`, ''].join('\n'),
  );
  // With folders on both names, only the final line break is added.
  expect(copied({ diff: diff('a/x.ts').join('\n') })).toBe(`${diff('a/x.ts')}\n`);
});

// The last two rows exceed a limit: 4000 line breaks make 4001 lines, and the long text is one
// character over. All four still give a model, unlike a call without any change.
test.each([
  ['a diff without file names', { diff: '@@ -1 +1 @@\n-a\n+b' }],
  ['a diff without a change', { diff: '--- a\n+++ b\n@@ -1 +1 @@\n a' }],
  ['too many lines', { old: '\n'.repeat(4000), new: 'a' }],
  ['too long a text', { old: 'a', new: 'b'.repeat(256 * 1024 + 1) }],
])('%s cannot be shown as rows', (_, input) => {
  expect(extractToolDiff('file.edit', input, undefined)).toMatchObject({ rows: [], status: 'parse-error' });
});

test('the change may stand anywhere in the output', () => {
  // The diff lies in a list two levels down, and the path comes from the record that holds it.
  const output = JSON.stringify({
    mode: 'sync',
    status: 'running',
    data: { result: [{ patch: diffText, file: 'y' }] },
  });
  expect(extractToolDiff('file.patch', {}, output)).toMatchObject({
    path: 'y',
    additions: 2,
    status: 'running',
  });
  // Here the output is the bare diff, not JSON, and the error text makes the status failed.
  expect(extractToolDiff('file.patch', { file: 'z' }, diffText, { errorText: 'No' })).toMatchObject({
    path: 'z',
    status: 'failed',
    errorText: 'No',
  });
  expect(extractToolDiff('file.patch', { path: 'z' }, 'ok')).toBeUndefined();
  // A tool that doesn't edit gives nothing, even with a diff in its arguments.
  expect(extractToolDiff('file.read', { diff: diffText }, 'ok')).toBeUndefined();
});

test('names of editing tools and of languages', () => {
  const names = [
    '@acme/x:file.patch',
    'acme.file.edit',
    'file.x/patch',
    'Str_Replace',
    'file.write',
    'patch',
  ];
  expect(names.map(isEditToolName)).toEqual([true, true, true, true, false, false]);
  expect(['a\\b.TSX', '.bash', 'a.b/Makefile', 'x.unknown', ''].map(diffLanguageFor)).toEqual([
    ...['tsx', 'shellscript', 'text', 'text', 'text'],
  ]);
});

test('a comment over several lines keeps its colour on each', () => {
  // Two spans open in the first line and one closes there, so just one is closed at the break and
  // opened again. The escaped &lt; is no tag.
  expect(linesOfMarkup('a <span class="x">/* <span>one</span>\nfour &lt;</span> c')).toEqual([
    'a <span class="x">/* <span>one</span></span>',
    '<span class="x">four &lt;</span> c',
  ]);
});

test('a long run of blank lines stands as one row, so that what follows is seen', () => {
  // The index from map serves as line number, so the first row is 0. The 400 blank rows become
  // one, represented by its count, while the two at the end are too few to fold.
  const added = (text: string, newLine: number) => ({ kind: 'add', text, newLine }) as const;
  const rows = ['# fine', ...Array.from({ length: 400 }, () => ' \t\u2800'), 'sh', '', ''].map(added);
  const shown = foldBlankRows(rows).map(({ text, newLine, blankLines }) => blankLines ?? `${newLine}${text}`);
  expect(shown).toEqual(['0# fine', 400, '401sh', '402', '403']);
});
