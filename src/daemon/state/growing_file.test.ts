/*
 * Runs `GrowingFile` against real files in a fresh temporary folder for each test. The tests
 * change a list of words, then damage, replace or cut the document or the changes beside it, and
 * open both anew to see what a restart would find. A long first word makes later changes go to the
 * changes file. The files waiting to be tidied and the listener for replacements belong to the
 * modules, so they outlast a single test.
 */
import { createHash } from 'node:crypto';
import fs, {
  existsSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  truncateSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { syncBuiltinESMExports } from 'node:module';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { isRecord } from '../../shared/api/json_record';
import { GrowingFile, tidyDueFile, tidyGrowingFiles } from './growing_file';
import { onReplacement } from './json_file';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'growing-'));
});
afterEach(() => rmSync(folder, { recursive: true, force: true }));

interface Addition {
  added: string;
}

/**
 * Longer than the 16,384 characters up to which a document is written whole with each change. With
 * a short word here no changes file would come into being.
 */
const long = 'x'.repeat(20_000);
const pathOf = (name: string) => join(folder, name);
/**
 * Without `onDamaged`, opening throws when the document or its changes are damaged.
 */
const open = (onDamaged?: () => void) =>
  new GrowingFile<readonly string[], Addition>(pathOf('words.json'), {
    isValue: (value): value is string[] => Array.isArray(value),
    createFirst: () => [],
    isChange: (value): value is Addition => isRecord(value) && typeof value.added === 'string',
    apply: (words, changes) => [...words, ...changes.map(({ added }) => added)],
    isRemoval: ({ added }) => added === 'removal',
    onDamaged,
  });

test('writes what is added to a long document, and loses no more than a torn last line', () => {
  const file = open();
  // The first change finds an empty, short document and is written into it; the other three become
  // lines beside it.
  for (const added of [long, 'one', 'two', '三']) file.change({ added });
  const document = readFileSync(pathOf('words.json'), 'utf8');
  const changes = readFileSync(pathOf('words.changes.jsonl'));
  expect(JSON.parse(document)).toEqual([long]);
  expect(changes.toString()).toBe('{"added":"one"}\n{"added":"two"}\n{"added":"三"}\n');
  // The search starts at the last byte but one, so it skips the final line break and finds the one
  // before the last line.
  const lastLine = changes.lastIndexOf('\n', -2) + 1;
  // Cuts off one byte more each time, also in the middle of the three bytes of '三'. The line
  // counts only with its line break: without that one byte it is lost already.
  for (let left = changes.length; left >= lastLine; left -= 1) {
    writeFileSync(pathOf('words.changes.jsonl'), changes);
    truncateSync(pathOf('words.changes.jsonl'), left);
    const kept = [long, 'one', 'two', ...(left === changes.length ? ['三'] : [])];
    const next = open();
    expect(next.value).toEqual(kept);
    next.change({ added: 'four' });
    expect(open().value).toEqual([...kept, 'four']);
  }
});

test('makes no change twice when it ends between the document and the removal of its changes', () => {
  const file = open();
  for (const added of [long, 'one']) file.change({ added });
  const changes = readFileSync(pathOf('words.changes.jsonl'), 'utf8');
  // Works 'one' into the document and removes the changes file.
  tidyGrowingFiles(1000);
  const document = readFileSync(pathOf('words.json'), 'utf8');
  expect([JSON.parse(document), existsSync(pathOf('words.changes.jsonl'))]).toEqual([[long, 'one'], false]);
  const becomes = createHash('sha256').update(document).digest('hex');
  const leftBehind = `${changes}${JSON.stringify({ becomes })}\n`;
  // The last line holds the hash of the document as it now stands, so opening drops the changes.
  // Applied again, they would give 'one' twice.
  writeFileSync(pathOf('words.changes.jsonl'), leftBehind);
  expect(open().value).toEqual([long, 'one']);
  // The end came before the document was there.
  writeFileSync(pathOf('words.json'), JSON.stringify([long]));
  // Now the hash doesn't fit the document, so 'one' is applied. The line with `becomes` has no
  // `added` and is left out by `isChange`.
  writeFileSync(pathOf('words.changes.jsonl'), leftBehind);
  expect(open().value).toEqual([long, 'one']);
});

test.each([['words.json'], ['words.changes.jsonl'], ['words.json', 'words.changes.jsonl']])(
  'goes on with what it has in memory, and keeps what others have put in the place of %s %s',
  (...names) => {
    const told: string[] = [];
    onReplacement((keptAs) => told.push(keptAs));
    const file = open();
    for (const added of [long, 'one', '二']) file.change({ added });
    // As cloud folders and backups do.
    for (const name of ['words.json', 'words.changes.jsonl']) utimesSync(pathOf(name), 1, 1);
    // The new times alone don't count as a replacement, because the checksums still fit. So
    // 'three' is added as a line.
    file.change({ added: 'three' });
    expect([told, readFileSync(pathOf('words.changes.jsonl'), 'utf8').split('\n')]).toEqual([
      [],
      ['{"added":"one"}', '{"added":"二"}', '{"added":"three"}', ''],
    ]);

    const other = '[]\n';
    for (const name of names) writeFileSync(pathOf(name), other);
    // 'four' meets the foreign content: that is set aside and the whole list is written from
    // memory. 'five' is then an ordinary line again.
    for (const added of ['four', 'five']) file.change({ added });
    expect(open().value).toEqual([long, 'one', '二', 'three', 'four', 'five']);
    // One message for one replacement, even if both files were replaced; the document's path goes
    // before that of the changes.
    expect(told).toEqual([pathOf(`${names[0]}.set-aside`)]);
    for (const name of names) expect(readFileSync(pathOf(`${name}.set-aside`), 'utf8')).toBe(other);
  },
);

test('what a full disk leaves of a first change counts as nobody else’s', () => {
  const told: string[] = [];
  onReplacement((keptAs) => told.push(keptAs));
  const file = open();
  file.change({ added: long });
  const writeSync = vi.spyOn(fs, 'writeSync').mockImplementation(() => {
    throw new Error('ENOSPC');
  });
  // Carries the spy over to modules that import `writeSync` by name; the second call below takes
  // it back there.
  syncBuiltinESMExports();
  // The error comes before the new value is taken over, so 'one' is missing in memory as well as
  // on the disk.
  expect(() => file.change({ added: 'one' })).toThrow('ENOSPC');
  writeSync.mockRestore();
  syncBuiltinESMExports();
  file.change({ added: 'two' });
  expect([told, open().value]).toEqual([[], [long, 'two']]);
});

test('names changes that are damaged, or goes on with the others where it can', () => {
  const file = open();
  for (const added of [long, 'one', 'two', 'three']) file.change({ added });
  const changes = readFileSync(pathOf('words.changes.jsonl'), 'utf8').replace(
    '{"added":"two"}',
    '{"added":"tw',
  );
  writeFileSync(pathOf('words.changes.jsonl'), changes);
  // A broken line in the middle isn't a torn end, so it counts as damage.
  expect(() => open()).toThrow(`${pathOf('words.changes.jsonl')} is damaged`);
  expect(open(() => {}).value).toEqual([long, 'one', 'three']);
  // Opening with a handler has already written the remaining words into the document, so this one
  // needs no handler.
  expect(open().value).toEqual([long, 'one', 'three']);
});

test('what was removed is soon gone from the document, and an earlier version lacks no more than an hour', () => {
  // Only `performance` is faked, the clock by which files become due.
  vi.useFakeTimers({ toFake: ['performance'] });
  const file = open();
  file.change({ added: long });
  // Moves the clock on from where the last call left it. Each `tidyDueFile` takes one due file at
  // most, hence the repeats.
  const isTidyAfter = (seconds: number) => {
    vi.advanceTimersByTime(seconds * 1000);
    // Those of other tests may come first.
    for (let count = 0; count < 10; count += 1) tidyDueFile();
    return !existsSync(pathOf('words.changes.jsonl'));
  };
  file.change({ added: 'one' });
  // An hour is 3600 seconds: 3500 are too few, 3601 in all are enough.
  expect([isTidyAfter(3500), isTidyAfter(101)]).toEqual([false, true]);
  file.change({ added: 'two' });
  // Brings the due time forward from an hour to ten seconds, for 'two' as well: after 9 seconds
  // nothing happens, after 11 both are in the document.
  file.change({ added: 'removal' });
  expect([isTidyAfter(9), isTidyAfter(2)]).toEqual([false, true]);
  expect(JSON.parse(readFileSync(pathOf('words.json'), 'utf8'))).toEqual([long, 'one', 'two', 'removal']);
  vi.useRealTimers();
});
