/*
 * Checks parsing and ranking together, one row for each rule of the order.
 */
import { expect, test } from 'vitest';
import { compareSemver, parseSemver } from './semver';

function compare(first: string, second: string): number | undefined {
  const [a, b] = [parseSemver(first), parseSemver(second)];
  // Only the sign is compared: 1.0.0-2 against 1.0.0-10 gives 2 - 10 = -8, and the table expects
  // -1.
  return a && b && Math.sign(compareSemver(a, b));
}

test.each([
  ['1.0.0-rc.1', '1.0.0', -1],
  ['1.0.0-alpha', '1.0.0-alpha.1', -1],
  ['1.0.0-alpha.1', '1.0.0-alpha', 1],
  ['1.0.0-2', '1.0.0-10', -1],
  ['1.0.0-10', '1.0.0-a', -1],
  ['1.0.0-b', '1.0.0-a', 1],
  [' v1.2.3 ', '1.2.3', 0],
  ['1.0.0+a', '1.0.0+b', 0],
  ['1.10.0', '1.9.9', 1],
  ['1.2', '1.2.0', undefined],
])('%s against %s', (first, second, order) => {
  expect(compare(first, second)).toBe(order);
});
