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
      teams: refuse,
      experts: refuse,
      agents: refuse,
      capabilities: refuse,
      extensions: refuse,
      assistantSessions: refuse,
      providers: refuse,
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
  let answerTeams = () => {};
  const { cache } = createCache({
    teams: () => new Promise((resolve) => (answerTeams = () => resolve([]))),
  });
  for (const space of ['busy', 'b', 'c']) cache.setCachedProviders(space, []);
  const load = cache.loadTeams('busy');
  await Promise.resolve();
  cache.getCachedProviders('b');
  cache.setCachedProviders('d', []);
  expect(Object.keys(cache.spaces.get())).toEqual(['busy', 'b', 'd']);
  answerTeams();
  await load;
  expect(cache.getCachedTeams('busy')).toEqual([]);
});

it('drops a list of project groups that became old while it was read', async () => {
  const answers: ((id: string) => void)[] = [];
  const { cache } = createCache({
    teams: () => new Promise((resolve) => answers.push((id) => resolve([{ id }]))),
  });
  cache.setCachedTeams('s', [{ id: 'old' }]);
  const early = cache.loadTeams('s', true);
  await Promise.resolve();
  cache.invalidateCachedTeams();
  const late = cache.loadTeams('s');
  await Promise.resolve();
  answers[0]?.('stale');
  await early;
  expect(cache.getCachedTeams('s')).toEqual([{ id: 'old' }]);
  answers[1]?.('new');
  await late;
  expect(cache.getCachedTeams('s')).toEqual([{ id: 'new' }]);
});

it('warms up a space in waves', async () => {
  const renderers = [{ id: 'a:b' }];
  const read: string[] = [];
  const { cache, setRendererCatalog, refreshUsageSnapshot } = createCache({
    agents: async () => {
      read.push('agents');
      return [];
    },
    capabilities: async () => {
      read.push('capabilities');
      return { renderers };
    },
  });
  const end = cache.prefetchSpaceCatalog('s');
  await vi.advanceTimersByTimeAsync(50);
  expect(read).toEqual(['agents']);
  await vi.advanceTimersByTimeAsync(100);
  expect(read).toEqual(['agents', 'capabilities']);
  expect(setRendererCatalog).toHaveBeenLastCalledWith(renderers);
  expect(refreshUsageSnapshot).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(100);
  await end;
  expect(refreshUsageSnapshot).toHaveBeenCalledTimes(1);
});
