import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { createSpaceCatalogCache, type SpaceCatalogLoaders } from './space_catalog_cache';

function createCache(loaders: Partial<SpaceCatalogLoaders> = {}) {
  const refuse = async () => {
    throw new Error('No answer');
  };
  const setRendererCatalog = vi.fn();
  const refreshUsageSnapshot = vi.fn(async () => {});
  const cache = createSpaceCatalogCache({
    loaders: {
      capabilities: refuse,
      extensions: refuse,
      assistantSessions: refuse,
      ...loaders,
    },
    setRendererCatalog,
    refreshUsageSnapshot,
  });
  return { cache, setRendererCatalog, refreshUsageSnapshot };
}

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

it('reads a list again when it is old, and keeps it when there is no answer', async () => {
  const bundles = [{ bundleId: 'a' }];
  const extensions = vi
    .fn<SpaceCatalogLoaders['extensions']>()
    .mockResolvedValueOnce({ installed: [], bundles })
    .mockRejectedValueOnce(new Error('No daemon'));
  const { cache } = createCache({ extensions });
  await Promise.all([cache.loadExtensions('s'), cache.loadExtensions('s', true)]);
  vi.advanceTimersByTime(15_000);
  await cache.loadExtensions('s');
  expect(extensions).toHaveBeenCalledTimes(1);
  vi.advanceTimersByTime(1);
  await cache.loadExtensions('s');
  expect(extensions).toHaveBeenCalledTimes(2);
  expect(cache.getCachedExtensions('s')).toEqual({ installed: [], bundles });
});

it('drops the space that was used longest ago, but none that is being read', async () => {
  const none = { installed: [], bundles: [] };
  let answer = () => {};
  const { cache } = createCache({
    extensions: () => new Promise((resolve) => (answer = () => resolve(none))),
  });
  for (const space of ['busy', 'b', 'c']) cache.setCachedAssistantSessions(space, []);
  const load = cache.loadExtensions('busy');
  await Promise.resolve();
  cache.getCachedAssistantSessions('b');
  cache.setCachedAssistantSessions('d', []);
  expect(Object.keys(cache.spaces.get())).toEqual(['busy', 'b', 'd']);
  answer();
  await load;
  expect(cache.getCachedExtensions('busy')).toEqual(none);
});

it('warms up a space in waves', async () => {
  const renderers = [{ id: 'a:b' }];
  const read: string[] = [];
  const { cache, setRendererCatalog, refreshUsageSnapshot } = createCache({
    assistantSessions: async () => {
      read.push('sessions');
      return [];
    },
    capabilities: async () => {
      read.push('capabilities');
      return { renderers };
    },
  });
  const end = cache.prefetchSpaceCatalog('s');
  await vi.advanceTimersByTimeAsync(50);
  expect(read).toEqual(['sessions']);
  await vi.advanceTimersByTimeAsync(100);
  expect(read).toEqual(['sessions', 'capabilities']);
  expect(setRendererCatalog).toHaveBeenLastCalledWith(renderers);
  expect(refreshUsageSnapshot).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(100);
  await end;
  expect(refreshUsageSnapshot).toHaveBeenCalledTimes(1);
});
