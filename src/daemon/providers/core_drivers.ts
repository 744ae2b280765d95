import type { ProviderDriverSpec, ProviderSaveInput } from '../../shared/api/provider_records';
import { CORE_EXTENSION_ID } from '../../shared/core_extension';
import { inSystemLanguage } from '../common/language';
import { ANSWERING_PROTOCOLS, type AnsweringProtocol } from '../model_client/answering_protocol';

const common = {
  extensionPackage: CORE_EXTENSION_ID,
  authType: 'api_key',
  defaultProtocols: ['openai-compatible'],
  capabilities: ['text'],
  configMode: 'standard',
};

const vendor = () => ({
  ...common,
  groupCategory: 'vendor',
  placeholderKey: 'sk-…',
  description: inSystemLanguage({ zh: '官方接口，需要密钥。', en: 'The official interface, with your key.' }),
});

/** The protocol that a provider's service speaks for every model, whatever these are called. */
export function ownProtocolOf({ driverKey }: Pick<ProviderSaveInput, 'driverKey'>): AnsweringProtocol {
  const driver = coreDrivers().find((candidate) => candidate.driverKey === driverKey);
  return ANSWERING_PROTOCOLS.find((known) => known === driver?.defaultProtocols?.[0]) ?? 'openai-compatible';
}

/** The kinds of provider that need no extension: an address and a key are enough. */
export const coreDrivers = (): readonly ProviderDriverSpec[] => [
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
  {
    ...vendor(),
    id: `${CORE_EXTENSION_ID}:openai`,
    driverKey: 'openai',
    name: 'OpenAI',
    defaultProtocols: ['openai-responses'],
    defaultBaseUrl: 'https://api.openai.com/v1',
  },
  {
    ...vendor(),
    id: `${CORE_EXTENSION_ID}:anthropic`,
    driverKey: 'anthropic',
    name: 'Anthropic',
    defaultProtocols: ['anthropic'],
    defaultBaseUrl: 'https://api.anthropic.com/v1',
    placeholderKey: 'sk-ant-…',
  },
  {
    ...vendor(),
    id: `${CORE_EXTENSION_ID}:google`,
    driverKey: 'google',
    name: 'Google Gemini',
    defaultProtocols: ['gemini'],
    defaultBaseUrl: 'https://generativelanguage.googleapis.com/v1beta',
    placeholderKey: 'AIza…',
  },
];

const hostOf = (address: string): string => (URL.canParse(address) ? new URL(address).hostname : '');

/** Whether whoever has made a protocol speaks it at that address. */
export const isMakersAddress = (address: string, protocol: AnsweringProtocol): boolean =>
  coreDrivers().some(
    ({ groupCategory, defaultBaseUrl = '', defaultProtocols = [] }) =>
      groupCategory === 'vendor' &&
      defaultProtocols.includes(protocol) &&
      hostOf(defaultBaseUrl) === hostOf(address),
  );
