/*
 * Describes the requests that list, change and test model providers, fetch their quota and drive
 * their panels. Some answers come from the host under a fixed type, others are relayed from the
 * daemon; both kinds are the same object at run time and differ only in the compiler's view of
 * what the host returns.
 */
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

/**
 * Changes to providers are `unannounced`, so after toggleProviderEnabled, for example, the page
 * must have getProviderDetails read again. testProviderConnection counts as `reads` because it
 * alters nothing that the windows show. invokeProviderPanelAction is `own` and answers `unknown`,
 * so a caller has to narrow the value before using it.
 */
export const providerBridge = {
  getProviderDetails: byDaemon(request<void, ProviderRecord[]>('desktop:providers-get-details', 'reads')),
  listProviderDrivers: byDaemon(
    relayedRequest<void, ProviderDriverSpec[]>('desktop:providers-drivers', 'reads'),
  ),
  updateProviderProxy: byDaemon(
    request<ProviderProxyInput, true>('desktop:provider-update-proxy', 'unannounced'),
  ),
  toggleProviderEnabled: byDaemon(
    request<ProviderToggleInput, true>('desktop:provider-toggle-enabled', 'unannounced'),
  ),
  upsertCustomProvider: byDaemon(
    relayedRequest<ProviderSaveInput, ProviderSaveResult>('desktop:custom-provider-upsert', 'unannounced'),
  ),
  deleteCustomProvider: byDaemon(
    relayedRequest<{ name: string }, ProviderSaveResult>('desktop:custom-provider-delete', 'unannounced'),
  ),
  testProviderConnection: relayedRequest<ProviderTestInput, ProviderTestResult>(
    'desktop:provider-test-connection',
    'reads',
  ),
  getProviderQuota: relayedRequest<ProviderQuotaInput, ProviderQuota>('desktop:provider-get-quota', 'reads'),
  importLocalCodexAuth: request<void, CodexImportResult>('desktop:provider-import-codex-auth', 'unannounced'),
  loadProviderPanel: request<ProviderPanelInput, ProviderPanelAsset>('desktop:provider-panel-load', 'reads'),
  invokeProviderPanelAction: relayedRequest<ProviderPanelActionInput, unknown>(
    'desktop:provider-panel-action',
    'own',
  ),
  migrateLegacySettings: relayedRequest<void, SettingsMigrationResult>(
    'desktop:migrate-legacy-settings',
    'unannounced',
  ),
};
