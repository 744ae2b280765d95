/*
 * Follows unsaved texts through several windows that share one storage. Each window gets its own
 * instance and id, and texts reach the storage only when a timer runs, the page goes or something
 * reads or forgets them. That is why most tests move fake timers on before they look at the
 * storage.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { createMemoryPageStorage } from './testing/memory_storage';
import { createTestWindows } from './testing/test_windows';
import { createUnsavedTexts } from './unsaved_texts';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

it('keeps what one window has unsent when another one saves, and leaves it to the next when it is closed', () => {
  const storage = createMemoryPageStorage({ 'tessarin.unsaved.memory': '"of an earlier version"' });
  const windows = createTestWindows();
  const open = (id: string) => createUnsavedTexts(storage, windows.open(id), new EventTarget());
  const [one, other] = [open('a'), open('b')];
  // Reading takes over a text that no open window owns: the first window moves it under its own
  // key, so the second finds nothing left.
  expect([one.read('memory'), other.read('memory')]).toEqual(['of an earlier version', undefined]);
  one.keep('memory', { id: 'm1', text: 'mine' });
  other.keep('memory', { text: 'mine, too' });
  vi.runAllTimers();
  // Null removes only this window's text. The one of window a has to survive for the window that
  // opens later.
  other.keep('memory', null);
  vi.runAllTimers();
  for (const id of ['a', 'b']) windows.close(id);
  const next = open('c');
  expect(next.read('memory')).toEqual({ id: 'm1', text: 'mine' });
  next.keep('memory', null);
  vi.runAllTimers();
  expect(storage.all()).toEqual({});
});

it('writes a text down every half second, and when the page goes', () => {
  const storage = createMemoryPageStorage();
  const write = vi.spyOn(storage, 'write');
  const page = new EventTarget();
  const texts = createUnsavedTexts(storage, createTestWindows().open('a'), page);
  // The first keep starts a timer of 500 ms and later ones don't restart it. Twenty keeps at 100
  // ms each take 2000 ms, so writes fall at 500, 1000, 1500 and 2000: four in all.
  for (let length = 1; length <= 20; length += 1) {
    texts.keep('duties', 'x'.repeat(length));
    vi.advanceTimersByTime(100);
  }
  expect(write).toHaveBeenCalledTimes(4);
  texts.keep('duties', 'the end');
  // No timer moves on here, so the text can only have been written by the event.
  page.dispatchEvent(new Event('pagehide'));
  expect(storage.all()).toEqual({ 'tessarin.unsaved.duties@a': '"the end"' });
});

it('forgets what was typed for a deleted group in any window, and nothing else', () => {
  const storage = createMemoryPageStorage({
    'tessarin.unsaved.knowledge:team_1:doc_1@closed': '"old"',
    'tessarin.unsaved.duties:team_10@closed': '"of another group"',
  });
  const texts = createUnsavedTexts(storage, createTestWindows().open('a'), new EventTarget());
  texts.keep('duties:team_1', 'new');
  // The text typed just before is still waiting. It is written first and then removed with the
  // rest; otherwise the timer would bring it back. Names are compared part by part between colons,
  // so team_10 doesn't count as team_1.
  texts.forget('team_1');
  vi.runAllTimers();
  expect(storage.all()).toEqual({ 'tessarin.unsaved.duties:team_10@closed': '"of another group"' });
});

it('gives the parts of a form from one window, not from several', () => {
  const kept = { 'base@a': '1', 'base@b': '2', 'typed@a': '"for 1"' };
  const entries = Object.entries(kept).map(([name, text]) => [`tessarin.unsaved.${name}`, text]);
  const storage = createMemoryPageStorage(Object.fromEntries(entries));
  const texts = createUnsavedTexts(storage, createTestWindows().open('c'), new EventTarget());
  // The last text found of a closed window settles the owner, here a. Taking b would give 2 and no
  // typed text.
  expect(texts.readAll('base', 'typed')).toEqual([1, 'for 1']);
});
