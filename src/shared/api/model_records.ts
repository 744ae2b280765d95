import type { FileReference, ModelTargetInput } from './sessions/types';

export const MODEL_CATEGORIES = ['text', 'image', 'video', 'audio', 'music', 'search', 'decision'] as const;

export type ModelCategory = (typeof MODEL_CATEGORIES)[number];

/** One model of one configured provider. Only complete identities are ever saved. */
export interface ModelIdentity {
  providerInstanceId: string;
  modelId: string;
  wireProtocol: string;
}

/** Asks which model a turn would use: the session's, the given one, or the space's default. */
export interface ActiveModelInput extends ModelTargetInput {
  projectId: string;
  mode: 'solo' | 'team';
  sessionId?: string | null;
  resetModelToDefault?: boolean | null;
}

export interface ModelCapabilitiesInput {
  /** Either of the two names the provider. */
  provider?: string;
  providerInstanceId?: string;
  model: string;
  category?: string;
  wireProtocol?: string;
}

export interface ModelServiceTier {
  id: string;
  name?: string;
  description?: string;
}

/** A model's limits and abilities, as far as the daemon knows them. */
export interface ModelCapabilities {
  maxContextTokens?: number;
  supportsVision?: boolean;
  supportsTools?: boolean;
  supportsThinking?: boolean;
  supportsAttachments?: boolean;
  reasoning?: boolean;
  serviceTiers?: ModelServiceTier[];
  supportedReasoningEfforts?: string[] | null;
  [member: string]: unknown;
}

/** A model that the catalog offers for a category. */
export interface CatalogModel extends ModelCapabilities, Partial<ModelIdentity> {
  category?: string;
  modalities?: { input?: string[]; output?: string[] };
  voices?: { id?: string; label?: string; name?: string }[];
  isRuntimeAvailable?: boolean;
  runtimeStatus?: string;
}

export interface CategoryModelCatalog {
  items?: CatalogModel[];
}

export interface ContextPreviewInput extends ActiveModelInput {
  userPrompt?: string | null;
  fileReferences?: FileReference[];
  attachmentIds?: string[];
  /** Tells the answers of quickly repeated requests apart. */
  draftRevision: number;
}

interface ContextShare {
  count?: number;
  provenance?: string;
}

/** How full the model's context would be with the next request. */
export interface ContextStats {
  capacityTokens?: number | null;
  /** The model's service doesn't tell how much it can take. */
  isCapacityAssumed?: boolean;
  usedTokens?: number | null;
  reservedOutputTokens?: number | null;
  provenance?: string;
  calculationMethod?: string | null;
  breakdown?: {
    system?: ContextShare;
    currentUser?: ContextShare;
    tools?: ContextShare;
    history?: ContextShare;
    reference?: ContextShare;
    other?: ContextShare;
  };
  owner?: {
    perspective?: string;
    scope?: string;
    projectId?: string | null;
    sessionId?: string | null;
    mode?: string;
    providerName?: string | null;
    modelId?: string | null;
    draftRevision?: number | null;
    requestId?: string | null;
    stepIndex?: number | null;
  };
}

export interface CompactSessionInput {
  sessionId: string;
  agentId?: string;
  /** Without one the daemon chooses. */
  strategy?: string;
  focus?: string;
}

export interface CompactionResult {
  tokensBefore?: number;
  tokensAfter?: number;
}

export interface SessionStorageGcInput {
  agentId?: string;
  /** Only counts what would go, unless this is false. */
  dryRun?: boolean;
  force?: boolean;
}

export interface SessionStorageGcResult {
  deletedMessages?: number;
  reclaimedBytes?: number;
}
