/*
 * Holds the English wording for the capabilities page: its categories, the accounts of a provider,
 * the provider cards and the form that adds an account. The texts are grouped by the part of the
 * page they belong to, and the same words may stand in several groups, so a change of wording in
 * one doesn't reach the others. The Chinese texts set the shape that this object has to follow.
 */
import type { capabilities as reference } from '../zh_cn/capabilities';

/**
 * Some wordings have to be changed together. The sentence with "1 account = 1 card" stands under
 * both `actionCard` and `createModal`, and "Work account" and "Personal account" under both
 * `multiAccount` and `providerCard`. Under `providerTypes` a kind has a short form and a label,
 * which may differ, as "Language model" and "Language model (LLM)" do, or be the same, as for the
 * reasoning model. Apostrophes within the texts are typographic, so they don't end the
 * single-quoted strings.
 */
export const capabilities: typeof reference = {
  title: 'Capabilities',
  subtitle: 'The providers, models, skills and tools of this space',
  categories: {
    all: 'All capabilities',
    providers: 'Providers',
    models: 'Models',
    squads: 'Squads',
    skills: 'Skills',
    mcp: 'MCP',
    events: 'Events',
    tools: 'Tools',
    workflows: 'Workflows',
    connections: 'Connectors',
    memories: 'Space memory',
  },
  multiAccount: {
    bindNewAccount: 'Connect another account',
    bindNewAccountBtn: 'Connect account',
    workAccount: 'Work account',
    personalAccount: 'Personal account',
    workBadge: 'Work',
    personalBadge: 'Personal',
    work: 'Work',
    personal: 'Personal',
    multiAccountInstance: 'Multiple accounts',
    multiAccountInstanceDesc: 'Connect several accounts of one provider, each with its own credentials.',
    ready: 'Ready',
    pendingAuth: 'Needs authorization',
    inlineAuthTitle: 'Authorize account',
    inlineAuthDesc: 'Enter the account’s details and credentials to connect it.',
    accountIdentifier: 'Account ID',
    accountAlias: 'Account alias',
    credentialToken: 'Credential',
    saveAndBind: 'Save and connect',
    cancel: 'Cancel',
    bindSuccess: 'Account connected',
  },
  providerTypes: {
    llm: 'Language model',
    reasoning: 'Reasoning model',
    local: 'Local model',
    llmLabel: 'Language model (LLM)',
    reasoningLabel: 'Reasoning model',
    localLabel: 'Local model',
    localCompute: 'Local compute',
    localComputeLabel: 'Runs on this device',
  },
  providerCard: {
    provider: 'Provider',
    name: 'Name',
    alias: 'Alias',
    type: 'Type',
    workAccount: 'Work account',
    personalAccount: 'Personal account',
    officialProvider: 'Official provider',
    customProvider: 'Custom provider',
    readyStatus: 'Ready',
    pendingAuthStatus: 'Needs authorization',
  },
  actionCard: {
    modelsTitle: 'Add provider account',
    modelsSubtitle:
      'Add another provider account with its own credentials to this space (1 account = 1 card)',
  },
  createModal: {
    addProviderAccount: 'Add provider account',
    addProviderAccountDesc:
      'Add another provider account with its own credentials to this space (1 account = 1 card)',
    providerPresetLabel: 'Provider preset',
    accountIdentifierPlaceholder: 'e.g. name@example.com or a user name',
    accountAliasPlaceholder: 'e.g. Team account',
    baseUrlLabel: 'Base URL',
    baseUrlPlaceholder: 'e.g. https://api.openai.com/v1 or a self-hosted address',
    baseUrlHint: 'You can use a relay or your own endpoint instead',
    apiKeyLabel: 'Credential / API key',
    apiKeyPlaceholder: 'Enter an API key',
    securityEndorsement:
      '🛡️ Credentials are saved in this device’s encrypted credential store (Keychain / DPAPI), never sent to the cloud, 100% isolated, and used only for direct connections.',
    confirmBindAccount: 'Connect account',
    cancel: 'Cancel',
    createSuccess: 'Provider account added',
    providerPresets: {
      openai: {
        name: 'OpenAI',
      },
      anthropic: {
        name: 'Anthropic',
      },
      deepseek: {
        name: 'DeepSeek',
      },
      google: {
        name: 'Google Gemini',
      },
      ollama: {
        name: 'Ollama (local)',
      },
      minimax: {
        name: 'MiniMax',
      },
      custom: {
        name: 'Custom, OpenAI-compatible',
      },
    },
  },
};
