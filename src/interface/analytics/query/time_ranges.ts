import { DAY_MS, HOUR_MS } from '../../../shared/durations';
import { type UsageWindow, usageDayWindow } from '../../stores/usage_snapshot_store';

export type RangePreset = 'today' | '1h' | '6h' | '24h' | '7d' | '30d' | 'all' | 'custom';

const lengths: Readonly<Record<Exclude<RangePreset, 'today' | 'all' | 'custom'>, number>> = {
  '1h': HOUR_MS,
  '6h': 6 * HOUR_MS,
  '24h': DAY_MS,
  '7d': 7 * DAY_MS,
  '30d': 30 * DAY_MS,
};

/** The time that a range stands for at the moment; days begin at the computer's midnight. */
export function resolveRangeWindow(
  range: RangePreset,
  now: number,
  custom: Partial<UsageWindow> = {},
): UsageWindow {
  if (range === 'today') return usageDayWindow(now);
  if (range === 'all') return { fromUnixMs: 0, toUnixMs: now };
  if (range === 'custom') {
    const { fromUnixMs = now - DAY_MS, toUnixMs = now } = custom;
    return { fromUnixMs: Math.min(fromUnixMs, toUnixMs), toUnixMs: Math.max(fromUnixMs, toUnixMs) };
  }
  return { fromUnixMs: now - lengths[range], toUnixMs: now };
}

/** The value of a date-and-time field; nothing when it is empty or unreadable. */
export function parseLocalTime(text: string): number | undefined {
  const unixMs = new Date(text).getTime();
  return text === '' || Number.isNaN(unixMs) ? undefined : unixMs;
}
