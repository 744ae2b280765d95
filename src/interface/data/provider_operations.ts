import type {
  CodexImportResult,
  ProviderProxyInput,
  ProviderQuota,
  ProviderQuotaInput,
  ProviderRecord,
  ProviderSaveInput,
  ProviderSaveResult,
  ProviderTestInput,
  ProviderTestResult,
  ProviderToggleInput,
} from '../../shared/api/provider_records';
import { inLocale } from '../texts/bilingual_text';
import { plainSnapshot } from './bridge_access';
import { findRequest, notAvailableFor, requestOperation, requireRequest } from './bridge_operation';
import { broadcastCategorySettingsChanged } from './capability_operations';
import { changeOf, createFlights, withSingleFlightTimeout } from './shared_reads';

const UNAVAILABLE = 'Desktop bridge unavailable';

const providerLists = createFlights<ProviderRecord[]>();

export async function getProviderDetails(): Promise<ProviderRecord[]> {
  if (!findRequest('getProviderDetails')) return [];
  return withSingleFlightTimeout(providerLists, 'getProviderDetails', () =>
    requireRequest('getProviderDetails')(),
  );
}

export { getProviderDetails as listProviders };

export async function getProviderQuota(input: ProviderQuotaInput): Promise<ProviderQuota> {
  return requireRequest('getProviderQuota', notAvailableFor)(plainSnapshot(input));
}

export async function updateProviderProxy(input: ProviderProxyInput): Promise<boolean> {
  return (await changeOf(providerLists, findRequest('updateProviderProxy')?.(plainSnapshot(input)))) ?? false;
}

export async function toggleProviderEnabled(input: ProviderToggleInput): Promise<boolean> {
  return (
    (await changeOf(providerLists, findRequest('toggleProviderEnabled')?.(plainSnapshot(input)))) ?? false
  );
}

/** With the providers the daemon may change which model answers by default. */
async function changeProviders<Answer>(change: Answer | Promise<Answer>): Promise<Answer> {
  const answer = await changeOf(providerLists, change);
  broadcastCategorySettingsChanged('text');
  return answer;
}

const unsavedProvider = (): ProviderSaveResult => ({
  success: false,
  requiresRestart: false,
  errorMessage: UNAVAILABLE,
});

export async function upsertCustomProvider(input: ProviderSaveInput): Promise<ProviderSaveResult> {
  const save = findRequest('upsertCustomProvider');
  return (await changeProviders(save?.(plainSnapshot(input)))) ?? unsavedProvider();
}

export { upsertCustomProvider as upsertProvider };

export async function deleteCustomProvider(input: { name: string }): Promise<ProviderSaveResult> {
  const remove = findRequest('deleteCustomProvider');
  return (await changeProviders(remove?.(plainSnapshot(input)))) ?? unsavedProvider();
}

export async function testProviderConnection(input: ProviderTestInput): Promise<ProviderTestResult> {
  const test = findRequest('testProviderConnection');
  return test?.(plainSnapshot(input)) ?? { success: false, latencyMs: 0, errorMessage: UNAVAILABLE };
}

export const importLocalCodexAuth = requestOperation(
  'importLocalCodexAuth',
  (): CodexImportResult => ({ success: false, errorMessage: UNAVAILABLE }),
);
export const migrateLegacySettings = requestOperation('migrateLegacySettings', () => ({
  success: false,
  errorMessage: UNAVAILABLE,
}));

export const listProviderDrivers = requestOperation('listProviderDrivers', () => []);

/** The configuration page that an extension brings for a provider. */
export const loadProviderPanel = requestOperation('loadProviderPanel', () => {
  throw new Error(
    inLocale({
      zh: '宿主面板通道尚未接通，插件面板暂不可用；请继续使用通用设置。',
      en: 'The extension’s panel can’t be shown here. Please use the general settings.',
    }),
  );
});
export const invokeProviderPanelAction = requestOperation('invokeProviderPanelAction', () => {
  throw new Error('PANEL_BRIDGE_UNAVAILABLE');
});
