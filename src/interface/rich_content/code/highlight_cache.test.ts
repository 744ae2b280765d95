/*
 * Follows one small cache through its limits and records the runs of the producer.
 */
import { expect, test } from 'vitest';
import { HighlightCache } from './highlight_cache';

test('highlights the same code once, and keeps what was used last', async () => {
  const cache = new HighlightCache(2, 10);
  const runs: string[] = [];
  const resolve = (key: string, html = key) =>
    cache.resolve(key, async () => {
      runs.push(key);
      return html;
    });
  const known = () => ['a', 'b', 'c', 'large'].filter((key) => cache.get(key) !== undefined);

  expect(await Promise.all([resolve('a'), resolve('a')])).toEqual(['a', 'a']);
  await resolve('b');
  // Reading 'a' makes 'b' the least recently used, so 'c' pushes 'b' out.
  cache.get('a');
  await resolve('c');
  expect(known()).toEqual(['a', 'c']);
  // A size of 20 exceeds the limit of 10 and pushes out the others, but the newest entry stays
  // even so.
  await resolve('large', 'x'.repeat(20));
  expect(known()).toEqual(['large']);
  await resolve('a');
  expect(known()).toEqual(['a']);

  // A failed run leaves nothing behind, so 'b' is produced again.
  await expect(cache.resolve('b', () => Promise.reject(new Error('no')))).rejects.toThrow('no');
  expect(await resolve('b')).toBe('b');
  expect(runs).toEqual(['a', 'b', 'c', 'large', 'a', 'b']);
});
