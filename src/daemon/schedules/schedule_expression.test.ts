/*
 * Checks nextDueTime on daily, interval and cron expressions: the moment it finds in a time zone,
 * what it refuses, and how intervals keep their rhythm.
 */
import { expect, it } from 'vitest';
import { nextDueTime } from './schedule_expression';

/**
 * In Shanghai it is 11:04 by then, so 09:30 has to wait for Saturday; in Berlin it is 04:04, and
 * nine o'clock is still ahead.
 */
const friday = Date.UTC(2026, 0, 2, 3, 4, 5);

it.each([
  ['schedule:daily:09:30', 'Asia/Shanghai', '2026-01-03T01:30:00.000Z'],
  ['schedule:interval:90m', 'UTC', '2026-01-02T04:34:05.000Z'],
  ['schedule:cron:0 9 * * 1-5', 'Europe/Berlin', '2026-01-02T08:00:00.000Z'],
  ['0 9 * * 1-5', 'Asia/Shanghai', '2026-01-05T01:00:00.000Z'],
])('%s in %s is due next at %s', (expression, timeZone, next) => {
  expect(new Date(nextDueTime(expression, timeZone, { after: friday }) ?? 0).toISOString()).toBe(next);
});

it.each([
  ['schedule:daily:24:00', 'UTC', 'Not a schedule: 24:00.'],
  ['schedule:interval:0m', 'UTC', 'Not a schedule: 0m.'],
  ['* * * * * *', 'UTC', 'Not a schedule: * * * * * *.'],
  ['0 9 * * *', 'Nowhere', 'There is no time zone “Nowhere”.'],
])('%s in %s is refused: %s', (expression, timeZone, reason) => {
  expect(() => nextDueTime(expression, timeZone, { after: friday })).toThrow(reason);
});

// From 22:00 to 03:04:05 is three intervals and 34:05, so the fourth ends at 04:00. A planned time
// years ahead is brought back to the nearest beat.
it.each([
  ['2026-01-02T04:00:00.000Z', '2026-01-02T04:00:00.000Z'],
  ['2026-01-01T22:00:00.000Z', '2026-01-02T04:00:00.000Z'],
  ['2031-01-01T00:30:00.000Z', '2026-01-02T03:30:00.000Z'],
])('an interval that was due at %s goes on at %s', (planned, next) => {
  const due = nextDueTime('schedule:interval:90m', 'UTC', { after: friday, planned: Date.parse(planned) });
  expect(new Date(due ?? 0).toISOString()).toBe(next);
});
