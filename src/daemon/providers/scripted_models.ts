import type { ModelIdentity } from '../../shared/api/model_records';

export interface CatalogModel extends ModelIdentity {
  displayName: string;
  category: string;
  maxContextTokens: number;
  /** Its service doesn't tell that size; models on this computer mostly have less. */
  windowGuess?: 'nearby' | 'remote';
  /** Kept free for the answer. */
  maxOutputTokens: number;
  /** The longest answer that the model's service allows, where it says so. */
  mostOutputTokens?: number;
  /** The model takes PDFs as they are, as far as its service says so. */
  readsDocuments?: boolean;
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

export const SCRIPTED_PROVIDER = 'Scripts';

/** The provider's name in earlier versions; histories and clients may still use it. */
export const EARLIER_SCRIPTED_PROVIDER = 'stand-in';

export const currentNameOf = (provider: string): string =>
  provider === EARLIER_SCRIPTED_PROVIDER ? SCRIPTED_PROVIDER : provider;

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
export const scriptedModels: readonly [CatalogModel, ...CatalogModel[]] = [swift, thorough];

export const isScripted = (model: Pick<ModelIdentity, 'providerInstanceId'>): boolean =>
  currentNameOf(model.providerInstanceId) === SCRIPTED_PROVIDER;

/** A model's name among all, as `identityOf` has it in parts. */
export const nameOfModel = ({
  providerInstanceId,
  modelId,
}: Pick<ModelIdentity, 'providerInstanceId' | 'modelId'>): string => `${providerInstanceId}/${modelId}`;

export function identityOf({ providerInstanceId, modelId, wireProtocol }: ModelIdentity): ModelIdentity {
  return { providerInstanceId, modelId, wireProtocol };
}
