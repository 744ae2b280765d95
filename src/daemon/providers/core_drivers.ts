import type { ProviderDriverSpec } from '../../shared/api/provider_records';
import { CORE_EXTENSION_ID } from '../capabilities/core_capabilities';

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
    name: '脚本模型',
    groupCategory: 'official',
    authType: 'none',
    isLocal: true,
    description: '按脚本回答的内置模型，无需密钥。',
  },
  {
    ...common,
    id: `${CORE_EXTENSION_ID}:ollama`,
    driverKey: 'ollama',
    name: 'Ollama 本地',
    groupCategory: 'local',
    authType: 'none',
    isLocal: true,
    defaultBaseUrl: 'http://localhost:11434/v1',
    description: '本机 Ollama 的 OpenAI 兼容接口。',
  },
  {
    ...common,
    id: `${CORE_EXTENSION_ID}:custom`,
    driverKey: 'custom',
    name: '自定义 OpenAI 兼容',
    groupCategory: 'local',
    defaultBaseUrl: 'https://api.example.com/v1',
    placeholderKey: 'sk-…',
    description: '任意 OpenAI 兼容接口。',
  },
];
