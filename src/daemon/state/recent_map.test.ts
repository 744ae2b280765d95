/*
 * Checks which entries a full RecentMap drops, and which it keeps.
 */
import { expect, test } from 'vitest';
import { RecentMap } from './recent_map';

test('forgets what was used longest ago, unless it is needed', () => {
  const map = new RecentMap<number>(3, (key) => key === 'needed');
  for (const [value, key] of ['needed', 'old', 'used', 'new'].entries()) {
    map.set(key, value);
    // Moves 'used' to the end again, so 'last' pushes out 'new' instead.
    map.get('used');
  }
  map.set('last', 4);
  expect(['needed', 'old', 'used', 'new', 'last'].map((key) => map.get(key))).toEqual([
    0,
    undefined,
    2,
    undefined,
    4,
  ]);
});
