import type { CategorySettingsAnswer, SaveCategorySettingsInput } from '../category_settings';
import type { JsonRecord } from '../json_record';
import type {
  ActiveModelInput,
  CategoryModelCatalog,
  CompactionResult,
  CompactSessionInput,
  ContextPreviewInput,
  ContextStats,
  ModelCapabilities,
  ModelCapabilitiesInput,
  SessionStorageGcInput,
  SessionStorageGcResult,
} from '../model_records';
import type { UsageBreakdown, UsageOverview, UsageQuery, UsageTimeseries } from '../usage_records';
import { relayedRequest, request } from './table_entry';

export const modelBridge = {
  compactSession: relayedRequest<CompactSessionInput, CompactionResult>('desktop:session-compact'),
  getSessionCompactions: relayedRequest<{ sessionId: string; agentId?: string }, JsonRecord[] | JsonRecord>(
    'desktop:session-compactions',
  ),
  runSessionStorageGc: relayedRequest<SessionStorageGcInput | undefined, SessionStorageGcResult>(
    'desktop:session-storage-gc',
  ),
  getActiveModelCapabilities: relayedRequest<ActiveModelInput, ModelCapabilities>(
    'desktop:active-model-capabilities',
  ),
  getModelCapabilities: relayedRequest<ModelCapabilitiesInput, ModelCapabilities>(
    'desktop:model-capabilities',
  ),
  previewContextStats: relayedRequest<ContextPreviewInput, ContextStats>('desktop:preview-context-stats'),
  getUsageOverview: relayedRequest<UsageQuery, UsageOverview>('desktop:usage-overview'),
  getUsageTimeseries: relayedRequest<UsageQuery, UsageTimeseries>('desktop:usage-timeseries'),
  getUsageBreakdown: relayedRequest<UsageQuery, UsageBreakdown>('desktop:usage-breakdown'),
  getCategoryModelCatalog: relayedRequest<{ category: string }, CategoryModelCatalog>(
    'desktop:category-catalog-get',
  ),
  getCategorySettings: relayedRequest<{ category?: string } | undefined, CategorySettingsAnswer>(
    'desktop:category-settings-get',
  ),
  saveCategorySettings: relayedRequest<SaveCategorySettingsInput, CategorySettingsAnswer>(
    'desktop:category-settings-save',
  ),
};

/** Served by the host, though no member of the bridge sends it. */
export const migrateModelSettingsRequest = request<unknown, unknown>('desktop:models-settings-migrate');
