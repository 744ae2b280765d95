import { HOUR_MS, MINUTE_MS } from './durations';

/** Of the clock on the wall: in some time zones it strikes at half past or at a quarter. */
export function startOfHour(unixMs: number): number {
  const pastHour = (unixMs - new Date(unixMs).getTimezoneOffset() * MINUTE_MS) % HOUR_MS;
  return unixMs - pastHour;
}
