import type { ModelIdentity } from './model_records';

interface ModelTuning {
  reasoningEffort?: string | null;
  serviceTier?: string | null;
}

/** A model that takes over when those before it in the chain fail. */
export type ModelFallback = ModelIdentity & ModelTuning;

/** A primary model with its chain of fallbacks; older entries lack an id or part of the identity. */
export interface ModelGroup extends Partial<ModelIdentity>, ModelTuning {
  id?: string;
  name?: string | null;
  fallbacks?: ModelFallback[];
  /** False: only the primary is used, whatever the chain holds. */
  degradeEnabled?: boolean;
}

/** The models of one category of a space. */
export interface CategorySettings {
  defaultGroupId?: string | null;
  defaultPrimary?: ModelIdentity | null;
  primaries?: ModelGroup[];
  /** Audio only. */
  voice?: string;
}

export interface CategorySettingsAnswer {
  categories?: Record<string, CategorySettings>;
  updatedAtUnixMs?: number;
}

/** Members that are left out keep their stored value. */
export interface SaveCategorySettingsInput extends CategorySettings {
  category: string;
}
