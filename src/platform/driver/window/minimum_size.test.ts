/*
 * Checks that MinimumSize remembers a refused size, so that only a change in between makes it ask
 * again.
 */
import { expect, it } from 'vitest';
import { MinimumSize } from './minimum_size';

it('asks once for a size that the window system refuses, and again after a larger one', () => {
  const minimum = new MinimumSize({ width: 960, height: 640 });
  const half = { width: 720, height: 900 };
  const widths = [half, half, half, { width: 1000, height: 900 }, half].map((size) => {
    const correction = minimum.correct(size);
    return correction.isWorthAsking && correction.size.width;
  });
  expect(widths).toEqual([960, false, false, false, 960]);
  // The room of 800 by 560 is below the minimum of 960 by 640, so it sets the limit.
  expect(minimum.correct({ width: 300, height: 300 }, { width: 800, height: 560 })).toEqual({
    size: { width: 800, height: 560 },
    isWorthAsking: true,
  });
});
