/*
 * Checks how a turn's reported token counts are split into shares, once with tokens left over and
 * once with too many accounted for.
 */
import { expect, it } from 'vitest';
import { computeContextUsage } from './context_usage';

it.each([
  // The completion is history by now, and what nobody accounts for is something else.
  [
    { promptTokens: 1000, completionTokens: 200, systemTokens: 300, historyTokens: 400, toolTokens: 100 },
    [300, 600, 100, 200],
  ],
  [{ promptTokens: 200, systemTokens: 100, historyTokens: 100, toolTokens: 100 }, [67, 67, 66, 0]],
])('shares the tokens of the last turn: %j', (metadata, counts) => {
  // The last record reports nothing, so the turn before it must be used.
  const records = [{ role: 'assistant', metadataJson: JSON.stringify(metadata) }, { role: 'assistant' }];
  const capacity = { capacityTokens: 10, reservedOutputTokens: 1 };
  const stats = computeContextUsage(records, { agentId: 'a', sessionId: 's' }, () => capacity);
  const { system, history, tools, other } = stats?.breakdown ?? {};
  expect([system, history, tools, other].map((share) => share?.count)).toEqual(counts);
  // Both totals, 1200 and 200, exceed the 10 - 1 tokens available.
  expect(stats?.provenance).toBe('estimated');
});
