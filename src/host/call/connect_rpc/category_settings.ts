import { isRecord } from '../../../shared/api/json_record';
import { isNonBlankText } from '../../../shared/api/json_value';

/** Fills in a model entry's ids where it only names its provider and model by `provider` and `model`. */
function withUsableModelIdentity(entry: unknown): unknown {
  if (!isRecord(entry)) return entry;
  const provider = isNonBlankText(entry.providerInstanceId) ? entry.providerInstanceId : entry.provider;
  const model = isNonBlankText(entry.modelId) ? entry.modelId : entry.model;
  return {
    ...entry,
    ...(typeof provider === 'string' && provider !== '' && { providerInstanceId: provider }),
    ...(typeof model === 'string' && model !== '' && { modelId: model }),
  };
}

function normalizeCategory(category: unknown): unknown {
  if (!isRecord(category)) return category;
  const { primaries, defaultPrimary } = category;
  return {
    ...category,
    ...(Array.isArray(primaries) && { primaries: primaries.map(withUsableModelIdentity) }),
    ...(isRecord(defaultPrimary) && { defaultPrimary: withUsableModelIdentity(defaultPrimary) }),
  };
}

/** A copy of the settings in which every model entry can be used by its ids. */
export function normalizeCategorySettings(value: unknown): unknown {
  if (!isRecord(value)) return value;
  const { categories } = value;
  if (!isRecord(categories)) return { ...value };
  const entries = Object.entries(categories).map(([name, category]) => [name, normalizeCategory(category)]);
  return { ...value, categories: Object.fromEntries(entries) };
}
