import { request } from './table_entry';

export const modelBridge = {
  compactSession: request<unknown, unknown>('desktop:session-compact'),
  getSessionCompactions: request<unknown, unknown>('desktop:session-compactions'),
  runSessionStorageGc: request<unknown, unknown>('desktop:session-storage-gc'),
  getActiveModelCapabilities: request<unknown, unknown>('desktop:active-model-capabilities'),
  getModelCapabilities: request<unknown, unknown>('desktop:model-capabilities'),
  previewContextStats: request<unknown, unknown>('desktop:preview-context-stats'),
  getUsageOverview: request<unknown, unknown>('desktop:usage-overview'),
  getUsageTimeseries: request<unknown, unknown>('desktop:usage-timeseries'),
  getUsageBreakdown: request<unknown, unknown>('desktop:usage-breakdown'),
  getCategoryModelCatalog: request<unknown, unknown>('desktop:category-catalog-get'),
  getCategorySettings: request<unknown, unknown>('desktop:category-settings-get'),
  saveCategorySettings: request<unknown, unknown>('desktop:category-settings-save'),
};

/** Served by the host, though no member of the bridge sends it. */
export const migrateModelSettingsRequest = request<unknown, unknown>('desktop:models-settings-migrate');
