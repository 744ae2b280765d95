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
      experts: refuse,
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
  const experts = vi
    .fn<SpaceCatalogLoaders['experts']>()
    .mockResolvedValueOnce({ a: { name: 'Ada', duty: '' } })
    .mockRejectedValueOnce(new Error('No daemon'));
  const { cache } = createCache({ experts });
  await Promise.all([cache.loadExperts('s'), cache.loadExperts('s', true)]);
  vi.advanceTimersByTime(15_000);
  await cache.loadExperts('s');
  expect(experts).toHaveBeenCalledTimes(1);
  vi.advanceTimersByTime(1);
  await cache.loadExperts('s');
  expect(experts).toHaveBeenCalledTimes(2);
  expect(cache.getCachedExperts('s')).toEqual({ a: { name: 'Ada', duty: '' } });
});

it('drops the space that was used longest ago, but none that is being read', async () => {
  let answerExperts = () => {};
  const { cache } = createCache({
    experts: () => new Promise((resolve) => (answerExperts = () => resolve({}))),
  });
  for (const space of ['busy', 'b', 'c']) cache.setCachedAssistantSessions(space, []);
  const load = cache.loadExperts('busy');
  await Promise.resolve();
  cache.getCachedAssistantSessions('b');
  cache.setCachedAssistantSessions('d', []);
  expect(Object.keys(cache.spaces.get())).toEqual(['busy', 'b', 'd']);
  answerExperts();
  await load;
  expect(cache.getCachedExperts('busy')).toEqual({});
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
