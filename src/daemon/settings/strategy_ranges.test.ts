/*
 * Puts one strategy with numbers out of range, some of them nested in an array, through
 * `keepWithinRanges` and compares the whole result.
 */
import { expect, it } from 'vitest';
import { keepWithinRanges } from './strategy_ranges';

it('moves numbers that make no sense to the nearest ones that do', () => {
  const typed = {
    enabled: true,
    hardWatermarkPercent: 250,
    targetAfterCompactPercent: 0,
    hardWatermarkTokens: 0,
    protectedTailMinTurns: 0,
    pipeline: [{ schemeId: 'semantic-compact', pinBudgetRatio: 1.5, maxPinnedTokens: -5 }],
    idleCompact: { warmWatermarkPercent: 55 },
  };
  // The end of a name picks its range: 250 for a `Percent` becomes 100, 1.5 for a `Ratio` becomes
  // 1.
  expect(keepWithinRanges(typed)).toEqual({
    enabled: true,
    hardWatermarkPercent: 100,
    targetAfterCompactPercent: 1,
    hardWatermarkTokens: 1000,
    protectedTailMinTurns: 0,
    pipeline: [{ schemeId: 'semantic-compact', pinBudgetRatio: 1, maxPinnedTokens: 0 }],
    idleCompact: { warmWatermarkPercent: 55 },
  });
});
