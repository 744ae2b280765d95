/*
 * Feeds growing row counts to one divider, which remembers its earlier stretches, and compares
 * where the parts end.
 */
import { expect, it } from 'vitest';
import { GrowingParts } from './text_parts';

it('divides what comes at once, and adds what is written bit by bit to the last part', () => {
  const parts = new GrowingParts();
  const divide = (count: number) =>
    parts.divide(count, () => 1).map((stretch) => stretch.map(({ end }) => end));
  expect([1, 3, 60, 300, 301, 301].map(divide)).toEqual([
    [[1]],
    [[3]],
    [[60]],
    [[60], expect.arrayContaining([300])],
    [[60], expect.arrayContaining([301])],
    [[60], expect.arrayContaining([301])],
  ]);
  // The 240 rows after 60 fill more than two parts, hence a stretch of their own.
  expect(divide(301)[1]?.length).toBeGreaterThan(2);
});
