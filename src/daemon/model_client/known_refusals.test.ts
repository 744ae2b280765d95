/*
 * Checks that each sample matches its own pattern and yields no other cause.
 */
import { expect, test } from 'vitest';
import { causesIn, knownRefusals } from './known_refusals';

test.each(knownRefusals)('%s is known by %s', (cause, pattern, sample) => {
  expect(sample).toMatch(pattern);
  expect([...causesIn(sample)]).toEqual([cause]);
});
