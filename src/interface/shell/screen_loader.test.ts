/*
 * Runs the screen loader together with the page reload, with only the page's file, the served
 * index and the reload itself faked. A failed load goes from the loader through onFileMissing to
 * the reload, which waits for the index and leaves a mark in the storage. Handing one storage to
 * several openPage calls stands for a window that has been reloaded.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { createMemoryPageStorage, lockedStorage } from '../stores/testing/memory_storage';
import { areas, type PageLoader } from './areas';
import { createPageReload } from './page_reload';
import { createScreenLoader } from './screen_loader';

/**
 * Imitates a browser's error for a module that can't be fetched. A plain Error, as in the last
 * test, doesn't lead to a reload.
 */
const missing: PageLoader = () =>
  Promise.reject(new TypeError('Failed to fetch dynamically imported module: triggers.js'));
const Page = () => null;

/** One life of the page, in which the given loader brings the triggers. */
function openPage(
  load: PageLoader,
  { storage = createMemoryPageStorage(), build = 'a', isServed = true } = {},
) {
  const reload = vi.fn();
  const reloadWhenIndexServed = createPageReload({
    storage,
    build,
    address: 'file:///index.html',
    // Makes a new Response for each call, as a body can be read only once.
    fetch: async () => (isServed ? new Response('<!DOCTYPE html><html>') : Promise.reject(new Error('gone'))),
    reload,
  });
  const { screen, show } = createScreenLoader({
    screens: { ...areas.screens, fetched: { ...areas.screens.fetched, triggers: load } },
    onFileMissing: (routeId) => {
      // Asked after the wait for the index, so a user who has gone on to another route isn't
      // interrupted by a reload.
      reloadWhenIndexServed(routeId, () => screen.get().routeId === routeId);
    },
  });
  return { screen, show, reload };
}

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, 'warn').mockReturnValue();
});
afterEach(() => vi.useRealTimers());

it('fetches a page once and drops an answer that comes too late', async () => {
  const load = vi.fn(async () => ({ default: Page }));
  const { screen, show } = openPage(load);
  show('triggers');
  expect(screen.get()).toEqual({ status: 'loading', routeId: 'triggers' });
  // The triggers arrive while 'squad' is on show. They must not replace it, but they are kept: the
  // later show('triggers') is ready at once and loads nothing.
  show('squad');
  await vi.runAllTimersAsync();
  expect(screen.get()).toEqual({ status: 'absent', routeId: 'squad' });
  show('triggers');
  expect(screen.get()).toEqual({ status: 'ready', routeId: 'triggers', Page });
  expect(load).toHaveBeenCalledOnce();
});

it('reloads for a missing file once, and then leaves the failure on the screen', async () => {
  const storage = createMemoryPageStorage();
  const reloads = [];
  // The second life finds the mark of its own build 'a' and stays with the failure. For 'b' the
  // stored 'a' no longer matches, so it may reload once more.
  for (const build of ['a', 'a', 'b']) {
    const { screen, show, reload } = openPage(missing, { storage, build });
    show('triggers');
    await vi.runAllTimersAsync();
    expect(screen.get()).toMatchObject({ status: 'failed', message: expect.stringContaining('triggers.js') });
    reloads.push(reload.mock.calls.length);
  }
  expect(reloads).toEqual([1, 0, 1]);
});

it('waits for the application’s files, but not for ever', async () => {
  const { show, reload } = openPage(missing, { isServed: false });
  show('triggers');
  // The index is looked for every 400 ms for up to 5000 ms. Counted from the start of the wait,
  // the look at 4800 is the last, and at 5200 the loop ends and the page reloads although nothing
  // was served.
  await vi.advanceTimersByTimeAsync(4900);
  expect(reload).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(400);
  expect(reload).toHaveBeenCalledOnce();
});

// The second case has a storage that doesn't keep the mark. The reload depends on reading it back,
// since otherwise each new life of the page would reload again.
it.each<[string, PageLoader, Parameters<typeof openPage>[1]?]>([
  ['other failures', () => Promise.reject(new Error('x is not a function'))],
  ['a page that cannot remember its reload', missing, { storage: { ...lockedStorage, all: () => ({}) } }],
])('never reloads for %s', async (_, load, options) => {
  const { show, reload } = openPage(load, options);
  show('triggers');
  await vi.runAllTimersAsync();
  expect(reload).not.toHaveBeenCalled();
});
