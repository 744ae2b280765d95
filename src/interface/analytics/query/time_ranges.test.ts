/*
 * Checks the window that a range gives at half past two in the afternoon, with bounds written as
 * hours from now.
 */
import { expect, test } from 'vitest';
import { HOUR_MS } from '../../../shared/durations';
import { resolveRangeWindow } from './time_ranges';

const now = new Date(2026, 4, 20, 14, 30).getTime();
const hours = (count: number) => now + count * HOUR_MS;

// Today reaches from midnight, 14.5 hours back, to the next one, 9.5 hours ahead; the last row
// passes its bounds the wrong way round and gets them in order.
test.each([
  ['today', {}, -14.5, 9.5],
  ['6h', {}, -6, 0],
  ['7d', {}, -168, 0],
  ['custom', {}, -24, 0],
  ['custom', { fromUnixMs: hours(-1), toUnixMs: hours(-3) }, -3, -1],
] as const)('%s %o', (range, custom, from, to) => {
  expect(resolveRangeWindow(range, now, custom)).toEqual({ fromUnixMs: hours(from), toUnixMs: hours(to) });
});
