import { expect, it, vi } from 'vitest';
import type { ExtensionBundle } from '../../shared/api/extension_records';
import type { SpaceExtensions } from '../stores/space_catalog_cache';
import { createExtensionsStore } from './extensions_store';

function setUp() {
  const cached = new Map<string, SpaceExtensions>();
  const answers: ((bundles: ExtensionBundle[] | Error) => void)[] = [];
  const space = { id: 'one' };
  const address = { hash: '' };
  const listExtensionBundles = vi.fn(
    () =>
      new Promise<ExtensionBundle[]>((resolve, reject) => {
        answers.push((answer) => (answer instanceof Error ? reject(answer) : resolve(answer)));
      }),
  );
  const store = createExtensionsStore({
    cache: {
      getCachedExtensions: (spaceId) => cached.get(spaceId) ?? null,
      setCachedExtensions: (spaceId, lists) => cached.set(spaceId, lists),
      loadExtensions: async () => {},
    },
    getActiveSpaceId: () => space.id,
    listInstalledExtensions: async () => [],
    listExtensionBundles,
    address,
  });
  /** Lets the oldest read end. */
  const answer = async (result: string | Error) => {
    await vi.waitFor(() => expect(answers).not.toHaveLength(0));
    answers.shift()?.(result instanceof Error ? result : [{ bundleId: result }]);
  };
  const shown = () => {
    const { bundles, bundlesLoading, bundlesError } = store.state.get();
    return [bundles.map(({ bundleId }) => bundleId).join(), bundlesLoading, bundlesError];
  };
  return { store, space, address, answer, shown, listExtensionBundles };
}

it('reads once for all who ask, keeps the lists when a reload fails, and reads again after a change', async () => {
  const { store, answer, shown, listExtensionBundles } = setUp();
  const first = Promise.all([store.refreshExtensions(), store.refreshExtensions({ force: true })]);
  expect(shown()).toEqual(['', true, null]);
  await answer('@a.b');
  await first;
  expect(shown()).toEqual(['@a.b', false, null]);

  const failing = store.refreshExtensions({ force: true });
  await answer(new Error('down'));
  await failing;
  expect(shown()).toEqual(['@a.b', false, '插件读取失败：down']);

  store.refreshExtensions({ force: true });
  // Something was installed meanwhile, which the running read may not know of.
  const reloading = store.reloadExtensions();
  await answer('@a.b');
  await answer('@c.d');
  await reloading;
  expect(shown()).toEqual(['@c.d', false, null]);
  expect(listExtensionBundles).toHaveBeenCalledTimes(4);
});

it('shows the lists of the space that is active now', async () => {
  const { store, space, answer, shown } = setUp();
  const left = store.refreshExtensions({ force: true });
  space.id = 'two';
  const entered = store.refreshExtensions({ force: true });
  await answer('@of.one');
  await answer('@of.two');
  await Promise.all([left, entered]);
  expect(shown()).toEqual(['@of.two', false, null]);
});

it.each([
  ['#extensions', 'before', null],
  ['#extensions?tab=installed', 'before', '@a.b'],
  ['#extensions?q=robots', 'robots', '@a.b'],
  ['#extensions?search=%40c.d', '@c.d', '@c.d'],
  ['#extensions?pkg=%40c.d%401', '@c.d@1', '@c.d@1'],
  ['#triggers', 'before', '@a.b'],
])('takes over the address %s', (hash, searchQuery, selectedBundleId) => {
  const { store, address } = setUp();
  store.search('before');
  store.openBundle('@a.b');
  store.adoptAddress();
  address.hash = hash;
  store.adoptAddress();
  expect(store.state.get()).toMatchObject({ searchQuery, selectedBundleId });
});
