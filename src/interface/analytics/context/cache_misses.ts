/*
 * Turns recent calls, compactions and tool usage into one card per known cause of cache misses.
 * Calls first become points, are sorted by time and are grouped by session; each finder then picks
 * the points that speak for its cause, and the cards count them. Tools take a path of their own,
 * since their evidence has no calls to point at. The sessions are returned along with the cards.
 * Nothing is kept between runs.
 */
import type { CompactionUsage, RecentModelCall, ToolUsageRow } from '../../../shared/api/usage_records';
import {
  buildCacheTrajectories,
  type CachePoint,
  type CacheTrajectory,
  isLowCacheHit,
  toCachePoint,
} from './cache_points';

/**
 * Five minutes. The gap has to be longer than this: 300,000 ms is no gap yet, 300,001 is one.
 */
const CACHE_IDLE_GAP_MS = 300_000;
const SMALL_INPUT_TOKENS = 8192;
const HEAVY_TOOL_RESULT_TOKENS = 8192;
/**
 * Catches results below the fixed limit that still fill much of the context: 5000 of 10,000 is
 * heavy, as 0.4 of it is 4000.
 */
const HEAVY_TOOL_RESULT_RATIO = 0.4;

/**
 * The order here is the order of the cards. A cause added here won't compile until it has evidence
 * below.
 */
const cacheMissCauses = [
  'idle-gap',
  'small-input',
  'single-call-session',
  'heavy-tool-result',
  'compaction-prefix-shift',
  'model-provider-switch',
] as const;
export type CacheMissCause = (typeof cacheMissCauses)[number];

/** The evidence for one cause of cache misses. */
export interface CacheDiagnosticCard {
  cause: CacheMissCause;
  /** Calls, or else tools; 0 when nothing was observed. */
  count: number;
  /** In their order. */
  sessionIds: string[];
  /**
   * Filled for 'heavy-tool-result' alone, whose card in turn has no sessions.
   */
  toolNames: string[];
}

interface CacheDiagnosis {
  cards: CacheDiagnosticCard[];
  trajectories: CacheTrajectory[];
}

interface CacheMissInput {
  recentCalls?: readonly RecentModelCall[];
  byTool?: readonly ToolUsageRow[];
  compactions?: readonly CompactionUsage[];
}

/** Each point with the one before it in its session. */
const pairsOf = (trajectories: readonly CacheTrajectory[]): [CachePoint, CachePoint][] =>
  trajectories.flatMap(({ points }) =>
    points.slice(1).map((point, index): [CachePoint, CachePoint] => [points[index] ?? point, point]),
  );

/**
 * Gives both ends of the gap, so a single one counts as two calls. A call between two gaps comes
 * up twice here and is counted once later.
 */
function findIdleGaps(trajectories: readonly CacheTrajectory[]): CachePoint[] {
  return pairsOf(trajectories)
    .filter(
      ([before, after]) =>
        after.timestampUnixMs - before.timestampUnixMs > CACHE_IDLE_GAP_MS && isLowCacheHit(after),
    )
    .flat();
}

function findPrefixShifts(
  trajectories: readonly CacheTrajectory[],
  compactions: readonly CompactionUsage[],
): CachePoint[] {
  return compactions.flatMap(({ sessionId, createdAtUnixMs }) => {
    // A compaction without a session matches nothing, as no trajectory has an empty id.
    const points = trajectories.find((trajectory) => trajectory.sessionId === sessionId?.trim())?.points;
    if (!points || createdAtUnixMs === undefined) return [];
    // Both searches rely on the points being in order of time: the last call up to the compaction
    // and the first one after it. The earlier one must have reported its cache, or a low rate
    // afterwards would show no change.
    const before = points.findLast(({ timestampUnixMs }) => timestampUnixMs <= createdAtUnixMs);
    const after = points.find(({ timestampUnixMs }) => timestampUnixMs > createdAtUnixMs);
    return before?.cacheReported && after && isLowCacheHit(after) ? [before, after] : [];
  });
}

function findSwitches(trajectories: readonly CacheTrajectory[]): CachePoint[] {
  // Only the call after the switch counts, not the pair.
  const switched = pairsOf(trajectories)
    .filter(
      ([before, after]) => before.providerName !== after.providerName || before.modelId !== after.modelId,
    )
    .map(([, after]) => after);
  // Calls whose provider said nothing of its cache count here too, with or without a switch.
  const silent = trajectories.flatMap(({ points }) => points.filter(({ cacheReported }) => !cacheReported));
  return [...switched, ...silent];
}

/**
 * A result of 0 is ruled out first, or it would pass as heavy in a context of 0. Without a known
 * context the fixed limit decides alone.
 */
const isHeavy = ({ resultTokens = 0, contextTokens }: ToolUsageRow): boolean =>
  resultTokens > 0 &&
  (resultTokens >= HEAVY_TOOL_RESULT_TOKENS ||
    (contextTokens != null && resultTokens >= HEAVY_TOOL_RESULT_RATIO * contextTokens));

const distinct = (values: readonly string[]): string[] => [...new Set(values)].filter(Boolean).sort();

/** Looks for the known reasons why providers couldn't reuse what they had read before. */
export function diagnoseCacheMisses({
  recentCalls = [],
  byTool = [],
  compactions = [],
}: CacheMissInput): CacheDiagnosis {
  // Calls that can't become points drop out here. Sorting must come before the grouping, which
  // keeps the order it is given; the id settles equal times, so the order of the input doesn't
  // matter.
  const points = recentCalls
    .flatMap((call) => toCachePoint(call) ?? [])
    .sort(
      (left, right) => left.timestampUnixMs - right.timestampUnixMs || (left.callId < right.callId ? -1 : 1),
    );
  const trajectories = buildCacheTrajectories(points);
  const heavyTools = byTool.filter(isHeavy);
  // 'small-input' looks at all points, the others at calls with a session.
  const evidence: Readonly<Record<Exclude<CacheMissCause, 'heavy-tool-result'>, CachePoint[]>> = {
    'idle-gap': findIdleGaps(trajectories),
    'small-input': points.filter(
      ({ inputTokens, cacheReported }) => inputTokens < SMALL_INPUT_TOKENS && !cacheReported,
    ),
    'single-call-session': trajectories.flatMap(({ points: own }) => (own.length === 1 ? own : [])),
    'compaction-prefix-shift': findPrefixShifts(trajectories, compactions),
    'model-provider-switch': findSwitches(trajectories),
  };
  const cards = cacheMissCauses.map((cause): CacheDiagnosticCard => {
    if (cause === 'heavy-tool-result') {
      const toolNames = distinct(heavyTools.map(({ toolName = '' }) => toolName));
      // Tools may come without a number of calls. If the sum is 0, the distinct names are counted
      // instead: one heavy tool without callCount gives 1.
      const callCount = heavyTools.reduce((total, tool) => total + (tool.callCount ?? 0), 0);
      return { cause, count: callCount || toolNames.length, sessionIds: [], toolNames };
    }
    // The evidence can hold a call more than once, hence the set of ids. Points without a session
    // count, but add no id to the list.
    return {
      cause,
      count: new Set(evidence[cause].map(({ callId }) => callId)).size,
      sessionIds: distinct(evidence[cause].map(({ sessionId }) => sessionId)),
      toolNames: [],
    };
  });
  return { cards, trajectories };
}
