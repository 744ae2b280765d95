import { expect, it } from 'vitest';
import { createMemoryPageStorage } from './testing/memory_storage';
import { createTestWindows } from './testing/test_windows';
import { createUnsavedTexts } from './unsaved_texts';

it('keeps what one window has unsaved when another one saves, but not what that has finished', () => {
  const storage = createMemoryPageStorage({ 'tessarin.unsaved.memory': '"of an earlier version"' });
  const windows = createTestWindows();
  const open = (id: string) => createUnsavedTexts(storage, windows.open(id));
  const [one, other] = [open('a'), open('b')];
  expect([one.read('memory'), other.read('memory')]).toEqual(['of an earlier version', undefined]);
  one.keep('memory', { id: 'm1', text: 'mine' });
  one.keep('duties', { text: 'Be kind' });
  for (const name of ['memory', 'duties']) other.keep(name, { text: 'Be kind, and brief' });
  for (const name of ['memory', 'duties']) other.keep(name, null);
  for (const id of ['a', 'b']) windows.close(id);
  const next = open('c');
  expect([next.read('memory'), next.read('duties')]).toEqual([{ id: 'm1', text: 'mine' }, undefined]);
  next.keep('memory', null);
  expect(storage.all()).toEqual({});
});
