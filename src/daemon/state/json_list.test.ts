/*
 * Checks `JsonList` on real files in a temporary folder: that memory and disk agree after failed
 * writes, and that changes found beside a document give way to what was done to it meanwhile.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { JsonList } from './json_list';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'list-'));
});
afterEach(() => rmSync(folder, { recursive: true, force: true }));

interface Item {
  id: string;
  text?: string;
}
const open = (path: string) =>
  new JsonList<Item>(path, { noun: { zh: 'Item', en: 'Item' }, idOf: ({ id }) => id });

it('does nothing that it can’t write down, now or with the next change', () => {
  const path = join(folder, 'list.json');
  const list = open(path);
  for (const id of ['a', 'b']) list.put({ id });
  rmSync(path);
  // A folder in the document's place makes both changes fail. Had the removal stayed in memory,
  // 'd' would be saved without 'a'.
  mkdirSync(join(path, 'in the way'), { recursive: true });
  expect(() => list.removeWhere(({ id }) => id === 'a')).toThrow();
  expect(() => list.put({ id: 'c' })).toThrow();
  rmSync(path, { recursive: true });
  list.put({ id: 'd' });
  expect(list.items).toEqual([{ id: 'a' }, { id: 'b' }, { id: 'd' }]);
  expect(open(path).items).toEqual(list.items);
});

it('leaves what an earlier version has changed and deleted since, and keeps all else', () => {
  const path = join(folder, 'list.json');
  const write = (items: readonly Item[]) => writeFileSync(path, JSON.stringify(items));
  const long = { id: 'long', text: 'x'.repeat(20_000) };
  const ids = ['same', 'edited', 'deleted'];
  write([long, ...ids.map((id) => ({ id }))]);
  const list = open(path);
  // The list is long, so both rounds stay beside the document. Each put carries a digest of the
  // record it replaces: 'newer' that of 'new'.
  for (const text of ['new', 'newer']) list.putAll([...ids, 'added'].map((id) => ({ id, text })));

  // An earlier version reads the document, and knows nothing of the changes beside it.
  write([long, { id: 'same' }, { id: 'edited', text: 'earlier' }]);
  // 'same' still fits its digest and takes both puts. 'edited' and 'deleted' don't fit the first,
  // so nor the second. 'added' was expected to be absent, and is.
  expect(open(path).items).toEqual([
    long,
    { id: 'same', text: 'newer' },
    { id: 'edited', text: 'earlier' },
    { id: 'added', text: 'newer' },
  ]);
});
