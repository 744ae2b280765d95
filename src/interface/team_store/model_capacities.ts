/*
 * Answers how many tokens a model's context holds and how many are reserved for its output.
 * Provider records and the text catalog are folded into one index with lower-case keys, recomputed
 * when either store changes. The lookup tries provider and id together before the bare id, and
 * falls back to fixed defaults, so an unknown model gets two numbers too.
 */
import { computed } from 'nanostores';
import type { JsonRecord } from '../../shared/api/json_record';
import { finiteOrNull } from '../../shared/api/json_value';
import type { CatalogModel } from '../../shared/api/model_records';
import type { ProviderRecord } from '../../shared/api/provider_records';
import { providerList, textCatalog } from '../stores/text_models';
import type { FindCapacity } from './context_usage';

const DEFAULT_CAPACITY = 128_000;
const DEFAULT_RESERVE = 8_000;

const CAPACITY_FIELDS = ['maxContextTokens', 'contextWindow', 'contextLength', 'contextSize'];
const RESERVE_FIELDS = ['maxOutputTokens', 'maxTokens'];

/**
 * The order of the names is their precedence, and a zero counts as missing: maxContextTokens 0
 * with contextWindow 32000 gives 32000.
 */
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
      // Local and Gemma give local:gemma and local/gemma, so an id that already carries its
      // provider is found as well.
      for (const mark of [':', '/']) models.set(`${name.toLowerCase()}${mark}${id}`, model);
      // The first provider to list an id keeps the bare key.
      if (!models.has(id)) models.set(id, model);
    }
  }
  // The catalog has the sizes that the models were found to have.
  for (const { providerInstanceId, modelId, maxContextTokens, maxOutputTokens } of catalog) {
    if (!providerInstanceId || !modelId) continue;
    const size = { maxContextTokens, maxOutputTokens };
    // Runs after the providers and replaces the whole record under this key, whose other size
    // fields then no longer count.
    models.set(`${providerInstanceId}/${modelId}`.toLowerCase(), size);
  }
  return models;
}

const models = computed([providerList.known, textCatalog.known], (providers, catalog) =>
  indexModels(providers.value ?? [], catalog.value ?? []),
);

/** How much the model can hold, for whoever shows how full its context is. */
export const findCapacity: FindCapacity = (providerName, modelId) => {
  const id = modelId.toLowerCase();
  const model = models.get().get(`${providerName.toLowerCase()}/${id}`) ?? models.get().get(id);
  return {
    capacityTokens: firstCount(model, CAPACITY_FIELDS) ?? DEFAULT_CAPACITY,
    reservedOutputTokens: firstCount(model, RESERVE_FIELDS) ?? DEFAULT_RESERVE,
  };
};
