/*
 * Tests the extensions store with reads worked by hand: the catalogue answers only when a test
 * says so, the installed list comes back empty, and the address is a plain object. One test
 * follows the lists and their loading and error flags through reloads, the other checks what
 * different addresses change.
 */
import { expect, it, vi } from 'vitest';
import type { ExtensionBundle, InstalledExtensionDto } from '../../shared/api/extension_records';
import { activeSpaceRead } from '../stores/active_space_read';
import { createLiveRead } from '../stores/live_read';
import { createExtensionsStore } from './extensions_store';

function setUp() {
  const answers: ((bundles: ExtensionBundle[] | Promise<never>) => void)[] = [];
  const address = { hash: '' };
  const what = { zh: '插件', en: 'the extensions' };
  const installed = createLiveRead<InstalledExtensionDto[]>(what, async () => [], []);
  const catalogue = createLiveRead(
    what,
    () => new Promise<readonly ExtensionBundle[]>((resolve) => answers.push(resolve)),
    [],
  );
  const store = createExtensionsStore(
    installed,
    activeSpaceRead(() => catalogue),
    address,
  );
  /** Lets the oldest read end. */
  const answer = async (result: string | Error) => {
    await vi.waitFor(() => expect(answers).not.toHaveLength(0));
    answers.shift()?.(result instanceof Error ? Promise.reject(result) : [{ bundleId: result }]);
  };
  const shown = () => {
    const { bundles, areListsRead, bundlesLoading, bundlesError } = store.state.get();
    return [bundles.map(({ bundleId }) => bundleId).join(), areListsRead, bundlesLoading, bundlesError];
  };
  return { store, address, answer, shown };
}

it('keeps the lists when a reload fails, and reads again what may not know of a change', async () => {
  const { store, answer, shown } = setUp();
  // A listener keeps the computed state mounted, and with it the live reads beneath, for the whole
  // test.
  store.state.listen(() => {});
  expect(shown()).toEqual(['', false, true, null]);
  await answer('@a.b');
  await vi.waitFor(() => expect(shown()).toEqual(['@a.b', true, false, null]));

  const failing = store.reloadExtensions();
  await answer(new Error('down'));
  await failing;
  expect(shown()).toEqual(['@a.b', true, false, '插件读取失败：down']);

  const refreshing = store.reloadExtensions();
  // Something was installed meanwhile.
  const reloading = store.reloadExtensions();
  expect(shown()).toEqual(['@a.b', true, true, null]);
  await answer('@a.b');
  await answer('@c.d');
  await Promise.all([refreshing, reloading]);
  expect(shown()).toEqual(['@c.d', true, false, null]);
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
