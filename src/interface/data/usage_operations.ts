import type {
  UsageBreakdown,
  UsageOverview,
  UsageQuery,
  UsageTimeseries,
} from '../../shared/api/usage_records';
import { findRequest } from './bridge_operation';

const noUsage = () => ({ storeStatus: 'unavailable', generatedAtUnixMs: Date.now() }) as const;

export async function getUsageOverview(query?: UsageQuery): Promise<UsageOverview> {
  return (
    findRequest('getUsageOverview')?.({ ...query }) ?? {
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
    }
  );
}

export async function getUsageTimeseries(query?: UsageQuery): Promise<UsageTimeseries> {
  return findRequest('getUsageTimeseries')?.({ ...query }) ?? { points: [], ...noUsage() };
}

export async function getUsageBreakdown(query?: UsageQuery): Promise<UsageBreakdown> {
  return findRequest('getUsageBreakdown')?.({ ...query }) ?? { composition: {}, byModel: [], ...noUsage() };
}
