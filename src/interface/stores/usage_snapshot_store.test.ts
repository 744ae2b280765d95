/*
 * Checks which span of time counts as the current day, and how seldom the usage is read. The clock
 * is faked and stands still, so a snapshot stays fresh until a test forces a new read.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { removeBridge } from '../data/testing/scripted_bridge';
import { getUsageBreakdown, getUsageOverview, getUsageTimeseries } from '../data/usage_operations';
import { createUsageSnapshotStore, usageDayWindow } from './usage_snapshot_store';

/**
 * Months count from 0, so 4 is May. The time is local, as in usageDayWindow.
 */
const at = (day: number, hour: number) => new Date(2026, 4, day, hour).getTime();

beforeEach(() => {
  vi.useFakeTimers({ now: at(20, 7) });
  removeBridge();
});
afterEach(() => {
  vi.useRealTimers();
});

it.each([
  [3, at(19, 3)],
  [7, at(20, 0)],
])('begins the day of %i o’clock', (hour, fromUnixMs) => {
  expect(usageDayWindow(at(20, hour))).toEqual({ fromUnixMs, toUnixMs: at(21, 0) });
});

it('reads the usage at most every half minute and keeps it through failures', async () => {
  const overview = vi.fn(getUsageOverview);
  const store = createUsageSnapshotStore({
    getUsageOverview: overview,
    getUsageTimeseries,
    getUsageBreakdown,
  });
  // The second call comes while the first is under way and gets the same promise, hence one read.
  const [first, same] = await Promise.all([store.refreshUsageSnapshot(), store.refreshUsageSnapshot()]);
  expect(first).toBe(same);
  expect(first).toMatchObject({ fromUnixMs: at(20, 0), updatedAtUnixMs: at(20, 7) });
  await store.refreshUsageSnapshot();
  expect(overview).toHaveBeenCalledTimes(1);
  overview.mockRejectedValue(new Error('No daemon'));
  expect(await store.refreshUsageSnapshot(true)).toBe(first);
  expect(overview).toHaveBeenCalledTimes(2);
});
