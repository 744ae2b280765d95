import type { ModelGroup } from '../../shared/api/category_settings';
import { lowered } from '../../shared/api/json_value';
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

/** Whether one of a group's providers is there and switched on. Nobody can say before they are known. */
export function canGroupAnswer(group: ModelGroup, providers: readonly OfferingProvider[]): boolean {
  const members = group.degradeEnabled === false ? [group] : [group, ...(group.fallbacks ?? [])];
  const names = new Set(
    providers.filter(({ enabled }) => enabled !== false).map(({ name }) => lowered(name)),
  );
  return providers.length === 0 || members.some((member) => names.has(lowered(member.providerInstanceId)));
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
