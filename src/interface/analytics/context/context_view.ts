/*
 * Gathers usage records into the one object that describes the context of a session or of the
 * whole period. describeContext narrows the calls to the scope, picks the items, derives the
 * current input and the window, and passes these on to judge how full the window is and how many
 * requests still fit. The calls have to be sorted newest first before that, since the latest call
 * and the main call are found by position. In the cache figures null stands for what wasn't
 * reported, as opposed to a measured zero.
 */
import type { JsonRecord } from '../../../shared/api/json_record';
import type { ContextItem, RecentModelCall } from '../../../shared/api/usage_records';
import { sum } from '../../../shared/sum';
import type { UsageRecords } from '../query/usage_cache';
import { breakdownContextItems, tokensOf } from './context_items';
import {
  type ContextSessionSummary,
  perRequestInput,
  requestsOf,
  sessionIdOf,
  summariseSessions,
} from './context_sessions';
import type { PartNames } from './context_texts';
import type { ContextScope } from './context_tiles';
import { contextWindowForModel, countContextModelFamilies, resolveContextWindow } from './context_windows';
import { estimateSessionComposition } from './session_composition';

/** Smaller requests are side jobs that don't carry the conversation. */
const SIDE_JOB_TOKENS = 1000;

const isContextCall = ({ category, tokenTotal = 0 }: { category?: string; tokenTotal?: number }): boolean =>
  category === 'text' || category === 'decision' || tokenTotal > 0;
const newestFirst = (left: RecentModelCall, right: RecentModelCall): number =>
  (right.timestampUnixMs ?? 0) - (left.timestampUnixMs ?? 0);
/**
 * A whole of zero or null gives null instead of a division by zero, while a part of 0 gives a true
 * 0.
 */
const shareOf = (part: number | null, whole: number | null): number | null =>
  part !== null && whole ? part / whole : null;

interface CacheFigures {
  reportedRequests: number;
  runtimeRequests: number | null;
  read: number | null;
  written: number | null;
  uncached: number | null;
  hitRate: number | null;
  coverage: number | null;
}

function readSessionCache(calls: readonly RecentModelCall[]): CacheFigures {
  const reported = calls.filter(
    ({ cacheReadTokens, cacheReportedRequestCount = 0 }) =>
      cacheReadTokens != null || cacheReportedRequestCount > 0,
  );
  // A call stands for at least one request, even when its counts are missing or 0.
  const runtimeRequests = sum(
    calls.map((call) => Math.max(1, call.runtimeRequestCount ?? call.cacheReportedRequestCount ?? 0)),
  );
  const reportedRequests = sum(
    reported.map(({ cacheReportedRequestCount = 0 }) => Math.max(1, cacheReportedRequestCount)),
  );
  const input = sum(reported.map(({ inputTokens }) => tokensOf(inputTokens)));
  const read =
    reported.length > 0 ? sum(reported.map(({ cacheReadTokens }) => tokensOf(cacheReadTokens))) : null;
  // One reporting call without cacheCreationTokens makes written null, as a partial sum would pass
  // for a complete one. The input is taken to include the cached reads, so uncached is the
  // difference, kept at 0 or above.
  return {
    reportedRequests,
    runtimeRequests,
    read,
    written: reported.some(({ cacheCreationTokens }) => cacheCreationTokens == null)
      ? null
      : sum(reported.map(({ cacheCreationTokens }) => tokensOf(cacheCreationTokens))),
    uncached: read === null ? null : Math.max(0, input - read),
    hitRate: shareOf(read, input),
    coverage: shareOf(reportedRequests, runtimeRequests),
  };
}

function readPeriodCache({ overview, breakdown }: UsageRecords): CacheFigures {
  const composition = breakdown.contextComposition;
  const reportedRequests = overview.cacheReportedRequestCount ?? composition?.cacheReportedRequestCount ?? 0;
  const runtimeRequests = overview.runtimeRequestCount ?? composition?.runtimeRequestCount ?? null;
  // With no reporting request these figures turn to null, so that a stored 0 isn't shown as a
  // measured one. Coverage skips this test and can be 0.
  const ifReported = (value: number | null | undefined) => (reportedRequests > 0 ? (value ?? null) : null);
  return {
    reportedRequests,
    runtimeRequests,
    read: ifReported(overview.cacheReadTokens ?? composition?.cacheReadTokens),
    written: ifReported(overview.cacheCreationTokens ?? composition?.cacheCreationTokens),
    uncached: ifReported(overview.uncachedInputTokens ?? composition?.uncachedInputTokens),
    hitRate: ifReported(overview.cacheHitRate ?? composition?.cacheHitRate),
    coverage:
      overview.cacheCoverage ?? composition?.cacheCoverage ?? shareOf(reportedRequests, runtimeRequests),
  };
}

export type WindowStatus = 'full' | 'high' | 'healthy' | 'unknown';

function judgeWindow(currentInput: number, contextWindow: number | undefined): WindowStatus {
  if (!contextWindow) return 'unknown';
  const share = currentInput / contextWindow;
  // For a window of 200,000, high begins at 120,000 and still holds at 170,000; anything above
  // that is full.
  if (share > 0.85) return 'full';
  return share >= 0.6 ? 'high' : 'healthy';
}

/** How many more requests of the present size the window takes; null where nobody can say, or for none. */
function estimateRoom(
  calls: readonly RecentModelCall[],
  currentInput: number,
  contextWindow: number | undefined,
): number | null {
  // Cached reads are taken off, so this is the fresh input per request. With no calls it is 0 / 0,
  // and the NaN fails the test of next > 0 below and ends as null.
  const average =
    sum(
      calls.map(({ inputTokens, cacheReadTokens }) =>
        Math.max(0, tokensOf(inputTokens) - tokensOf(cacheReadTokens)),
      ),
    ) / sum(calls.map(requestsOf));
  // Calls from before a summary, or to a model with another window, may have taken more than there is now.
  const next = Math.min(average, currentInput);
  // A quotient below 1 is floored to 0, which the || turns into null, so a room of 0 isn't
  // returned.
  return contextWindow && contextWindow > currentInput && next > 0
    ? Math.floor((contextWindow - currentInput) / next) || null
    : null;
}

export interface ContextView {
  scope: ContextScope;
  sessions: ContextSessionSummary[];
  /** Of the scope, the newest first. */
  calls: RecentModelCall[];
  latestCall: RecentModelCall | undefined;
  items: ContextItem[];
  currentInput: number;
  contextWindow: number | undefined;
  /** Several models with windows of their own. */
  isAggregated: boolean;
  windowStatus: WindowStatus;
  room: number | null;
  cache: CacheFigures;
}

interface ContextViewInput {
  records: UsageRecords;
  chosenModelId: string | undefined;
  selectedSession: string | null;
  /** The stored messages of the selected session, once they are there. */
  history: readonly JsonRecord[] | undefined;
  texts: PartNames;
}

/** The context of one session, or of all of them together. */
export function describeContext({
  records,
  chosenModelId,
  selectedSession,
  history,
  texts,
}: ContextViewInput): ContextView {
  const { overview, breakdown } = records;
  const allCalls = (breakdown.recentCalls ?? []).filter(isContextCall).sort(newestFirst);
  const sessions = summariseSessions(allCalls);
  const isSession = selectedSession !== null;
  const calls = isSession ? allCalls.filter((call) => sessionIdOf(call) === selectedSession) : allCalls;
  // A selected session without calls falls back to the newest call of all sessions, so latestCall
  // may belong to another one.
  const latestCall = calls[0] ?? allCalls[0];
  // While the history is absent or empty, a session shows the composition of the period's
  // breakdown.
  const items =
    isSession && history?.length
      ? estimateSessionComposition(history, texts)
      : breakdownContextItems(breakdown.contextComposition, texts);

  // The calls are newest first, so this finds the newest with at least 1000 tokens per request,
  // and otherwise takes the newest of any size.
  const mainCall = calls.find((call) => perRequestInput(call) >= SIDE_JOB_TOKENS) ?? calls[0];
  const peak = sessions.find(({ sessionId }) => sessionId === selectedSession)?.peakInputTokens ?? 0;
  const currentInput = isSession
    ? (mainCall && perRequestInput(mainCall)) || peak
    : sum(items.map(({ tokens }) => tokensOf(tokens)));

  const modelIds = breakdown.byModel.filter(isContextCall).map(({ modelId = '' }) => modelId);
  // The first value present wins: the rules for the models, then the overview's fields. Only a
  // session may go by its latest call's model, because over the whole period one model can't speak
  // for the others.
  const contextWindow =
    resolveContextWindow(chosenModelId, modelIds) ??
    overview.contextWindowTokens ??
    overview.maxContextTokens ??
    overview.contextWindow ??
    (isSession ? contextWindowForModel(latestCall?.modelId ?? '') : undefined);
  // A session that has no calls gets the period's cache figures, not figures of its own.
  return {
    scope: isSession ? 'session' : 'global',
    sessions,
    calls,
    latestCall,
    items,
    currentInput,
    contextWindow,
    isAggregated: !isSession && countContextModelFamilies(modelIds) > 1,
    windowStatus: judgeWindow(currentInput, contextWindow),
    room: estimateRoom(calls, currentInput, contextWindow),
    cache: isSession && calls.length > 0 ? readSessionCache(calls) : readPeriodCache(records),
  };
}
