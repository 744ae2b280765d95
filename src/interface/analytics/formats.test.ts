/*
 * Pins the rounding at unit edges: a value that rounds up to a full unit moves to the next one, so
 * 999.6 tokens read 1K and 119,600 ms read 2m 0s.
 */
import { expect, test } from 'vitest';
import { formatsOf, formatToolDuration } from './formats';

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

test.each([
  [-1, '—'],
  [999.4, '999ms'],
  [999.6, '1.0s'],
  [61_500, '1m 2s'],
  [119_600, '2m 0s'],
])('%s ms read %s', (duration, text) => {
  expect(formatToolDuration(duration)).toBe(text);
});
