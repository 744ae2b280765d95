import { isNonBlankText } from '../../shared/api/json_value';
import type { ModelCategory } from '../../shared/api/model_records';
import type {
  ProviderModelObject,
  ProviderRecord,
  ProviderSaveInput,
  ProviderSaveResult,
} from '../../shared/api/provider_records';
import { canTalk } from '../../shared/talking_models';
import { requireSuccess } from '../data/require_success';
import type { ProviderCatalog } from '../models/provider_model_objects';
import { inferModelWireProtocol } from '../models/wire_protocol';
import { getProvidersTexts } from './providers_texts';

export interface ProviderCatalogClient {
  upsertCustomProvider(input: ProviderSaveInput): Promise<ProviderSaveResult>;
  getProviderDetails(): Promise<ProviderRecord[]>;
}

const protocolOf = ({ protocol, wireProtocol }: ProviderModelObject): string =>
  protocol || wireProtocol || '';

/** Entries that a person or a driver has put there, whatever the service lists. */
const isPinned = ({ source }: ProviderModelObject) => source === 'manual' || source === 'preset';

const catalogOf = (modelObjects: ProviderModelObject[]): ProviderCatalog => ({
  models: [...new Set(modelObjects.map(({ id }) => id))],
  protocols: [...new Set(modelObjects.flatMap(({ protocol }) => protocol || []))],
  modelObjects,
});

/** The catalog of a provider with what its service lists now in place of what it listed before. */
export function mergeDiscoveredModels(
  provider: Pick<ProviderRecord, 'protocols' | 'modelObjects'>,
  discoveredIds: readonly string[],
  upstream: readonly ProviderModelObject[],
): ProviderCatalog {
  const { protocols, modelObjects: existing = [] } = provider;
  const discovered = discoveredIds.flatMap((id): ProviderModelObject[] => {
    const entries = existing.filter((entry) => entry.id === id);
    const found = upstream.find((entry) => entry.id === id);
    const bases = entries.length > 0 ? entries.filter((entry) => !isPinned(entry)) : [undefined];
    return bases.map((known) => {
      const { category: _declared, ...merged } = { ...known, ...found, id };
      const category = [found?.category, known?.category].find(isNonBlankText);
      // Entries of one model are told apart by their protocols, which then have to stay.
      const kept = entries.length > 1 && known && protocolOf(known);
      const protocol = kept || inferModelWireProtocol({ ...merged, category }, protocols);
      return { ...merged, protocol, ...(category && { category }), source: 'discovered' };
    });
  });
  const keep = (entry: ProviderModelObject): ProviderModelObject => ({
    ...entry,
    protocol: protocolOf(entry) || inferModelWireProtocol(entry, protocols),
  });
  const others = existing.filter(
    (entry) => !isPinned(entry) && entry.source !== 'discovered' && !discoveredIds.includes(entry.id),
  );
  return catalogOf([...discovered, ...existing.filter(isPinned).map(keep), ...others.map(keep)]);
}

interface ManualModel {
  modelId: string;
  category: ModelCategory;
  protocol: string;
}

/** Whether there is nothing left to declare of a model. */
export const isListedModel = (
  { modelObjects = [] }: ProviderRecord,
  { modelId, category, protocol }: ManualModel,
): boolean =>
  modelObjects.some(
    (entry) =>
      entry.id === modelId &&
      protocolOf(entry) === protocol &&
      (category === 'text' ? canTalk(entry) : entry.category === category),
  );

/** The catalog with one more model; throws what is wrong with it. */
export function addManualModel(provider: ProviderRecord, model: ManualModel): ProviderCatalog {
  const { modelId, category, protocol } = model;
  const texts = getProvidersTexts();
  const { models, modelObjects = [], protocols = [] } = provider;
  if (modelId === '') throw new Error(texts.modelIdRequired);
  if (protocol === '') throw new Error(texts.protocolRequired);
  if (isListedModel(provider, model)) throw new Error(texts.modelKnown);
  const declared = { id: modelId, protocol, wireProtocol: protocol, category, source: 'manual' };
  const entries = modelObjects.filter(({ id }) => id === modelId);
  // One entry takes the new protocol; several have one each.
  const present =
    entries.find((entry) => protocolOf(entry) === protocol) ??
    (entries.length === 1 ? entries[0] : undefined);
  return {
    models: [...new Set([...(models ?? modelObjects.map(({ id }) => id)), modelId])].sort(),
    protocols: [...new Set([...protocols, protocol])],
    modelObjects: present
      ? modelObjects.map((entry) => (entry === present ? { ...entry, ...declared } : entry))
      : [...modelObjects, declared],
  };
}

/** Throws when the provider is gone, for the user to read. */
export function requireProvider(providers: readonly ProviderRecord[], name: string): ProviderRecord {
  const known = providers.find((provider) => provider.name === name);
  if (!known) throw new Error(getProvidersTexts().providerGone);
  return known;
}

/** The provider with the models that the daemon has by now: a catalog is saved whole, and another window may add to it. */
export async function withStoredModels(
  client: Pick<ProviderCatalogClient, 'getProviderDetails'>,
  provider: ProviderRecord,
): Promise<ProviderRecord> {
  const { models, modelObjects, protocols } = requireProvider(
    await client.getProviderDetails(),
    provider.name,
  );
  return {
    ...provider,
    models,
    modelObjects,
    protocols: [...new Set([...provider.protocols, ...protocols])],
  };
}

/** Whether a stored provider offers an entry as it was sent. */
const holdsEntry = ({ modelObjects }: ProviderRecord, sent: ProviderModelObject): boolean =>
  modelObjects.some(
    (entry) =>
      entry.id === sent.id &&
      protocolOf(entry) === protocolOf(sent) &&
      (entry.category ?? '') === (sent.category ?? ''),
  );

/**
 * Saves a provider's models and answers the provider as stored; throws when it doesn't hold the given entries, or,
 * where none are given, any others than the catalog's.
 */
export async function saveProviderCatalog(
  client: ProviderCatalogClient,
  name: string,
  catalog: ProviderCatalog & Pick<ProviderSaveInput, 'baseUrl'>,
  given?: readonly ProviderModelObject[],
): Promise<ProviderRecord> {
  const texts = getProvidersTexts();
  const answer = await client.upsertCustomProvider({ name, ...catalog });
  requireSuccess(answer, texts.modelUnsaved);
  const stored = (await client.getProviderDetails()).find((provider) => provider.name === name);
  const hasOthers = !given && stored?.modelObjects.length !== catalog.modelObjects.length;
  if (!stored || hasOthers || !(given ?? catalog.modelObjects).every((entry) => holdsEntry(stored, entry))) {
    throw new Error(texts.modelDiffers);
  }
  return stored;
}
