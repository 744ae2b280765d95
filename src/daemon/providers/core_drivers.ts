import type { ProviderDriverSpec } from '../../shared/api/provider_records';
import { CORE_EXTENSION_ID } from '../capabilities/core_capabilities';
import { inSystemLanguage } from '../language';

export const ownProviderName = inSystemLanguage({ zh: '脚本模型', en: 'Scripts' });

const common = {
  extensionPackage: CORE_EXTENSION_ID,
  authType: 'api_key',
  defaultProtocols: ['openai-compatible'],
  capabilities: ['text'],
  configMode: 'standard',
};

/** The kinds of provider that need no extension. Only the first one's models answer here. */
export const coreDrivers: readonly ProviderDriverSpec[] = [
  {
    ...common,
    id: `${CORE_EXTENSION_ID}:stand-in`,
    driverKey: 'stand-in',
    name: ownProviderName,
    groupCategory: 'official',
    authType: 'none',
    isLocal: true,
    description: inSystemLanguage({
      zh: '按脚本回答的内置模型，无需密钥。',
      en: 'Built-in models that answer from scripts, without a key.',
    }),
  },
  {
    ...common,
    id: `${CORE_EXTENSION_ID}:ollama`,
    driverKey: 'ollama',
    name: inSystemLanguage({ zh: 'Ollama 本地', en: 'Ollama on this computer' }),
    groupCategory: 'local',
    authType: 'none',
    isLocal: true,
    defaultBaseUrl: 'http://localhost:11434/v1',
    description: inSystemLanguage({
      zh: '本机 Ollama 的 OpenAI 兼容接口。',
      en: 'The OpenAI-compatible interface of Ollama on this computer.',
    }),
  },
  {
    ...common,
    id: `${CORE_EXTENSION_ID}:custom`,
    driverKey: 'custom',
    name: inSystemLanguage({ zh: '自定义 OpenAI 兼容', en: 'Other, OpenAI-compatible' }),
    groupCategory: 'local',
    defaultBaseUrl: 'https://api.example.com/v1',
    placeholderKey: 'sk-…',
    description: inSystemLanguage({ zh: '任意 OpenAI 兼容接口。', en: 'Any OpenAI-compatible interface.' }),
  },
];
