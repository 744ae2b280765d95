import type {
  CodexImportResult,
  ProviderDriverSpec,
  ProviderPanelActionInput,
  ProviderPanelAsset,
  ProviderPanelInput,
  ProviderProxyInput,
  ProviderQuota,
  ProviderQuotaInput,
  ProviderRecord,
  ProviderSaveInput,
  ProviderSaveResult,
  ProviderTestInput,
  ProviderTestResult,
  ProviderToggleInput,
  SettingsMigrationResult,
} from '../provider_records';
import { byDaemon, relayedRequest, request } from './table_entry';

export const providerBridge = {
  getProviderDetails: byDaemon(request<void, ProviderRecord[]>('desktop:providers-get-details')),
  listProviderDrivers: byDaemon(relayedRequest<void, ProviderDriverSpec[]>('desktop:providers-drivers')),
  updateProviderProxy: byDaemon(request<ProviderProxyInput, true>('desktop:provider-update-proxy')),
  toggleProviderEnabled: byDaemon(request<ProviderToggleInput, true>('desktop:provider-toggle-enabled')),
  upsertCustomProvider: byDaemon(
    relayedRequest<ProviderSaveInput, ProviderSaveResult>('desktop:custom-provider-upsert'),
  ),
  deleteCustomProvider: byDaemon(
    relayedRequest<{ name: string }, ProviderSaveResult>('desktop:custom-provider-delete'),
  ),
  testProviderConnection: relayedRequest<ProviderTestInput, ProviderTestResult>(
    'desktop:provider-test-connection',
  ),
  getProviderQuota: relayedRequest<ProviderQuotaInput, ProviderQuota>('desktop:provider-get-quota'),
  importLocalCodexAuth: request<void, CodexImportResult>('desktop:provider-import-codex-auth'),
  loadProviderPanel: request<ProviderPanelInput, ProviderPanelAsset>('desktop:provider-panel-load'),
  invokeProviderPanelAction: relayedRequest<ProviderPanelActionInput, unknown>(
    'desktop:provider-panel-action',
  ),
  migrateLegacySettings: relayedRequest<void, SettingsMigrationResult>('desktop:migrate-legacy-settings'),
};
