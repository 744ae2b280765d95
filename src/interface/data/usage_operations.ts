/*
 * Reads usage figures through the bridge, and answers with an empty record of the same shape where
 * the bridge lacks the member.
 */
import type {
  UsageBreakdown,
  UsageOverview,
  UsageQuery,
  UsageTimeseries,
} from '../../shared/api/usage_records';
import { findRequest } from './bridge_operation';

/**
 * A function, so that each empty record carries the time at which it was made.
 */
const noUsage = () => ({ storeStatus: 'unavailable', generatedAtUnixMs: Date.now() }) as const;

export const emptyUsageOverview = (): UsageOverview => ({
  requestCount: 0,
  tokenTotal: 0,
  tokenReportedRequestCount: 0,
  successRate: null,
  tps: null,
  cacheHitRate: null,
  estimatedCostUsd: null,
  priceCoverage: 0,
  unpricedRequestCount: 0,
  ...noUsage(),
});
export const emptyUsageTimeseries = (): UsageTimeseries => ({ points: [], ...noUsage() });
export const emptyUsageBreakdown = (): UsageBreakdown => ({ composition: {}, byModel: [], ...noUsage() });

/**
 * The ?? sees the promise, not its result: only a missing member leads to the empty record, and a
 * failed request still rejects. Without a query the member gets {}.
 */
export async function getUsageOverview(query?: UsageQuery): Promise<UsageOverview> {
  return findRequest('getUsageOverview')?.({ ...query }) ?? emptyUsageOverview();
}

export async function getUsageTimeseries(query?: UsageQuery): Promise<UsageTimeseries> {
  return findRequest('getUsageTimeseries')?.({ ...query }) ?? emptyUsageTimeseries();
}

export async function getUsageBreakdown(query?: UsageQuery): Promise<UsageBreakdown> {
  return findRequest('getUsageBreakdown')?.({ ...query }) ?? emptyUsageBreakdown();
}
