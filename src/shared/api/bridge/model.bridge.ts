/*
 * Describes the requests for session compaction, model capabilities, context and usage figures,
 * and settings by category. The table holds the entries that become bridge functions, while the
 * migration request stands outside it, so MembersOf over the table yields no member for it. Most
 * answers are relayed from the daemon, which leaves the host's side of their type `unknown`.
 */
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
import { byDaemon, relayedRequest, request } from './table_entry';

/**
 * A payload type that includes `undefined` makes the member's argument optional:
 * runSessionStorageGc() and getCategorySettings() may be called with nothing, whereas
 * getCategoryModelCatalog needs its `category`. Saving category settings answers with the same
 * type as reading them, so the caller can show the result without a second read. Take care with
 * the effects when adding an entry: compactSession is `announced`, but runSessionStorageGc is
 * `unannounced` and relies on the page reading again.
 */
export const modelBridge = {
  compactSession: relayedRequest<CompactSessionInput, CompactionResult>(
    'desktop:session-compact',
    'announced',
  ),
  getSessionCompactions: byDaemon(
    relayedRequest<{ sessionId: string; agentId?: string }, JsonRecord[] | JsonRecord>(
      'desktop:session-compactions',
      'reads',
    ),
  ),
  runSessionStorageGc: relayedRequest<SessionStorageGcInput | undefined, SessionStorageGcResult>(
    'desktop:session-storage-gc',
    'unannounced',
  ),
  getActiveModelCapabilities: byDaemon(
    relayedRequest<ActiveModelInput, ModelCapabilities>('desktop:active-model-capabilities', 'reads'),
  ),
  getModelCapabilities: byDaemon(
    relayedRequest<ModelCapabilitiesInput, ModelCapabilities>('desktop:model-capabilities', 'reads'),
  ),
  previewContextStats: byDaemon(
    relayedRequest<ContextPreviewInput, ContextStats>('desktop:preview-context-stats', 'reads'),
  ),
  getUsageOverview: byDaemon(relayedRequest<UsageQuery, UsageOverview>('desktop:usage-overview', 'reads')),
  getUsageTimeseries: byDaemon(
    relayedRequest<UsageQuery, UsageTimeseries>('desktop:usage-timeseries', 'reads'),
  ),
  getUsageBreakdown: byDaemon(relayedRequest<UsageQuery, UsageBreakdown>('desktop:usage-breakdown', 'reads')),
  getCategoryModelCatalog: byDaemon(
    relayedRequest<{ category: string }, CategoryModelCatalog>('desktop:category-catalog-get', 'reads'),
  ),
  getCategorySettings: byDaemon(
    relayedRequest<{ category?: string } | undefined, CategorySettingsAnswer>(
      'desktop:category-settings-get',
      'reads',
    ),
  ),
  saveCategorySettings: byDaemon(
    relayedRequest<SaveCategorySettingsInput, CategorySettingsAnswer>(
      'desktop:category-settings-save',
      'announced',
    ),
  ),
};

/** Served by the host, though no member of the bridge sends it. */
export const migrateModelSettingsRequest = request<unknown, unknown>(
  'desktop:models-settings-migrate',
  'unannounced',
);
