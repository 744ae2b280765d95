/*
 * Checks the limits on what pages may ask and open, with the storage in memory and real timers.
 * Two wishes objects over one storage act as two pages of the same extension.
 */
import { expect, it, vi } from 'vitest';
import { createMemoryPageStorage } from '../../stores/testing/memory_storage';
import { createPageWishes } from './page_wishes';

it('asks nothing after a no and opens one thing, for all pages of an extension, until the user does something there', async () => {
  const storage = createMemoryPageStorage();
  const wishes = createPageWishes(storage, '@a.b');
  const openedPage = createPageWishes(storage, '@a.b');
  const question = vi.fn(async () => false);

  expect([await wishes.open(), await openedPage.open()]).toEqual([true, false]);
  // The first question gets a no, which is stored; the other page is then refused without its
  // question being called, hence one call.
  expect([await openedPage.ask(question), await wishes.ask(question), question.mock.calls.length]).toEqual([
    false,
    false,
    1,
  ]);
  // The press that leads to a wish may be heard of later than the wish.
  setTimeout(wishes.renew, 20);
  // The renewal after 20 ms falls within the wait of 300 ms, so the second look finds the refusal
  // gone.
  expect([await wishes.open(), await wishes.ask(async () => true)]).toEqual([true, true]);
});

it('asks one thing at a time, also when the user has done something in the page meanwhile', async () => {
  const wishes = createPageWishes(createMemoryPageStorage(), '@a.b');
  let answer = (_isWanted: boolean): void => {};
  const first = wishes.ask(
    () =>
      new Promise((resolve) => {
        answer = resolve;
      }),
  );
  // One microtask lets the first ask pass its look at the storage and call its question. The
  // renewal then clears the storage, but not the flag that a question is open.
  await Promise.resolve();
  wishes.renew();
  const other = vi.fn(async () => true);
  expect([await wishes.ask(other), other.mock.calls.length]).toEqual([false, 0]);
  answer(true);
  expect([await first, await wishes.ask(other)]).toEqual([true, true]);
});
