/*
 * Pins down the edges of the number and time formats, above all where rounding carries a figure
 * into the next unit.
 */
import { expect, test } from 'vitest';
import { formatBytes, formatDuration, formatDurationMs, formatElapsedSeconds, formatsOf } from './formats';

// 999,960 would round to 1000K, so it moves on to 1M; beyond billions there is no unit, hence
// 1,200B.
test.each([
  [null, '—'],
  [-5, '0'],
  [999.4, '999'],
  [999.6, '1K'],
  [2450, '2.5K'],
  [999_960, '1M'],
  [1.2e12, '1,200B'],
])('%s tokens read %s', (count, text) => {
  expect(formatsOf('en-US').formatCompactCount(count)).toBe(text);
});

// 9e15 lies past the 8.64e15 milliseconds that a date can hold.
test('a time beyond the calendar is none, and costs no page', () => {
  const { formatMoment, formatCallTime, formatMonthDay, formatClock } = formatsOf('en-US');
  const told = [formatMoment, formatCallTime, formatMonthDay, formatClock].map((format) => format(9e15));
  expect(told).toEqual(['—', '—', '—', '—']);
});

// 119.6 seconds are rounded to 120 before the split, which avoids “1m 60s”.
test.each([
  [-1, '—'],
  [999.4, '999ms'],
  [999.6, '1.0s'],
  [61_500, '1m 2s'],
  [119_600, '2m 0s'],
])('%s ms read %s', (duration, text) => {
  expect(formatDuration(duration)).toBe(text);
});

// Here the unit is chosen before rounding, so 999.6 stays “1000ms”.
test('durations are short', () => {
  const durations = [-1, 0, 0.3, 450.4, 999.6, 1000, 1049, 1050, 61_234, 5_400_000, Number.NaN];
  expect(durations.map(formatDurationMs)).toEqual([
    ...['', '', '1ms', '450ms', '1000ms', '1s', '1s', '1.1s', '61.2s', '5400s', ''],
  ]);
  expect([-5, 0, 1999].map(formatElapsedSeconds)).toEqual(['0s', '0s', '1s']);
});

// One byte short of a megabyte already reads “1.0 MB”, not “1024.0 KB”.
test.each([
  [undefined, 'unknown'],
  [-1, 'unknown'],
  [0, '0 B'],
  [1023, '1023 B'],
  [1536, '1.5 KB'],
  [1_048_575, '1.0 MB'],
  [52_428_800, '50.0 MB'],
  [1024 ** 5, '1024.0 TB'],
])('%s bytes read %s', (bytes, text) => {
  expect(formatBytes(bytes, 'unknown')).toBe(text);
});
