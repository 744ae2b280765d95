import type { ProviderRecord, ProviderSaveInput } from '../../shared/api/provider_records';
import { listsChatModels } from '../../shared/wire_protocol';
import {
  deleteCustomProvider,
  getProviderDetails,
  testProviderConnection,
  upsertCustomProvider,
} from '../data/provider_operations';
import { requireSuccess } from '../data/require_success';
import { notify, toastError } from '../design/notify';
import { requireProvider } from '../providers/model_catalog';
import { createModelDiscovery } from '../providers/model_discovery';
import { findProviderByName } from '../providers/workflow_mapping';
import { onWindowFocus } from '../stores/page_events';
import { announceProviderModels } from '../stores/provider_models_event';
import { providerList } from '../stores/text_models';
import { capabilityCatalog } from './capability_catalog';
import { getCapabilityTexts } from './capability_texts';

const listProviders = (): ProviderRecord[] => [...(providerList.known.get().value ?? [])];

const nameOf = ({ displayName, name }: ProviderRecord) => displayName || name;

/** Sends a change of a provider and fails when the daemon doesn't take it. */
export async function saveProvider(input: ProviderSaveInput, fallback: string): Promise<void> {
  // The daemon would make a new one, without key and models, of what another window has deleted.
  requireProvider(await getProviderDetails(), input.originalName || input.name);
  requireSuccess(await upsertCustomProvider(input), fallback);
}

export async function toggleProviderRecord(provider: ProviderRecord, enabled: boolean): Promise<void> {
  const texts = getCapabilityTexts();
  try {
    await saveProvider({ name: provider.name, enabled }, texts.toggleFailed);
    const listed = listProviders();
    providerList.set(listed.map((other) => (other.name === provider.name ? { ...other, enabled } : other)));
    const say = enabled ? texts.providerEnabled : texts.providerDisabled;
    notify.success(say(nameOf(provider)));
  } catch (error) {
    toastError(error, texts.toggleFailed);
  }
}

/** By provider that has not told its first models: ends the retries. */
const retryStops = new Map<string, () => void>();

/** Later than the word that the provider is saved, which would cover it. */
const tellFound = (count: number) =>
  setTimeout(() => notify.success(getCapabilityTexts().modelsFound(count)));

/**
 * Asks a new provider's service for its models, so that the user can talk with one at once; says so, or why there is
 * none to be had.
 */
export async function findFirstModels(name: string, { isQuiet = false } = {}): Promise<void> {
  retryStops.get(name)?.();
  retryStops.delete(name);
  const provider = findProviderByName(listProviders(), name);
  if (!provider || provider.authType === 'oauth') return;
  const { modelObjects, protocols } = provider;
  // The daemon asks by itself, too, and may have been first.
  if (modelObjects.some(({ source }) => source === 'discovered')) tellFound(modelObjects.length);
  if (modelObjects.length > 0 || !listsChatModels(protocols)) return;
  const discovery = createModelDiscovery({
    upsertCustomProvider,
    getProviderDetails,
    testProviderConnection,
    announceProviderModels,
    getProvider: () => provider,
    getTypedKey: () => '',
    onDiscovered: () => {},
    onSaved: async () => {
      await capabilityCatalog.reloadProviders();
    },
  });
  await discovery.discover();
  const { errorText, noticeText } = discovery.state.get();
  // The user may leave the window to start it.
  if (errorText)
    retryStops.set(
      name,
      onWindowFocus(() => void findFirstModels(name, { isQuiet: true })),
    );
  const found = findProviderByName(listProviders(), name)?.modelObjects.length;
  if (found) tellFound(found);
  else if (errorText && !isQuiet) setTimeout(() => notify.error(errorText));
  else if (noticeText && !isQuiet) setTimeout(() => notify.info(noticeText));
}

/** Answers whether the provider is gone. */
export async function deleteProviderRecord(provider: ProviderRecord): Promise<boolean> {
  const texts = getCapabilityTexts();
  try {
    requireSuccess(await deleteCustomProvider({ name: provider.name }), texts.deleteFailed);
    await capabilityCatalog.reloadProviders();
    notify.success(texts.providerDeleted(nameOf(provider)));
    return true;
  } catch (error) {
    toastError(error, texts.deleteFailed);
    return false;
  }
}
