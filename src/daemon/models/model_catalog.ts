/*
 * Joins the scripted models and those of the configured providers into one list, and picks a
 * single model from it by name. The list is built anew for each call, and the lookup goes through
 * the same list. A lookup either returns a model that can answer or throws, so its callers need no
 * check of their own.
 */
import { inSystemLanguage } from '../common/language';
import { Refusal } from '../common/refusal';
import type { ProviderStore } from '../providers/provider_store';
import { type CatalogModel, currentNameOf, scriptedModels } from '../providers/scripted_models';
import { listConfiguredModels } from './configured_models';

/** Every model, the scripted ones first. */
export function listModels(providers: ProviderStore): CatalogModel[] {
  const configured = listConfiguredModels(providers.list());
  return [...scriptedModels, ...configured.map((model) => providers.windows.fit(model))];
}

/** The model of that name; refuses one that isn't there or can't answer. */
export function requireModel(
  providers: ProviderStore,
  providerInstanceId: string | null,
  modelId: string,
): CatalogModel {
  const named = providerInstanceId === null ? null : currentNameOf(providerInstanceId);
  // The filter below compares names exactly, so a name that the store finds is swapped for the
  // stored one. Null lets every provider match.
  const wanted = named === null ? null : (providers.findNamed(named)?.name ?? named);
  const models = listModels(providers).filter(
    (candidate) =>
      candidate.modelId === modelId && (wanted === null || candidate.providerInstanceId === wanted),
  );
  // Without a provider, several models may share the id: one that can answer wins over an earlier
  // one that can't. The fallback only lends its status to the refusal.
  const model = models.find(({ isRuntimeAvailable }) => isRuntimeAvailable) ?? models[0];
  if (model?.isRuntimeAvailable) return model;
  const name = providerInstanceId ? `${providerInstanceId}/${modelId}` : modelId;
  const reason =
    model?.runtimeStatus ?? inSystemLanguage({ zh: '没有供应商提供它。', en: 'No provider offers it.' });
  throw new Refusal('failed_precondition', `[MODEL_NOT_AVAILABLE] ${name}: ${reason}`);
}
