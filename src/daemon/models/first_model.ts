import { type AwaitedModels, isToTalkWith, type Lack } from '../providers/awaited_models';
import type { ProviderStore, StoredProvider } from '../providers/provider_store';
import { identityOf, isScripted, scriptedModels } from '../providers/scripted_models';
import type { SpaceSettings } from '../settings/space_settings';
import { type ChosenModel, chooseModel, type ModelServices } from './choose_model';
import { findAnswering, listConfiguredModels } from './configured_models';

export interface AwaitingServices extends ModelServices {
  awaitedModels: AwaitedModels;
}

/**
 * The choice anew where scripts would answer only for want of a model, whose service may run by now; null where they are
 * wanted, or no service is left to be asked.
 */
export function chooseAwaited(services: AwaitingServices, chosen: ChosenModel): Promise<ChosenModel> | null {
  const { providers, awaitedModels } = services;
  const { model, target, reasoningEffort } = chosen;
  const isWanted = !isScripted(model) || target.modelId !== null || findAnswering(providers.list());
  if (isWanted || !awaitedModels.isOpen) return null;
  return awaitedModels.find().then(() => chooseModel(services, { ...target, reasoningEffort }));
}

/** A provider that the user has added, and why it has no model to talk with. */
export interface LackingProvider {
  name: string;
  address: string;
  lack: Lack;
}

/** The user's providers, with what keeps each from answering; none when one of them can. */
export function listLacking({ providers, awaitedModels }: AwaitingServices): LackingProvider[] {
  const known = providers.list();
  if (findAnswering(known)) return [];
  return known.filter(isToTalkWith).map((provider) => ({
    name: provider.name,
    address: provider.baseUrl ?? '',
    lack: awaitedModels.lackOf(provider),
  }));
}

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

/**
 * Earlier versions have kept a service that had no models yet like one whose models the user has removed. As long as the
 * second scripted model is chosen anywhere, there was none to be removed: the first would have taken its place.
 */
export function awaitFirstModels({
  providers,
  settings,
}: {
  providers: ProviderStore;
  settings: SpaceSettings;
}): void {
  const [, second] = scriptedModels;
  if (second && JSON.stringify(settings.categories('text')).includes(second.modelId))
    providers.awaitFirstModels();
}
