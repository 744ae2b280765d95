/*
 * Checks the diagnosis of cache misses at the edges of its limits. The first table runs small
 * sessions through it and compares the count on the card of one cause; the second does so for the
 * results of tools. The calls are healthy unless a row changes them.
 */
import { expect, test } from 'vitest';
import type { RecentModelCall } from '../../../shared/api/usage_records';
import { MINUTE_MS } from '../../../shared/durations';
import { type CacheMissCause, diagnoseCacheMisses } from './cache_misses';

/**
 * The minute makes the id, and calls are counted by id, so two calls of a row need different
 * minutes. The 10,000 input tokens lie above the limit for small inputs.
 */
const callAt = (minutes: number, fields: Partial<RecentModelCall> = {}): RecentModelCall => ({
  id: `c${minutes}`,
  sessionId: 's',
  timestampUnixMs: minutes * MINUTE_MS,
  inputTokens: 10_000,
  outputTokens: 1,
  tokenTotal: 10_001,
  cacheHitRate: 0.9,
  modelId: 'm',
  ...fields,
});

/**
 * Exactly at the limit, which still counts as low; the row with 0.21 is just past it.
 */
const low = { cacheHitRate: 0.2 };
/**
 * With no other cache field set, this makes the provider count as silent.
 */
const silent = { cacheHitRate: null };

test.each([
  ['idle-gap', 2, [callAt(0), callAt(5.001, low)]],
  ['idle-gap', 0, [callAt(0), callAt(5, low)]],
  ['idle-gap', 0, [callAt(0), callAt(9, { cacheHitRate: 0.21 })]],
  ['small-input', 1, [callAt(0, { inputTokens: 8191, ...silent })]],
  ['small-input', 0, [callAt(0, { inputTokens: 8191, ...silent, cacheReportedRequestCount: 1 })]],
  ['single-call-session', 1, [callAt(0)]],
  ['compaction-prefix-shift', 2, [callAt(1), callAt(3, low)]],
  ['compaction-prefix-shift', 0, [callAt(0), callAt(1)]],
  ['model-provider-switch', 1, [callAt(0), callAt(1, { modelId: 'n' })]],
  ['model-provider-switch', 1, [callAt(0, silent), callAt(1)]],
] satisfies [CacheMissCause, number, RecentModelCall[]][])(
  '%s counts %i calls',
  (cause, count, recentCalls) => {
    // Between minutes 1 and 3 this has a call on each side; after minutes 0 and 1 no call follows,
    // so nothing is found.
    const compactions = [{ sessionId: 's', createdAtUnixMs: 2 * MINUTE_MS }];
    const { cards } = diagnoseCacheMisses({ recentCalls, compactions });
    expect(cards.find((card) => card.cause === cause)?.count).toBe(count);
  },
);

// 5000 is half of 10,000 but a quarter of 20,000, with the limit at 0.4. 9000 is heavy by its size
// alone.
test.each([
  [5000, 10_000, true],
  [5000, 20_000, false],
  [9000, 90_000, true],
])('a tool result of %i in %i tokens is heavy: %s', (resultTokens, contextTokens, isHeavy) => {
  const { cards } = diagnoseCacheMisses({ byTool: [{ toolName: 't', resultTokens, contextTokens }] });
  expect(cards.flatMap(({ toolNames }) => toolNames)).toEqual(isHeavy ? ['t'] : []);
});
