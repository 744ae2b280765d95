import type { JsonRecord } from '../../shared/api/json_record';
import type {
  ProviderDriverSpec,
  ProviderModelObject,
  ProviderSaveInput,
} from '../../shared/api/provider_records';
import { inSystemLanguage, type Wording } from '../common/language';
import { notFound, Refusal } from '../common/refusal';
import { optionalText, requiredName, requiredText, textList } from '../common/request_fields';
import type { MethodTable, RecordRouteTable } from '../wire/method_table';
import type { AwaitedModels } from './awaited_models';
import { anyKeyOf, type ProviderStore, readKey, type StoredProvider } from './provider_store';
import { SCRIPTED_PROVIDER, scriptedModels } from './scripted_models';
import { testProvider } from './test_provider';

interface Parts {
  extensions: { providerDrivers(): readonly ProviderDriverSpec[] };
  providers: ProviderStore;
  awaitedModels: AwaitedModels;
}

const KEY_MASK = '••••';

const ownProvider = {
  name: SCRIPTED_PROVIDER,
  type: 'official',
  officialProvider: SCRIPTED_PROVIDER,
  protocols: ['openai-compatible'],
  modelObjects: scriptedModels.map(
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

const builtIn: Wording = { zh: '内置供应商不能修改。', en: 'The built-in provider cannot be changed.' };

function changeProvider(daemon: Parts, name: string, changes: Partial<ProviderSaveInput>): object {
  if (name === SCRIPTED_PROVIDER) {
    throw new Refusal('failed_precondition', builtIn);
  }
  if (!daemon.providers.find(name)) throw notFound({ zh: '供应商', en: 'Provider' }, name);
  return withoutKeys(daemon.providers.save({ ...changes, name }));
}

export const providerMethods: MethodTable<Parts> = {
  async ListProviders(daemon) {
    await daemon.awaitedModels.find();
    return { providers: [ownProvider, ...daemon.providers.list().map(withoutKeys)] };
  },

  UpsertProvider(daemon, request) {
    const name = requiredName(request, 'name');
    if (name === SCRIPTED_PROVIDER) {
      throw new Refusal('failed_precondition', builtIn);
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
      return { success: true, latencyMs: 0, models: scriptedModels.map(({ modelId }) => modelId) };
    }
    const stored = daemon.providers.find(name);
    return testProvider({
      providerName: name,
      baseUrl: optionalText(request, 'baseUrl') ?? stored?.baseUrl,
      key: readKey(request.key) || (stored && anyKeyOf(stored)),
      proxy: optionalText(request, 'proxy') ?? undefined,
      protocols: textList(request, 'protocols'),
    });
  },
};

export const providerRoutes: RecordRouteTable<Parts> = {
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
    errorMessage: inSystemLanguage({
      zh: '替身守护进程不能导入登录信息。',
      en: 'The stand-in daemon imports no sign-ins.',
    }),
  }),

  /** There is no earlier version of these settings that could be taken over. */
  'POST /api/rpc/models/settings/migrate-legacy': () => ({ success: true, migratedCount: 0 }),
};
