import { completeAddress } from '../../shared/addresses';
import { API_KEY_MASK, type ProviderSaveInput } from '../../shared/api/provider_records';
import { inLocale } from '../texts/bilingual_text';
import type { CapabilityItem } from './capability_item';
import { typedKeyOf } from './provider_accounts';
import {
  type ProviderPreset,
  presetModelsOfDriver,
  presetNameOf,
  providerGroupCategory,
} from './provider_presets';

export interface NewProviderForm {
  groupName: string;
  accountAlias: string;
  baseUrl: string;
  apiKey: string;
}

export const beginNewProvider = (preset: ProviderPreset): NewProviderForm => ({
  groupName: presetNameOf(preset),
  accountAlias: presetNameOf(preset),
  baseUrl: preset.defaultBaseUrl,
  apiKey: '',
});

interface NewProvider extends NewProviderForm {
  authType: 'oauth' | 'api_key';
}

function readForm(form: NewProviderForm, preset: ProviderPreset): NewProvider {
  const groupName = form.groupName.trim();
  return {
    groupName,
    accountAlias: form.accountAlias.trim() || groupName,
    baseUrl: (!preset.fixedBaseUrl && completeAddress(form.baseUrl)) || preset.defaultBaseUrl,
    apiKey: typedKeyOf(form.apiKey),
    authType: preset.defaultAuthType === 'oauth' ? 'oauth' : 'api_key',
  };
}

/** The record with which a provider comes into being: its first account and the models of its preset included. */
export function buildNewProvider(form: NewProviderForm, preset: ProviderPreset): ProviderSaveInput {
  const { groupName, accountAlias, baseUrl, apiKey, authType } = readForm(form, preset);
  const models = presetModelsOfDriver(preset);
  return {
    name: groupName,
    displayName: groupName,
    type: preset.id,
    driverKey: preset.id,
    officialProvider: preset.id,
    providerType: preset.id,
    ...(preset.extensionPackage && { extensionPackage: preset.extensionPackage }),
    protocols: [...preset.defaultProtocols],
    baseUrl,
    ...(apiKey && { key: apiKey }),
    ...(models.length > 0 && {
      models: models.map(({ id }) => id),
      modelObjects: models.map((model) => ({ ...model, wireProtocol: model.protocol })),
    }),
    groupCategory: providerGroupCategory(preset),
    accounts: [
      {
        accountId: accountAlias,
        alias: accountAlias,
        ...(apiKey && { key: apiKey }),
        ...(apiKey && authType === 'api_key' && { maskedKey: API_KEY_MASK }),
        authType,
        enabled: true,
        preferred: true,
        isDefault: true,
      },
    ],
    enabled: true,
  };
}

function nameProviderType({ isLocal, configMode, capabilities }: ProviderPreset): string {
  if (isLocal) return inLocale({ zh: '本地模型 (Local)', en: 'Model on this computer' });
  const makes = capabilities.map((capability) => capability.toLowerCase());
  const isVideo = makes.includes('video') && !makes.includes('text');
  return configMode === 'workflow_mappings' || isVideo
    ? inLocale({ zh: '视频生成 (Video)', en: 'Video generation' })
    : inLocale({ zh: '大语言模型 (LLM)', en: 'Language model' });
}

/** The new provider as an entry of the capabilities page. */
export function describeNewProvider(form: NewProviderForm, preset: ProviderPreset): CapabilityItem {
  const { groupName, accountAlias, baseUrl, apiKey, authType } = readForm(form, preset);
  const id = `app-model-backend-${encodeURIComponent(groupName)}`;
  const isReady = apiKey !== '' || preset.defaultAuthType === 'none';
  return {
    id,
    category: 'providers',
    key: `data.model_provider.${id}`,
    title: groupName,
    summary: inLocale({
      zh: `${accountAlias} · 端点：${baseUrl}。`,
      en: `${accountAlias} · ${baseUrl}`,
    }),
    content: inLocale({
      zh: `【${groupName} 供应商配置】

1. 供应商组：${groupName}。
2. 首个账号：${accountAlias}。
3. Base URL：${baseUrl}。
4. 授权状态：${isReady ? '已就绪' : '待授权'}。`,
      en: `${groupName}

1. Provider: ${groupName}
2. First account: ${accountAlias}
3. Base URL: ${baseUrl}
4. Access: ${isReady ? 'ready' : 'needs a key'}`,
    }),
    statusText: isReady
      ? inLocale({ zh: '已就绪', en: 'Ready' })
      : inLocale({ zh: '待授权 · 需输入 API Key', en: 'Needs an API key' }),
    providerName: groupName,
    providerType: nameProviderType(preset),
    accountGroupKey: 'model_providers',
    accountInfo: {
      providerId: preset.id,
      accountId: accountAlias,
      accountAlias,
      baseUrl,
      authType,
      isReady,
      enabled: true,
      ...(apiKey && { credentialMasked: '••••••••' }),
    },
  };
}
