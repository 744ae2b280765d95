import type {
  CatalogModel,
  ModelCategory,
  ModelIdentity,
  ModelServiceTier,
} from '../../shared/api/model_records';
import type { ProviderRecord } from '../../shared/api/provider_records';
import { getServiceTiers, getSupportedReasoningEfforts } from '../model_choice/model_options';
import { inferModelCategory, normalizeModelCategory } from './model_category';
import { isSameIdentity, isSameModel } from './model_identity';

/** A model of the catalog that can be named. */
export type CatalogEntry = CatalogModel & Pick<ModelIdentity, 'providerInstanceId' | 'modelId'>;

export const isNamed = (model: Partial<CatalogEntry>): model is CatalogEntry =>
  Boolean(model.providerInstanceId && model.modelId);

/** The known models that could serve a category, and their providers. */
export interface ModelSupply {
  catalog: readonly CatalogEntry[];
  providers: readonly ProviderRecord[];
}

export const CAPABILITY_FILTERS = ['all', 'vision', 'tools', 'thinking'] as const;
export type CapabilityFilter = (typeof CAPABILITY_FILTERS)[number];

const LOOPBACK_ADDRESS = /^(?:https?:\/\/)?(?:127\.0\.0\.1|localhost|\[::1\])(?::\d+)?(?:$|[/?#])/;
const WITHOUT_CREDENTIAL: readonly string[] = ['unconfigured', 'missing', 'not_configured'];

/** Whether a model could answer, as far as its provider's credential tells. */
export function isCandidateAvailable(model: CatalogEntry, providers: readonly ProviderRecord[]): boolean {
  if (model.isRuntimeAvailable === false) return false;
  const provider = providers.find(({ name }) => name === model.providerInstanceId);
  if (!provider) return true;
  if (provider.enabled === false) return false;
  if (!WITHOUT_CREDENTIAL.includes(provider.credentialStatus) || provider.isLocal) return true;
  return LOOPBACK_ADDRESS.test(provider.baseUrl?.trim().toLowerCase() ?? '');
}

/** Whether a group's model could answer. Nobody can say without a catalog. */
export function isMemberAvailable(
  { catalog, providers }: ModelSupply,
  member: Partial<ModelIdentity>,
): boolean {
  const known = catalog.filter((entry) => isSameModel(entry, member));
  return catalog.length === 0 || known.some((entry) => isCandidateAvailable(entry, providers));
}

/** The providers with only those of their models that can hold a conversation here. */
export function keepTalkingModels({ catalog, providers }: ModelSupply): ProviderRecord[] {
  const canTalk = ({ name, modelObjects }: ProviderRecord, modelId: string): boolean => {
    const known = catalog.filter((entry) => isSameModel(entry, { providerInstanceId: name, modelId }));
    if (known.length > 0) return known.some((entry) => isCandidateAvailable(entry, providers));
    const declared = modelObjects.find(({ id }) => id === modelId)?.category;
    return normalizeModelCategory(declared ?? '') === 'text';
  };
  return providers.map((provider) => ({
    ...provider,
    models: provider.models.filter((modelId) => canTalk(provider, modelId)),
  }));
}

const hasCapability = (model: CatalogModel, filter: CapabilityFilter): boolean =>
  ({
    all: true,
    vision: model.supportsVision,
    tools: model.supportsTools,
    thinking: model.supportsThinking,
  })[filter] ?? false;

export function listCandidates(
  { catalog, providers }: ModelSupply,
  category: ModelCategory,
  filter: CapabilityFilter = 'all',
): CatalogEntry[] {
  return catalog.filter(
    (model) =>
      inferModelCategory(model) === category &&
      isCandidateAvailable(model, providers) &&
      hasCapability(model, filter),
  );
}

/** Why no model can serve a category though there are some, each reason with the models that have it. */
export function listObstacles(
  supply: ModelSupply,
  category: ModelCategory,
): (readonly [reason: string, modelIds: string[]])[] {
  if (listCandidates(supply, category).length > 0) return [];
  const obstacles = new Map<string, string[]>();
  for (const model of supply.catalog) {
    const { modelId, runtimeStatus, isRuntimeAvailable } = model;
    if (isRuntimeAvailable !== false || !runtimeStatus || inferModelCategory(model) !== category) continue;
    obstacles.set(runtimeStatus, [...(obstacles.get(runtimeStatus) ?? []), modelId]);
  }
  return [...obstacles];
}

interface ModelTraits {
  reasoning?: boolean;
  efforts: readonly string[];
  serviceTiers: readonly ModelServiceTier[];
}

/** How a model can be tuned: as the catalog says, else as its provider does. */
export function modelTraits({ catalog, providers }: ModelSupply, model: Partial<ModelIdentity>): ModelTraits {
  const item = catalog.find((entry) =>
    model.wireProtocol ? isSameIdentity(entry, model) : isSameModel(entry, model),
  );
  const object = providers
    .find(({ name }) => name === model.providerInstanceId)
    ?.modelObjects?.find(({ id }) => id === model.modelId);
  const reasoning = [item?.reasoning, object?.reasoning].find((value) => typeof value === 'boolean');
  return {
    ...(reasoning !== undefined && { reasoning }),
    efforts: getSupportedReasoningEfforts(item) ?? getSupportedReasoningEfforts(object) ?? [],
    serviceTiers: getServiceTiers(item) ?? getServiceTiers(object) ?? [],
  };
}

/** Models that seem to make images, though their providers list them under something else. */
export const listUndeclaredImageModels = ({ providers }: ModelSupply): string[] => [
  ...new Set(
    providers.flatMap(({ modelObjects }) =>
      modelObjects
        .filter(
          (model) =>
            normalizeModelCategory(model.category ?? '') !== 'image' &&
            inferModelCategory({ modelId: model.id }) === 'image',
        )
        .map(({ id }) => id),
    ),
  ),
];

export type SupplyGap = 'catalog_failed' | 'current_category_no_models' | 'entire_space_no_models';

/** Why there is nothing to choose from, if so. */
export function findSupplyGap(
  { catalog, providers }: ModelSupply,
  hasCatalogFailed: boolean,
): SupplyGap | null {
  if (hasCatalogFailed) return 'catalog_failed';
  if (catalog.length > 0) return null;
  const isUsable = ({ enabled, credentialStatus, isCustom, models }: ProviderRecord) =>
    enabled !== false && (credentialStatus === 'configured' || isCustom || (models?.length ?? 0) > 0);
  return providers.some(isUsable) ? 'current_category_no_models' : 'entire_space_no_models';
}
