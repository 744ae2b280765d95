import type { ProviderStore, StoredProvider } from '../providers/provider_store';
import { type CatalogModel, identityOf, isScripted, scriptedModels } from '../providers/scripted_models';
import type { SpaceSettings } from '../settings/space_settings';
import { listConfiguredModels } from './configured_models';

/** The first model of the user's providers that answers. */
export const findAnswering = (providers: readonly StoredProvider[]): CatalogModel | undefined =>
  listConfiguredModels(providers).find(({ isRuntimeAvailable }) => isRuntimeAvailable);

/**
 * The first model that the user connects answers wherever only scripts did; when the last one is gone, scripts do again.
 * In between the choice is the user's.
 */
export function followFirstModel(
  { providers, settings }: { providers: ProviderStore; settings: SpaceSettings },
  before: readonly StoredProvider[],
): void {
  const now = providers.list();
  const first = findAnswering(now);
  if (Boolean(first) === Boolean(findAnswering(before))) return;
  const known = listConfiguredModels(now);
  settings.replaceModels(
    (wanted) =>
      isScripted(wanted) ||
      !known.some(
        ({ providerInstanceId, modelId }) =>
          providerInstanceId === wanted.providerInstanceId && modelId === wanted.modelId,
      ),
    identityOf(first ?? scriptedModels[0]),
  );
}
