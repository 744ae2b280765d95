import type { RecentModelCall } from '../../../shared/api/usage_records';
import { sum } from '../../../shared/sum';
import { tokensOf } from './context_items';

/** Gathers the calls that name no session. */
export const UNKNOWN_SESSION = 'unknown';

export const sessionIdOf = ({ sessionId }: RecentModelCall): string => sessionId || UNKNOWN_SESSION;

/** One call can take several requests to the model. */
export const requestsOf = ({ runtimeRequestCount, cacheReportedRequestCount }: RecentModelCall): number =>
  Math.max(1, runtimeRequestCount ?? cacheReportedRequestCount ?? 1);

/** The input of one request of a call, on average. */
export const perRequestInput = (call: RecentModelCall): number =>
  Math.round(tokensOf(call.inputTokens) / requestsOf(call));

export interface ContextSessionSummary {
  sessionId: string;
  /** Empty for calls without a session. */
  label: string;
  tokens: number;
  peakInputTokens: number;
  /** The mean of the rates that its calls report. */
  cacheRate: number | null;
  lastTimestamp: number;
}

/** The sessions of the calls, the heaviest first. */
export function summariseSessions(calls: readonly RecentModelCall[]): ContextSessionSummary[] {
  const sessions = new Map<string, RecentModelCall[]>();
  for (const call of calls) {
    const known = sessions.get(sessionIdOf(call));
    if (known) known.push(call);
    else sessions.set(sessionIdOf(call), [call]);
  }
  return [...sessions]
    .map(([sessionId, own]) => {
      const rates = own.flatMap(({ cacheHitRate }) => cacheHitRate ?? []);
      const agentName = own.find(({ agentName: name }) => name?.trim())?.agentName?.trim();
      const name = agentName ? `${agentName} · ${sessionId}` : sessionId;
      return {
        sessionId,
        label: sessionId === UNKNOWN_SESSION ? '' : name,
        tokens: sum(own.map(({ tokenTotal }) => tokensOf(tokenTotal))),
        peakInputTokens: Math.max(...own.map(perRequestInput)),
        cacheRate: rates.length > 0 ? sum(rates) / rates.length : null,
        lastTimestamp: Math.max(...own.map(({ timestampUnixMs = 0 }) => timestampUnixMs)),
      };
    })
    .sort((left, right) => right.tokens - left.tokens || right.lastTimestamp - left.lastTimestamp);
}

/** The session whose context is the fullest: what the user most likely wants to look into. */
export const findFullestSession = (
  sessions: readonly ContextSessionSummary[],
): ContextSessionSummary | undefined =>
  sessions.toSorted(
    (left, right) => right.peakInputTokens - left.peakInputTokens || right.lastTimestamp - left.lastTimestamp,
  )[0];
