import type { ReadableAtom } from 'nanostores';
import type { JsonRecord } from '../../shared/api/json_record';
import { finiteOrNull } from '../../shared/api/json_value';
import type { CatalogModel } from '../../shared/api/model_records';
import type { ProviderRecord } from '../../shared/api/provider_records';
import { getCategoryModelCatalog } from '../data/model_operations';
import { getProviderDetails } from '../data/provider_operations';
import { createReadRepeats } from '../stores/read_repeats';
import type { FindCapacity } from './context_usage';

const DEFAULT_CAPACITY = 128_000;
const DEFAULT_RESERVE = 8_000;

const CAPACITY_FIELDS = ['maxContextTokens', 'contextWindow', 'contextLength', 'contextSize'];
const RESERVE_FIELDS = ['maxOutputTokens', 'maxTokens'];

function firstCount(model: JsonRecord | undefined, names: readonly string[]): number | undefined {
  return names.map((name) => finiteOrNull(model?.[name]) ?? 0).find((count) => count > 0);
}

function indexModels(
  providers: readonly ProviderRecord[],
  catalog: readonly CatalogModel[],
): ReadonlyMap<string, JsonRecord> {
  const models = new Map<string, JsonRecord>();
  for (const { name, modelObjects = [] } of providers) {
    for (const model of modelObjects) {
      const id = model.id?.toLowerCase();
      if (!id) continue;
      for (const mark of [':', '/']) models.set(`${name.toLowerCase()}${mark}${id}`, model);
      if (!models.has(id)) models.set(id, model);
    }
  }
  // The catalog has the sizes that the models were found to have.
  for (const { providerInstanceId, modelId, maxContextTokens, maxOutputTokens } of catalog) {
    if (!providerInstanceId || !modelId) continue;
    const size = { maxContextTokens, maxOutputTokens };
    models.set(`${providerInstanceId}/${modelId}`.toLowerCase(), size);
  }
  return models;
}

/** How much the models of the providers can hold, for whoever shows how full their contexts are. */
export function createModelCapacities(shown: ReadableAtom) {
  let models: ReadonlyMap<string, JsonRecord> = new Map();
  let isReading = false;
  const repeats = createReadRepeats(shown, rebuildProviderModelIndex);

  const findCapacity: FindCapacity = (providerName, modelId) => {
    const id = modelId.toLowerCase();
    const model = models.get(`${providerName.toLowerCase()}/${id}`) ?? models.get(id);
    return {
      capacityTokens: firstCount(model, CAPACITY_FIELDS) ?? DEFAULT_CAPACITY,
      reservedOutputTokens: firstCount(model, RESERVE_FIELDS) ?? DEFAULT_RESERVE,
    };
  };

  async function rebuildProviderModelIndex(): Promise<void> {
    if (isReading) return;
    isReading = true;
    const [providers, catalog] = await Promise.all([
      getProviderDetails().catch(() => null),
      getCategoryModelCatalog({ category: 'text' }).catch(() => null),
    ]);
    isReading = false;
    // The sizes known so far still serve.
    if (providers) models = indexModels(providers, catalog?.items ?? []);
    if (providers && catalog) repeats.end();
    else repeats.noteFailure();
  }

  return { findCapacity, rebuildProviderModelIndex };
}

export type ModelCapacities = ReturnType<typeof createModelCapacities>;
