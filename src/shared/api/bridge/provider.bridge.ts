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
import { relayedRequest, request } from './table_entry';

export const providerBridge = {
  getProviderDetails: request<void, ProviderRecord[]>('desktop:providers-get-details'),
  listProviderDrivers: relayedRequest<void, ProviderDriverSpec[]>('desktop:providers-drivers'),
  updateProviderProxy: request<ProviderProxyInput, true>('desktop:provider-update-proxy'),
  toggleProviderEnabled: request<ProviderToggleInput, true>('desktop:provider-toggle-enabled'),
  upsertCustomProvider: relayedRequest<ProviderSaveInput, ProviderSaveResult>(
    'desktop:custom-provider-upsert',
  ),
  deleteCustomProvider: relayedRequest<{ name: string }, ProviderSaveResult>(
    'desktop:custom-provider-delete',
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
