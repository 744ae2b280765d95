/*
 * Checks that partial or foreign stored strategies come back complete, and that moving a scheme
 * renumbers the whole ladder. Pipelines are compared as short texts such as "1 shake", so a case
 * fails on a wrong priority as well as on a wrong order.
 */
import { describe, expect, it } from 'vitest';
import {
  DEFAULT_IDLE_COMPACT,
  normalizeContextPipeline,
  normalizeContextStrategy,
  reorderPipeline,
} from './context_strategy';

const order = (pipeline: { schemeId: string; priority: number }[]) =>
  pipeline.map(({ schemeId, priority }) => `${priority} ${schemeId}`);

describe('the normal form of a context strategy', () => {
  it('keeps what was chosen, false and 0 too, and fills the rest', () => {
    // `later` is unknown to the defaults, yet nested records keep such members.
    const idleCompact = { ...DEFAULT_IDLE_COMPACT, warmDelaySeconds: 0, later: 'kept' };
    // `old` is dropped, because at the top level only known names are read; the undefined retry
    // count falls back to its default.
    const stored = {
      enabled: false,
      hardWatermarkPercent: 0,
      maxOverflowRetries: undefined,
      idleCompact,
      old: 1,
    };
    expect(normalizeContextStrategy(stored)).toEqual({
      ...normalizeContextStrategy(),
      enabled: false,
      hardWatermarkPercent: 0,
      idleCompact,
    });
  });

  // In the last case the orders are 2 for snap-compact (its place), 0 for the first shake and 5
  // for the second, so the first shake leads and the second is the repeat.
  it.each([
    ['nothing', null, ['1 shake', '2 soft-compact', '3 semantic-compact', '4 handoff', '5 snap-compact']],
    [
      'two schemes by their priority',
      [
        { schemeId: 'shake', priority: 2 },
        { schemeId: 'handoff', priority: 1 },
      ],
      ['1 handoff', '2 shake', '3 soft-compact', '4 semantic-compact', '5 snap-compact'],
    ],
    [
      'entries without priority by their place, strangers and repeats left out',
      [
        'x',
        { schemeId: 'snap-compact' },
        { schemeId: 'y' },
        { schemeId: 'shake', priority: 0 },
        { schemeId: 'shake' },
      ],
      ['1 shake', '2 snap-compact', '3 soft-compact', '4 semantic-compact', '5 handoff'],
    ],
  ])('orders %s', (_name, stored, expected) => {
    expect(order(normalizeContextPipeline(stored))).toEqual(expected);
  });

  it('keeps the tuning of a stored scheme', () => {
    // Null says nothing, so the head lines stay at the default 8.
    const [shake] = normalizeContextPipeline([
      { schemeId: 'shake', enabled: false, salienceHeadLines: null },
    ]);
    expect(shake).toMatchObject({ enabled: false, salienceHeadLines: 8, salienceTailLines: 12 });
  });
});

// The ladder has indexes 0 to 4, so a target of 5 leaves it unchanged.
it.each([
  [4, 0, ['1 snap-compact', '2 shake', '3 soft-compact', '4 semantic-compact', '5 handoff']],
  [0, 2, ['1 soft-compact', '2 semantic-compact', '3 shake', '4 handoff', '5 snap-compact']],
  [0, 5, ['1 shake', '2 soft-compact', '3 semantic-compact', '4 handoff', '5 snap-compact']],
])('moves a scheme from %i to %i', (from, to, expected) => {
  expect(order(reorderPipeline(normalizeContextPipeline(), from, to))).toEqual(expected);
});
