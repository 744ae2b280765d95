import type { ModelIdentity } from '../../shared/api/model_records';
import type { ProviderStore } from '../providers/provider_store';
import { Refusal } from '../server/refusal';
import { listConfiguredModels } from './configured_models';

export interface CatalogModel extends ModelIdentity {
  displayName: string;
  category: string;
  maxContextTokens: number;
  maxOutputTokens: number;
  modalities?: { input: string[]; output: string[] };
  supportsVision?: boolean;
  supportsTools?: boolean;
  supportsThinking?: boolean;
  supportsAttachments?: boolean;
  reasoning?: boolean;
  reasoningLevels?: string[];
  isRuntimeAvailable: boolean;
  /** Why it isn't available. */
  runtimeStatus?: string;
}

export const SCRIPTED_PROVIDER = 'stand-in';

const provider = {
  providerInstanceId: SCRIPTED_PROVIDER,
  wireProtocol: 'openai-compatible',
  isRuntimeAvailable: true,
};

const swift: CatalogModel = {
  ...provider,
  modelId: 'script-swift',
  displayName: 'Script Swift',
  category: 'text',
  modalities: { input: ['text', 'image'], output: ['text'] },
  maxContextTokens: 128_000,
  maxOutputTokens: 8_000,
  supportsVision: true,
  supportsTools: true,
  supportsThinking: false,
  supportsAttachments: true,
  reasoning: false,
  reasoningLevels: [],
};

const thorough: CatalogModel = {
  ...swift,
  modelId: 'script-thorough',
  displayName: 'Script Thorough',
  maxContextTokens: 200_000,
  maxOutputTokens: 32_000,
  supportsThinking: true,
  reasoning: true,
  reasoningLevels: ['low', 'medium', 'high'],
};

/** The models that answer from scripts. */
export const modelCatalog: readonly CatalogModel[] = [swift, thorough];

export const isScripted = (model: ModelIdentity): boolean => model.providerInstanceId === SCRIPTED_PROVIDER;

export function identityOf({ providerInstanceId, modelId, wireProtocol }: ModelIdentity): ModelIdentity {
  return { providerInstanceId, modelId, wireProtocol };
}

/** Every model, the scripted ones first. */
export function listModels(providers: ProviderStore): CatalogModel[] {
  return [...modelCatalog, ...listConfiguredModels(providers.list())];
}

/** The model of that name; refuses one that isn't there or can't answer. */
export function requireModel(
  providers: ProviderStore,
  providerInstanceId: string | null,
  modelId: string,
): CatalogModel {
  const models = listModels(providers).filter(
    (candidate) =>
      candidate.modelId === modelId &&
      (providerInstanceId === null || candidate.providerInstanceId === providerInstanceId),
  );
  const model = models.find(({ isRuntimeAvailable }) => isRuntimeAvailable) ?? models[0];
  if (model?.isRuntimeAvailable) return model;
  const name = providerInstanceId ? `${providerInstanceId}/${modelId}` : modelId;
  const reason = model?.runtimeStatus ?? 'No provider offers it.';
  throw new Refusal('failed_precondition', `[MODEL_NOT_AVAILABLE] ${name}: ${reason}`);
}
