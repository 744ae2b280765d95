/*
 * Runs the prefetch on a fake clock against a scripted bridge that notes which lists are asked
 * for, and in what order. The second test goes straight to perSpace and follows which spaces it
 * lets go.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { scriptBridge } from '../data/testing/scripted_bridge';
import { otherWindows } from '../data/window_channel';
import { createLiveRead } from './live_read';
import { getRendererCatalog } from './renderer_catalog';
import { prefetchSpaceCatalog } from './space_catalog_cache';
import { perSpace } from './space_lists';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

it('warms up a space in waves, and follows the renderers that messages need', async () => {
  const read: string[] = [];
  const note =
    <Answer>(name: string, answer: () => Answer) =>
    async () => {
      read.push(name);
      return answer();
    };
  // The first answer has no snapshot, which makes that reading fail; a later reading brings a:b,
  // and the one after the other window's news c:d.
  const snapshots = [null, { renderers: [{ id: 'a:b' }] }, { renderers: [{ id: 'c:d' }] }];
  scriptBridge({
    listTeams: note('teams', () => []),
    listAgents: note('agents', () => []),
    getSpaceCapabilities: note('capabilities', () => ({ snapshot: snapshots.shift() ?? null })),
  });
  const end = prefetchSpaceCatalog('s');
  // 50 ms fall short of the 60 ms pause after the first wave; the next 200 ms cover its rest and
  // the pause of 120 ms.
  await vi.advanceTimersByTimeAsync(50);
  expect(read).toEqual(['teams', 'agents']);
  await vi.advanceTimersByTimeAsync(200);
  await end;
  expect(read.slice(2)).toEqual(['capabilities']);
  expect(getRendererCatalog()).toEqual([]);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(read.slice(2)).toEqual(['capabilities', 'capabilities']);
  expect(getRendererCatalog()).toMatchObject([{ id: 'a:b' }]);
  // Another window has installed an extension in place of the other.
  otherWindows.dispatchEvent(new MessageEvent('message', { data: { kind: 'change' } }));
  await vi.advanceTimersByTimeAsync(0);
  expect(getRendererCatalog()).toMatchObject([{ id: 'c:d' }]);
});

it('keeps what is known of the last three spaces, and of those that somebody looks at', () => {
  const namesOf = perSpace(() => createLiveRead({ zh: '名称', en: 'the names' }, async () => ['read'], []));
  namesOf('shown').known.listen(() => {});
  for (const space of ['shown', 'a', 'b', 'c', 'd']) namesOf(space).set([space]);
  // Adding c has dropped a, and adding d has dropped b, while shown stays because of its listener.
  // The space a is asked for last, since making it anew drops c in turn.
  const known = ['shown', 'c', 'd', 'a'].map((space) => namesOf(space).known.get().value);
  expect(known).toEqual([['shown'], ['c'], ['d'], null]);
});
