/*
 * Checks the analytics cache: how long an entry counts as fresh, when it is dropped, how loads are
 * shared and what a change of space discards. Time is passed in as plain numbers, so that no test
 * has to wait.
 */
import { expect, test } from 'vitest';
import { emptyUsageBreakdown, emptyUsageOverview, emptyUsageTimeseries } from '../../data/usage_operations';
import { type AnalyticsCacheEntry, analyticsCacheKey, createAnalyticsCache } from './usage_cache';

const records = {
  overview: emptyUsageOverview(),
  series: emptyUsageTimeseries(),
  breakdown: emptyUsageBreakdown(),
};
const entryAt = (ts: number): AnalyticsCacheEntry => ({ ...records, ts, nonce: 0 });

test('keeps an entry for 20 seconds, and an outdated one until twelve others have come', async () => {
  const cache = createAnalyticsCache(() => null);
  const entry = entryAt(1000);
  await cache.start('a', async () => entry);
  // The entry is from 1000, so at 20,999 it is 19,999 ms old and fresh; at 21,000 it has reached
  // the limit, and only peekStale still returns it.
  expect([cache.get('a', 20_999), cache.get('a', 21_000), cache.peekStale('a')]).toEqual([
    entry,
    undefined,
    entry,
  ]);
  // The twelfth of these makes thirteen entries, one above the limit, and "a" is the oldest.
  for (let count = 0; count < 12; count += 1) await cache.start(`other ${count}`, async () => entryAt(2000));
  expect(cache.peekStale('a')).toBeUndefined();
});

test('shares a load, and forgets it when the space changes', async () => {
  const snapshot = { ...records, fromUnixMs: 0, toUnixMs: 1, updatedAtUnixMs: 5 };
  const cache = createAnalyticsCache(() => snapshot);
  cache.trackAnalyticsSpace('first');
  // The first space to be named is no change, so the snapshot still counts.
  expect(cache.usageSnapshotEntry()).toMatchObject({ ts: 5, nonce: -1 });
  let finish = (_entry: AnalyticsCacheEntry) => {};
  const load = cache.start('a', () => new Promise((resolve) => (finish = resolve)));
  expect(cache.start('a', () => Promise.reject(new Error('a second load')))).toBe(load);
  // The load is still running here. Its promise resolves for whoever waits, but its entry must not
  // be recorded for the new space.
  cache.trackAnalyticsSpace('second');
  finish(entryAt(1000));
  await load;
  expect([cache.peekStale('a'), cache.usageSnapshotEntry()]).toEqual([undefined, undefined]);
});

test('tells models apart whose names hold colons', () => {
  // Joined without encoding, the first two would both read "local:7b:x".
  const keys = [
    { providerName: 'local:7b', modelId: 'x' },
    { providerName: 'local', modelId: '7b:x' },
    {},
  ].map((filters) => analyticsCacheKey({ range: 'today', custom: {}, filters }));
  expect(new Set(keys).size).toBe(3);
});
