import type { ModelGroup } from '../../shared/api/category_settings';
import { lowered } from '../../shared/api/json_value';
import type { ModelIdentity } from '../../shared/api/model_records';
import type { ProviderRecord } from '../../shared/api/provider_records';

/** A model as one provider offers it. */
interface DirectModelEntry {
  providerInstanceId: string;
  modelId: string;
  displayName: string;
}

type OfferingProvider = Pick<ProviderRecord, 'name' | 'displayName' | 'enabled' | 'models'>;

/** Equal for the same model of the same provider, however it is written. */
export const pairMatchKey = (provider: string, modelId: string): string =>
  `${lowered(provider)}:${lowered(modelId)}`;

/** Every model of every provider that is switched on, each once. */
export function flattenProviderModels(providers: readonly OfferingProvider[] | null | undefined) {
  const entries = new Map<string, DirectModelEntry>();
  for (const { name, displayName, enabled, models } of providers ?? []) {
    const providerInstanceId = name.trim();
    if (enabled === false || providerInstanceId === '') continue;
    for (const model of models ?? []) {
      const modelId = model.trim();
      const key = pairMatchKey(providerInstanceId, modelId);
      if (modelId === '' || entries.has(key)) continue;
      entries.set(key, {
        providerInstanceId,
        modelId,
        displayName: displayName?.trim() || providerInstanceId,
      });
    }
  }
  return [...entries.values()];
}

/** Which of a group's models answers, and whether it is gone: then none can, and it is the first. */
export function findAnswering<Model extends Partial<ModelIdentity>>(
  members: readonly Model[],
  providers: readonly OfferingProvider[] | null | undefined,
) {
  const keyOf = ({ providerInstanceId = '', modelId = '' }: Partial<ModelIdentity>) =>
    pairMatchKey(providerInstanceId, modelId);
  const offered = new Set(flattenProviderModels(providers).map(keyOf));
  const answering = members.find((member) => offered.has(keyOf(member)));
  // Nobody can say before the providers are known.
  return { model: answering ?? members[0], isGone: !answering && Boolean(providers?.length) };
}

export function isPairOffered(
  providerName: string,
  modelId: string,
  providers: readonly OfferingProvider[] | null | undefined,
): boolean {
  const wanted = pairMatchKey(providerName, modelId);
  return flattenProviderModels(providers).some(
    (entry) => pairMatchKey(entry.providerInstanceId, entry.modelId) === wanted,
  );
}

/** A group is named by its id, or in older choices by its name. */
export function modelGroupMatches({ id, name }: ModelGroup, groupId: string): boolean {
  return id === groupId || (!!name?.trim() && lowered(name) === lowered(groupId));
}
