import type { RecentModelCall } from '../../../shared/api/usage_records';
import { sum } from '../../../shared/sum';
import { tokensOf } from './context_items';

const LOW_HIT_RATE = 0.2;

/** One call as the analysis of the cache sees it. */
export interface CachePoint {
  callId: string;
  sessionId: string;
  timestampUnixMs: number;
  inputTokens: number;
  outputTokens: number;
  tokenTotal: number;
  cacheReadTokens: number | null;
  cacheHitRate: number | null;
  /** The provider told of its cache at all. */
  cacheReported: boolean;
  providerName: string;
  modelId: string;
}

/** The calls of one session with what its cache did in all. */
export interface CacheTrajectory {
  sessionId: string;
  cacheHitRate: number | null;
  /** The oldest first. */
  points: CachePoint[];
}

const isCount = (value: number | null | undefined): value is number =>
  typeof value === 'number' && value >= 0;

/** Nothing for a call that lacks its id, its time or its tokens. */
export function toCachePoint(call: RecentModelCall): CachePoint | undefined {
  const { timestampUnixMs, inputTokens, outputTokens, tokenTotal, cacheReadTokens, cacheHitRate } = call;
  const callId = call.id.trim();
  if (callId === '' || timestampUnixMs === undefined) return undefined;
  if (!isCount(inputTokens) || !isCount(outputTokens) || !isCount(tokenTotal)) return undefined;
  return {
    callId,
    sessionId: call.sessionId?.trim() ?? '',
    timestampUnixMs,
    inputTokens,
    outputTokens,
    tokenTotal,
    cacheReadTokens: isCount(cacheReadTokens) ? cacheReadTokens : null,
    cacheHitRate: cacheHitRate ?? null,
    cacheReported:
      [cacheReadTokens, call.cacheCreationTokens, cacheHitRate].some((value) => value != null) ||
      (call.cacheReportedRequestCount ?? 0) > 0,
    providerName: call.providerName?.trim() ?? '',
    modelId: call.modelId?.trim() ?? '',
  };
}

export function isLowCacheHit({
  cacheReported,
  cacheHitRate,
  cacheReadTokens,
  inputTokens,
}: CachePoint): boolean {
  if (!cacheReported) return false;
  if (cacheHitRate !== null) return cacheHitRate <= LOW_HIT_RATE;
  return cacheReadTokens !== null && inputTokens > 0 && cacheReadTokens / inputTokens <= LOW_HIT_RATE;
}

/** The mean of what the calls report, else their reads over their input. */
function hitRateOf(points: readonly CachePoint[]): number | null {
  const reported = points.filter(({ cacheReported }) => cacheReported);
  const rates = reported.flatMap(({ cacheHitRate }) => cacheHitRate ?? []);
  if (rates.length > 0) return sum(rates) / rates.length;
  const input = sum(reported.map(({ inputTokens }) => inputTokens));
  const hasReads = reported.some(({ cacheReadTokens }) => cacheReadTokens !== null);
  return hasReads && input > 0
    ? sum(reported.map(({ cacheReadTokens }) => tokensOf(cacheReadTokens))) / input
    : null;
}

/** The points come in order; calls without a session belong to none. */
export function buildCacheTrajectories(points: readonly CachePoint[]): CacheTrajectory[] {
  const sessions = new Map<string, CachePoint[]>();
  for (const point of points) {
    if (point.sessionId === '') continue;
    const known = sessions.get(point.sessionId);
    if (known) known.push(point);
    else sessions.set(point.sessionId, [point]);
  }
  return [...sessions]
    .map(([sessionId, own]) => ({ sessionId, cacheHitRate: hitRateOf(own), points: own }))
    .sort((left, right) => (left.sessionId < right.sessionId ? -1 : 1));
}
