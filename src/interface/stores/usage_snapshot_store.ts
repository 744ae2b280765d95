import { atom, readonlyType } from 'nanostores';
import type {
  UsageBreakdown,
  UsageOverview,
  UsageQuery,
  UsageTimeseries,
} from '../../shared/api/usage_records';
import { DAY_MS, HOUR_MS } from '../../shared/durations';
import { getUsageBreakdown, getUsageOverview, getUsageTimeseries } from '../data/usage_operations';

const LIFETIME_MS = 30_000;
/** So early in the day the night before still belongs to what the user wants to see. */
const EARLY_MS = 6 * HOUR_MS;

export type UsageWindow = Required<Pick<UsageQuery, 'fromUnixMs' | 'toUnixMs'>>;

export interface UsageSnapshot extends UsageWindow {
  overview: UsageOverview;
  series: UsageTimeseries;
  breakdown: UsageBreakdown;
  updatedAtUnixMs: number;
}

interface UsageClient {
  getUsageOverview(query: UsageQuery): Promise<UsageOverview>;
  getUsageTimeseries(query: UsageQuery): Promise<UsageTimeseries>;
  getUsageBreakdown(query: UsageQuery): Promise<UsageBreakdown>;
}

/** The day around a time, in the computer's time zone. */
export function usageDayWindow(unixMs: number): UsageWindow {
  const midnight = new Date(unixMs).setHours(0, 0, 0, 0);
  const isEarly = unixMs - midnight < EARLY_MS;
  // A day on which the clocks are set back is longer.
  const toUnixMs = Math.max(unixMs, midnight + DAY_MS);
  return { fromUnixMs: isEarly ? unixMs - DAY_MS : midnight, toUnixMs };
}

/** The usage of the current day. */
export function createUsageSnapshotStore(client: UsageClient) {
  const snapshot = atom<UsageSnapshot | null>(null);
  let refresh: Promise<UsageSnapshot | null> | null = null;

  async function read(): Promise<UsageSnapshot | null> {
    const period = usageDayWindow(Date.now());
    try {
      const [overview, series, breakdown] = await Promise.all([
        client.getUsageOverview(period),
        client.getUsageTimeseries(period),
        client.getUsageBreakdown(period),
      ]);
      snapshot.set({ overview, series, breakdown, ...period, updatedAtUnixMs: Date.now() });
    } catch {
      // The figures of a moment ago are better than none.
    }
    return snapshot.get();
  }

  return {
    usageSnapshotStore: readonlyType(snapshot),
    getUsageSnapshot: () => snapshot.get(),
    setUsageSnapshot: (next: UsageSnapshot | null) => snapshot.set(next),

    async refreshUsageSnapshot(force = false): Promise<UsageSnapshot | null> {
      const known = snapshot.get();
      if (!force && known && Date.now() - known.updatedAtUnixMs < LIFETIME_MS) return known;
      refresh ??= read().finally(() => {
        refresh = null;
      });
      return refresh;
    },
  };
}

export const { usageSnapshotStore, getUsageSnapshot, setUsageSnapshot, refreshUsageSnapshot } =
  createUsageSnapshotStore({ getUsageOverview, getUsageTimeseries, getUsageBreakdown });
