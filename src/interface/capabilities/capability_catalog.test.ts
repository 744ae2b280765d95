import { expect, it, vi } from 'vitest';
import type { SpaceCapabilitiesAnswer } from '../../shared/api/capability_records';
import type { ProviderRecord } from '../../shared/api/provider_records';
import { createSpaceCatalogCache } from '../stores/space_catalog_cache';
import { createCapabilityCatalog } from './capability_catalog';

function setUp() {
  const space = { id: 'one' };
  const answers: ((answer: SpaceCapabilitiesAnswer) => void)[] = [];
  const cache = createSpaceCatalogCache({
    loaders: {
      assistantSessions: async () => [],
      capabilities: async () => ({}),
      extensions: async () => ({ installed: [], bundles: [] }),
    },
    setRendererCatalog() {},
    refreshUsageSnapshot: async () => {},
  });
  const getSpaceCapabilities = vi.fn(
    () => new Promise<SpaceCapabilitiesAnswer>((resolve) => answers.push(resolve)),
  );
  const getProviderDetails = vi.fn(async (): Promise<ProviderRecord[]> => []);
  const catalog = createCapabilityCatalog({
    ...{ cache, getSpaceCapabilities, getProviderDetails },
    getActiveSpaceId: () => space.id,
    listProviderDrivers: async () => [{ id: 'fallback' }],
    publishDrivers() {},
    publishProviders() {},
  });
  const answer = async (name: string | null) => {
    await vi.waitFor(() => expect(answers).not.toHaveLength(0));
    answers.shift()?.({
      snapshot: name === null ? null : { tools: [{ name }], providerDrivers: [{ id: name }] },
    });
  };
  const shown = () => {
    const { snapshot, drivers, isLoading, loadError } = catalog.state.get();
    return [snapshot?.tools?.[0]?.name, drivers[0]?.id, isLoading, loadError !== null];
  };
  return { catalog, space, answer, shown, getSpaceCapabilities };
}

it('joins a running load, reads anew after it, and keeps what it knows when that fails', async () => {
  const { catalog, answer, shown, getSpaceCapabilities } = setUp();
  const loads = Promise.all([catalog.load(), catalog.load(), catalog.load({ fresh: true })]);
  await answer('first');
  await answer(null);
  await loads;
  expect(getSpaceCapabilities).toHaveBeenCalledTimes(2);
  expect(shown()).toEqual(['first', 'first', false, true]);
});

it('shows the space that is active now, at once when it is known', async () => {
  const { catalog, space, answer, shown } = setUp();
  const left = catalog.load();
  space.id = 'two';
  const entered = catalog.load();
  await answer('of one');
  await left;
  expect(shown()).toEqual([undefined, undefined, true, false]);
  await answer('of two');
  await entered;
  space.id = 'one';
  const back = catalog.load();
  space.id = 'two';
  const again = catalog.load();
  expect(shown()).toEqual(['of two', 'of two', true, false]);
  await answer('of one');
  await answer('of two, later');
  await Promise.all([back, again]);
  expect(shown()).toEqual(['of two, later', 'of two, later', false, false]);
});
