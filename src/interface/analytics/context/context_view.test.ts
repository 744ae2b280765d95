/*
 * Checks the context view, the tiles, the legend and the composition of a session against small
 * made-up records. viewOf and tilesOf fill in empty defaults, so a test states little more than
 * the fields it is about. The expected numbers can be worked out by hand from the limits and
 * divisors in the tested modules.
 */
import { expect, test } from 'vitest';
import type { ContextItem, RecentModelCall, UsageBreakdown } from '../../../shared/api/usage_records';
import { emptyUsageBreakdown, emptyUsageOverview, emptyUsageTimeseries } from '../../data/usage_operations';
import { buildContextLegend } from './context_legend';
import { findFullestSession } from './context_sessions';
import { buildContextTiles, type ContextTilesInput } from './context_tiles';
import { describeContext } from './context_view';
import { estimateSessionComposition } from './session_composition';

const texts = {
  blocks: {
    system: 'System',
    history: 'History',
    tools: 'Tools',
    reference: 'Memories',
    currentUser: 'Message',
  },
  systemPrompt: 'Prompt',
  toolSchema: 'Definitions',
  otherTools: 'Others',
  unknownTool: 'Unknown',
  remaining: 'Free',
  round: (number: number) => `Round ${number}`,
};

/**
 * The input size doubles as the timestamp, so the larger call is the newer one unless a test sets
 * timestampUnixMs itself.
 */
const callOf = (sessionId: string, inputTokens: number, fields: Partial<RecentModelCall> = {}) => ({
  id: `${sessionId}:${inputTokens}`,
  sessionId,
  modelId: 'claude',
  category: 'text',
  timestampUnixMs: inputTokens,
  inputTokens,
  tokenTotal: inputTokens,
  ...fields,
});

const viewOf = (breakdown: Partial<UsageBreakdown>, selectedSession: string | null = null) =>
  describeContext({
    records: {
      overview: emptyUsageOverview(),
      series: emptyUsageTimeseries(),
      breakdown: { ...emptyUsageBreakdown(), ...breakdown },
    },
    chosenModelId: undefined,
    selectedSession,
    history: undefined,
    texts,
  });

test.each([
  [119_000, 'healthy'],
  [120_000, 'high'],
  [170_000, 'high'],
  [171_000, 'full'],
] as const)('%i of 200,000 tokens are %s', (inputTokens, windowStatus) => {
  // The newer call of 500 tokens is below the limit for side jobs, so the older, larger one must
  // set the current input. 170,000 is exactly 0.85 of the window and still high.
  const recentCalls = [callOf('s', inputTokens), callOf('s', 500, { timestampUnixMs: 1e6 })];
  expect(viewOf({ recentCalls }, 's')).toMatchObject({ currentInput: inputTokens, windowStatus });
});

// One request of 150,000 leaves 50,000, less than another one needs, hence null. Ten requests in
// 100,000 average 10,000, and 190,000 / 10,000 gives 19. In the last case the average is 455,000,
// so the present 10,000 caps it and the result is 19 again.
test.each([
  ['in one request', [callOf('s', 150_000)], null],
  ['in ten requests', [callOf('s', 100_000, { runtimeRequestCount: 10 })], 19],
  ['before a summary', [callOf('s', 10_000, { timestampUnixMs: 1e6 }), callOf('s', 900_000)], 19],
])('tells how many more requests there is room for after a call %s', (_, recentCalls, room) => {
  expect(viewOf({ recentCalls }, 's').room).toBe(room);
});

test('reads the cache of one session from its calls', () => {
  // The first call counts for three requests and the second for one, so 2 of 4 have reported. An
  // input of 40,000 less 32,000 read leaves 8000 uncached; written is null because the first call
  // has no cacheCreationTokens.
  const recentCalls = [
    callOf('a', 30_000, { runtimeRequestCount: 3, cacheReadTokens: 24_000, cacheHitRate: 0.5 }),
    callOf('a', 10_000, { cacheReadTokens: 8000, cacheHitRate: 0.8, cacheCreationTokens: 5 }),
    callOf('b', 9000),
  ];
  const { cache, sessions, currentInput } = viewOf({ recentCalls }, 'a');
  expect(cache).toEqual({
    reportedRequests: 2,
    runtimeRequests: 4,
    read: 32_000,
    written: null,
    uncached: 8000,
    hitRate: 0.8,
    coverage: 0.5,
  });
  expect(currentInput).toBe(10_000);
  // 0.65 is the plain mean of the two calls' rates, unlike the 0.8 above, which is weighted by
  // tokens. The peak is 30,000 / 3.
  expect(sessions[0]).toMatchObject({ sessionId: 'a', cacheRate: 0.65, peakInputTokens: 10_000 });
  expect(findFullestSession(sessions)?.sessionId).toBe('a');
});

test('finds no single window for models of several', () => {
  // Both ids fall under rules of 128,000, so they agree on a window until claude brings in
  // 200,000.
  const byModel = ['gpt-4o', 'glm-4'].map((modelId) => ({ modelId, category: 'text' }));
  expect(viewOf({ byModel })).toMatchObject({ contextWindow: 128_000, isAggregated: false });
  byModel.push({ modelId: 'claude', category: 'text' });
  expect(viewOf({ byModel })).toMatchObject({ contextWindow: undefined, isAggregated: true });
});

test('counts a tool call once, whichever sources tell of it', () => {
  // The name gives 14 / 3.2, rounded to 4, and the arguments 16 / 3.2 = 5, hence 9 for the schema.
  // The output of 320 characters stands in both the diagnostics and the ordered parts but must add
  // its 100 tokens once.
  const call = { callId: 'c1', toolName: 'web_dot_search', argumentsJson: 'x'.repeat(16) };
  const messages = [
    { role: 'system', content: 'x'.repeat(32) },
    { role: 'user', turnId: 't1', content: 'x'.repeat(32) },
    {
      role: 'assistant',
      turnId: 't1',
      content: 'x'.repeat(32),
      toolCalls: [call],
      metadataJson: JSON.stringify({ toolDiagnostics: [{ toolCallId: 'c1', output: 'x'.repeat(320) }] }),
      orderedParts: [{ type: 'tool', callId: 'c1', name: 'web.search', resultText: 'x'.repeat(320) }],
    },
  ];
  const items = estimateSessionComposition(messages, texts);
  expect(items.map(({ key, tokens }) => [key, tokens])).toEqual([
    ['system', 10],
    ['tools', 109],
    ['tool-schema', 9],
    ['tool-result:web.search', 100],
    ['conversation:1', 20],
  ]);
});

const tilesOf = (input: Partial<ContextTilesInput> & { items: ContextItem[] }) =>
  buildContextTiles({
    scope: 'global',
    currentInput: 0,
    contextWindow: undefined,
    byTool: [],
    texts,
    ...input,
  });

test('divides the tools’ block by what each has added, the small ones together', () => {
  // The weights run from 12 down to 1, 78 in all, so the scale is 10. The two smallest, 2 and 1,
  // share the eleventh tile with 30.
  const byTool = Array.from({ length: 12 }, (_, index) => ({
    toolName: `t${index}`,
    resultTokens: 12 - index,
  }));
  const tiles = tilesOf({ items: [{ key: 'tools', label: 'Tools', tokens: 780 }], byTool });
  expect(tiles).toHaveLength(11);
  expect(tiles.find(({ key }) => key === 'tool-result:other')?.tokens).toBeCloseTo(30);
  expect(tiles.reduce((sum, { tokens }) => sum + tokens, 0)).toBeCloseTo(780);
});

test('scales a session’s parts to its input and adds the free room; the tiles fill the box', () => {
  const items = [
    { key: 'system', label: 'System', tokens: 10 },
    { key: 'conversation:1', label: 'Round 1', tokens: 30 },
  ];
  const tiles = tilesOf({ items, scope: 'session', currentInput: 400, contextWindow: 1000 });
  expect(tiles.map(({ key, tokens }) => [key, tokens])).toEqual([
    ['remaining', 600],
    ['conversation:1', 300],
    ['system', 100],
  ]);
  const area = tiles.reduce((sum, { place }) => sum + place.width * place.height, 0);
  expect(area).toBeGreaterThan(9700);
  expect(tiles.every(({ place }) => place.x + place.width <= 100 && place.y + place.height <= 100)).toBe(
    true,
  );
});

test('the legend counts a block or its parts, never both', () => {
  const items = [
    { key: 'tools', label: 'Tools', tokens: 50, shareRate: 0.5 },
    { key: 'tool-result:a', label: 'a', tokens: 50, shareRate: 0.5 },
    { key: 'conversation:1', label: 'Round 1', tokens: 4, shareRate: 0.004 },
    { key: 'conversation:2', label: 'Round 2', tokens: 46, shareRate: 0.46 },
  ];
  const { groups, minorRounds } = buildContextLegend(items, items, (share) => `${share * 100}%`);
  expect(groups).toEqual([
    { category: 'conversation', label: null, share: 0.464 },
    { category: 'tools', label: 'a', share: 0.5 },
  ]);
  // Round 1 is listed as minor at a share of 0.004, yet that share is still part of the group's
  // 0.464.
  expect(minorRounds.map(({ key }) => key)).toEqual(['conversation:1']);
});
