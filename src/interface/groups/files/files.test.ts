/*
 * Table and example tests for pure helpers: one group sorts files into kinds, limits their size
 * and formats size and time, the other builds and searches the tree of a shared folder. The tree
 * tests work on one small list of entries and the tree built from it, both made once and read by
 * the cases after them. No store, daemon or page is involved, so a failure here points at a helper
 * itself.
 */
import { describe, expect, it } from 'vitest';
import { type FileKind, fileKindOf, formatFileSize, formatFileTime, isTooLarge } from './file_kinds';
import {
  buildWorkspaceTree,
  checkScope,
  expandByMode,
  movedPath,
  pushRecentPath,
  rootsInScope,
  searchEntries,
  visibleRows,
} from './workspace_tree';

// A name and a media type can disagree, and the rows fix who wins: `a.txt` with `image/png` is an
// image, while `.env` becomes code once its type says text. The suffix `constructor` is also a
// property that plain objects inherit, so a bare lookup in an object literal would find something
// there.
it.each<[string, string | undefined, FileKind]>([
  ['archive.tar.gz', undefined, 'binary'],
  ['notes.MD', 'text/plain', 'markdown'],
  ['.env', undefined, 'binary'],
  ['.env', 'text/plain', 'code'],
  ['a.txt', 'image/png', 'image'],
  ['a', 'text/markdown', 'code'],
  ['a.constructor', undefined, 'binary'],
  ['Report.Final.PDF', undefined, 'pdf'],
  ['clip.webm', '', 'video'],
])('shows %s of type %s as %s', (name, mimeType, kind) => {
  expect(fileKindOf({ name, mimeType })).toBe(kind);
});

// The limits are inclusive: 1,048,576 bytes of markdown pass, and one byte above that is too much
// for code. An unknown size counts as too large for code.
it.each<[FileKind, number | undefined, boolean]>([
  ['markdown', 1_048_576, false],
  ['code', 1_048_577, true],
  ['code', undefined, true],
  ['pdf', 10_485_760, false],
  ['pdf', 10_485_761, true],
  ['video', 10 ** 12, false],
])('finds a %s of %s bytes too large: %s', (kind, sizeBytes, expected) => {
  expect(isTooLarge(kind, sizeBytes)).toBe(expected);
});

// 102,339 bytes are 99.94 KB and show as 99.9. One byte below a megabyte rounds to 1024 KB without
// moving up a unit, and past TB the number just grows.
it('writes sizes as file managers do', () => {
  const sizes = [undefined, -1, 0, 1023, 1536, 102_339, 1024 ** 2 - 1, 1024 ** 2, 1024 ** 5];
  expect(sizes.map(formatFileSize)).toEqual([
    '—',
    '—',
    '0 B',
    '1023 B',
    '1.5 KB',
    '99.9 KB',
    '1024 KB',
    '1 MB',
    '1024 TB',
  ]);
});

// Months count from zero, so 2 is March. The date is built from local parts, which lets the test
// pass in any time zone.
it('writes times by the clock of this computer', () => {
  expect(formatFileTime(new Date(2024, 2, 5, 9, 7).getTime())).toBe('2024-03-05 09:07');
  expect([0, Number.NaN, undefined].map(formatFileTime)).toEqual(['—', '—', '—']);
});

describe('the tree of the shared folder', () => {
  const makeEntry = (path: string, kind: 'dir' | 'file' = 'file') => ({
    path,
    kind,
    name: path.replace(/.*\//, ''),
    parentPath: path.includes('/') ? path.replace(/\/[^/]*$/, '') : '',
  });
  // No entry exists for `gone`, so its file has to surface at the top level instead of vanishing.
  const entries = [
    makeEntry('file10'),
    makeEntry('File2'),
    makeEntry('z', 'dir'),
    makeEntry('z/in', 'dir'),
    makeEntry('z/in/deep.md'),
    makeEntry('gone/lost.txt'),
  ];
  const tree = buildWorkspaceTree(entries);
  const pathsOf = (rows: { path: string }[]) => rows.map(({ path }) => path);
  const shown = (...rows: Parameters<typeof visibleRows>) =>
    visibleRows(...rows).map(({ entry, level }) => `${level} ${entry.path}`);

  it('sorts folders first and numbers by value, and shows what is open', () => {
    expect(shown(tree, new Map())).toEqual(['1 z', '1 File2', '1 file10', '1 gone/lost.txt']);
    // `z/in` was closed by hand and stays closed although the mode opens subfolders, so `deep.md`
    // has no row.
    const open = expandByMode('subfolders', entries, new Map([['z/in', false]]));
    expect(shown(rootsInScope(tree, 'z'), open)).toEqual(['1 z/in']);
    expect(shown(tree, open).slice(0, 3)).toEqual(['1 z', '2 z/in', '1 File2']);
  });

  it('narrows to a folder that is there', () => {
    expect([' z/in ', 'file10', 'nowhere'].map((scope) => checkScope(scope, entries))).toEqual([
      'z/in',
      '',
      '',
    ]);
    expect(rootsInScope(tree, 'nowhere')).toEqual([]);
  });

  it('finds files and folders by name or path', () => {
    expect(pathsOf(searchEntries(entries, ' IN'))).toEqual(['z/in', 'z/in/deep.md']);
    expect(searchEntries(entries, '  ')).toEqual([]);
  });

  it('follows renamed folders and forgets the tab opened first', () => {
    // `zoo` begins with `z` but doesn't lie in it, so it must keep its path.
    expect(['z', 'z/in', 'zoo'].map((path) => movedPath(path, 'z', 'y'))).toEqual(['y', 'y/in', 'zoo']);
    const full = Array.from({ length: 12 }, (_, index) => String(index));
    expect(pushRecentPath(full, 'new')).toEqual([...full.slice(1), 'new']);
    // A path that is already there gives back the same array, not a copy.
    expect(pushRecentPath(full, '3')).toBe(full);
  });
});
