import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { JsonList } from './json_list';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'list-'));
});
afterEach(() => rmSync(folder, { recursive: true, force: true }));

it('does nothing that it can’t write down, now or with the next change', () => {
  const path = join(folder, 'list.json');
  const open = () =>
    new JsonList<{ id: string }>(path, { noun: { zh: 'Item', en: 'Item' }, idOf: ({ id }) => id });
  const list = open();
  for (const id of ['a', 'b']) list.put({ id });
  rmSync(path);
  mkdirSync(join(path, 'in the way'), { recursive: true });
  expect(() => list.removeWhere(({ id }) => id === 'a')).toThrow();
  expect(() => list.put({ id: 'c' })).toThrow();
  rmSync(path, { recursive: true });
  list.put({ id: 'd' });
  expect(list.items).toEqual([{ id: 'a' }, { id: 'b' }, { id: 'd' }]);
  expect(open().items).toEqual(list.items);
});
