import type { UsageBreakdown, UsageOverview, UsageTimeseries } from '../../../shared/api/usage_records';
import { getUsageSnapshot, type UsageSnapshot, type UsageWindow } from '../../stores/usage_snapshot_store';
import type { RangePreset } from './time_ranges';

const LIFETIME_MS = 20_000;
const KEPT_QUERIES = 12;

export interface UsageRecords {
  overview: UsageOverview;
  series: UsageTimeseries;
  breakdown: UsageBreakdown;
}

export interface AnalyticsCacheEntry extends UsageRecords {
  /** When the load finished. */
  ts: number;
  /** The refresh that the load belongs to. */
  nonce: number;
}

export const usageFilterNames = ['providerName', 'modelId', 'agentId', 'category', 'outcome'] as const;
export type UsageFilterName = (typeof usageFilterNames)[number];
/** A filter that is off is missing. */
export type UsageFilters = Readonly<Partial<Record<UsageFilterName, string>>>;

export interface UsageSelection {
  range: RangePreset;
  /** The bounds that the user set for a range of their own; a missing one follows the time. */
  custom: Partial<UsageWindow>;
  filters: UsageFilters;
}

/** Names a query by what was chosen, so that its name stays while the time moves on. */
export function analyticsCacheKey({ range, custom, filters }: UsageSelection): string {
  const bounds = range === 'custom' ? [custom.fromUnixMs ?? '', custom.toUnixMs ?? ''] : [];
  // Names of models hold colons, too.
  const values = usageFilterNames.map((name) => encodeURIComponent(filters[name] ?? ''));
  return [range, ...bounds, ...values].join(':');
}

/** The answers to the latest queries of one space. An outdated one can still be shown while a new one loads. */
export function createAnalyticsCache(getSnapshot: () => UsageSnapshot | null) {
  /** The one used last stands last. */
  const entries = new Map<string, AnalyticsCacheEntry>();
  const loads = new Map<string, Promise<AnalyticsCacheEntry>>();
  let knownSpaceId: string | undefined;
  let hasSpaceChanged = false;

  function record(key: string, entry: AnalyticsCacheEntry): void {
    entries.delete(key);
    entries.set(key, entry);
    const [oldest] = entries.keys();
    if (entries.size > KEPT_QUERIES && oldest !== undefined) entries.delete(oldest);
  }

  return {
    get(key: string, now: number): AnalyticsCacheEntry | undefined {
      const entry = entries.get(key);
      if (!entry || now - entry.ts >= LIFETIME_MS) return undefined;
      record(key, entry);
      return entry;
    },

    peekStale: (key: string): AnalyticsCacheEntry | undefined => entries.get(key),

    /** Shares a load that is under way. */
    start(key: string, load: () => Promise<AnalyticsCacheEntry>): Promise<AnalyticsCacheEntry> {
      const running = loads.get(key);
      if (running) return running;
      const isCurrent = () => loads.get(key) === started;
      const started = load()
        .then((entry) => {
          if (isCurrent()) record(key, entry);
          return entry;
        })
        .finally(() => {
          if (isCurrent()) loads.delete(key);
        });
      loads.set(key, started);
      return started;
    },

    /** Forgets everything when the space is another one than before. */
    trackAnalyticsSpace(spaceId: string): void {
      if (spaceId === knownSpaceId) return;
      if (knownSpaceId !== undefined) {
        hasSpaceChanged = true;
        entries.clear();
        loads.clear();
      }
      knownSpaceId = spaceId;
    },

    /** The usage of the current day that the window has read elsewhere; it doesn't tell of which space. */
    usageSnapshotEntry(): AnalyticsCacheEntry | undefined {
      const snapshot = hasSpaceChanged ? null : getSnapshot();
      if (!snapshot) return undefined;
      const { overview, series, breakdown, updatedAtUnixMs } = snapshot;
      return { overview, series, breakdown, ts: updatedAtUnixMs, nonce: -1 };
    },
  };
}

export type AnalyticsCache = ReturnType<typeof createAnalyticsCache>;

/** Outlives the screen, so that a later visit shows the last figures at once. */
export const analyticsCache = createAnalyticsCache(getUsageSnapshot);
