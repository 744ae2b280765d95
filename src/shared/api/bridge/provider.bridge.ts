import { request } from './table_entry';

export const providerBridge = {
  getProviderDetails: request<void, unknown>('desktop:providers-get-details'),
  listProviderDrivers: request<void, unknown>('desktop:providers-drivers'),
  updateProviderProxy: request<unknown, unknown>('desktop:provider-update-proxy'),
  toggleProviderEnabled: request<unknown, unknown>('desktop:provider-toggle-enabled'),
  upsertCustomProvider: request<unknown, unknown>('desktop:custom-provider-upsert'),
  deleteCustomProvider: request<unknown, unknown>('desktop:custom-provider-delete'),
  testProviderConnection: request<unknown, unknown>('desktop:provider-test-connection'),
  getProviderQuota: request<unknown, unknown>('desktop:provider-get-quota'),
  importLocalCodexAuth: request<void, unknown>('desktop:provider-import-codex-auth'),
  loadProviderPanel: request<unknown, unknown>('desktop:provider-panel-load'),
  invokeProviderPanelAction: request<unknown, unknown>('desktop:provider-panel-action'),
  migrateLegacySettings: request<void, unknown>('desktop:migrate-legacy-settings'),
};
