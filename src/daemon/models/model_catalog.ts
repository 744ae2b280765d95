import type { ModelIdentity } from '../../shared/api/model_records';
import { Refusal } from '../server/refusal';

export interface CatalogModel extends ModelIdentity {
  displayName: string;
  category: string;
  modalities: { input: string[]; output: string[] };
  maxContextTokens: number;
  maxOutputTokens: number;
  supportsVision: boolean;
  supportsTools: boolean;
  supportsThinking: boolean;
  supportsAttachments: boolean;
  reasoning: boolean;
  reasoningLevels: string[];
  isRuntimeAvailable: boolean;
}

const provider = {
  providerInstanceId: 'stand-in',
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

export const modelCatalog: readonly CatalogModel[] = [swift, thorough];

export function identityOf({ providerInstanceId, modelId, wireProtocol }: ModelIdentity): ModelIdentity {
  return { providerInstanceId, modelId, wireProtocol };
}

/** The model of that name; refuses one that the catalog lacks. */
export function requireModel(providerInstanceId: string | null, modelId: string): CatalogModel {
  const model = modelCatalog.find(
    (candidate) =>
      candidate.modelId === modelId &&
      (providerInstanceId === null || candidate.providerInstanceId === providerInstanceId),
  );
  if (!model) {
    const name = providerInstanceId ? `${providerInstanceId}/${modelId}` : modelId;
    const known = modelCatalog.map((candidate) => `${candidate.providerInstanceId}/${candidate.modelId}`);
    throw new Refusal(
      'failed_precondition',
      `[MODEL_NOT_AVAILABLE] The stand-in daemon has no model ${name}. It offers ${known.join(' and ')}.`,
    );
  }
  return model;
}
