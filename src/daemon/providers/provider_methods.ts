import type { JsonRecord } from '../../shared/api/json_record';
import type { ProviderModelObject, ProviderSaveInput } from '../../shared/api/provider_records';
import type { Daemon } from '../daemon';
import { modelCatalog, SCRIPTED_PROVIDER } from '../models/model_catalog';
import type { MethodTable, RecordRouteTable } from '../server/method_table';
import { Refusal } from '../server/refusal';
import { optionalText, requiredText, textList } from '../server/request_fields';
import { ownProviderName } from './core_drivers';
import type { StoredProvider } from './provider_store';
import { testProvider } from './test_provider';

const KEY_MASK = '••••';

const ownProvider = {
  name: SCRIPTED_PROVIDER,
  displayName: ownProviderName,
  type: 'official',
  officialProvider: SCRIPTED_PROVIDER,
  protocols: ['openai-compatible'],
  modelObjects: modelCatalog.map(
    ({
      modelId,
      displayName,
      category,
      wireProtocol,
      maxContextTokens,
      maxOutputTokens,
    }): ProviderModelObject => ({
      maxContextTokens,
      maxOutputTokens,
      id: modelId,
      displayName,
      category,
      protocol: wireProtocol,
    }),
  ),
  credentialStatus: 'configured',
  authType: 'none',
  enabled: true,
  isLocal: true,
  groupCategory: 'official',
};

/** A provider as clients may see it: with masks in place of its keys. */
function withoutKeys({ key, accounts: stored, ...provider }: StoredProvider): object {
  // Somebody without any key has no account: local services want none.
  const accounts = stored?.filter((account) => key || account.key || account.authType === 'oauth');
  return {
    ...provider,
    ...(key && { credentialStatus: 'configured' }),
    ...(accounts && {
      accounts: accounts.map(({ key: accountKey, ...account }) => ({
        ...account,
        ...(accountKey && { maskedKey: KEY_MASK }),
      })),
    }),
  };
}

function changeProvider(daemon: Daemon, name: string, changes: Partial<ProviderSaveInput>): object {
  if (name === SCRIPTED_PROVIDER) {
    throw new Refusal('failed_precondition', 'The built-in provider cannot be changed.');
  }
  if (!daemon.providers.find(name)) throw new Refusal('not_found', `Provider not found: ${name}`);
  return withoutKeys(daemon.providers.save({ ...changes, name }));
}

export const providerMethods: MethodTable = {
  ListProviders: (daemon) => ({ providers: [ownProvider, ...daemon.providers.list().map(withoutKeys)] }),

  UpsertProvider(daemon, request) {
    const name = requiredText(request, 'name');
    if (name === SCRIPTED_PROVIDER) {
      throw new Refusal('failed_precondition', 'The built-in provider cannot be changed.');
    }
    const input: ProviderSaveInput & JsonRecord = { ...request, name };
    daemon.providers.save(input);
    return { success: true, name, requiresRestart: false };
  },

  DeleteProvider(daemon, request) {
    const name = requiredText(request, 'name');
    daemon.providers.remove(name);
    return { success: true, name, requiresRestart: false };
  },

  ProxyProvider: (daemon, request) =>
    changeProvider(daemon, requiredText(request, 'providerName'), {
      proxy: optionalText(request, 'proxy') ?? undefined,
    }),

  ToggleProvider: (daemon, request) =>
    changeProvider(daemon, requiredText(request, 'name'), { enabled: request.enabled !== false }),

  /** With the stored key where the client, which never has it, sends none. */
  TestProvider(daemon, request) {
    const name = optionalText(request, 'providerName') ?? '';
    if (name === SCRIPTED_PROVIDER) {
      return { success: true, latencyMs: 0, models: modelCatalog.map(({ modelId }) => modelId) };
    }
    const stored = daemon.providers.find(name);
    const storedKey = stored?.key ?? stored?.accounts?.find(({ key }) => key)?.key;
    return testProvider({
      providerName: name,
      baseUrl: optionalText(request, 'baseUrl') ?? stored?.baseUrl,
      key: optionalText(request, 'key') ?? storedKey,
      proxy: optionalText(request, 'proxy') ?? undefined,
      protocols: textList(request, 'protocols'),
    });
  },
};

export const providerRoutes: RecordRouteTable = {
  'GET /api/v1/providers/drivers': (daemon) => daemon.extensions.providerDrivers(),

  'POST /api/rpc/provider/quota/get': (_daemon, request) => ({
    providerName: requiredText(request, 'instanceName'),
    accountId: optionalText(request, 'accountId') ?? '',
    supportStatus: 'unsupported',
    statusMessage: 'The stand-in daemon reads no quotas.',
    observedAtUnixMs: Date.now(),
    accountQuotas: [],
  }),

  'POST /api/rpc/provider/codex/import-local': () => ({
    success: false,
    errorMessage: 'The stand-in daemon imports no sign-ins.',
  }),

  /** There is no earlier version of these settings that could be taken over. */
  'POST /api/rpc/models/settings/migrate-legacy': () => ({ success: true, migratedCount: 0 }),
};
