import type {
  ProviderRecord,
  ProviderSaveInput,
  ProviderSaveResult,
} from '../../shared/api/provider_records';
import { deleteCustomProvider, upsertCustomProvider } from '../data/provider_operations';
import { notify, toastError } from '../design/notify';
import { capabilityCatalog } from './capability_catalog';
import { getCapabilityTexts } from './capability_texts';

const nameOf = ({ displayName, name }: ProviderRecord) => displayName || name;

/** Sends a change and fails when the daemon doesn't take it. */
export async function saveProvider(input: ProviderSaveInput, fallback: string): Promise<void> {
  check(await upsertCustomProvider(input), fallback);
}

function check({ success, errorMessage }: ProviderSaveResult, fallback: string): void {
  if (!success) throw new Error(errorMessage || fallback);
}

export async function switchProvider(provider: ProviderRecord, enabled: boolean): Promise<void> {
  const texts = getCapabilityTexts();
  try {
    await saveProvider({ name: provider.name, enabled }, texts.toggleFailed);
    const { providers } = capabilityCatalog.state.get();
    capabilityCatalog.setProviders(
      providers.map((other) => (other.name === provider.name ? { ...other, enabled } : other)),
    );
    const say = enabled ? texts.providerEnabled : texts.providerDisabled;
    notify.success(say(nameOf(provider)));
  } catch (error) {
    toastError(error, texts.toggleFailed);
  }
}

/** Answers whether the provider is gone. */
export async function deleteProvider(provider: ProviderRecord): Promise<boolean> {
  const texts = getCapabilityTexts();
  try {
    check(await deleteCustomProvider({ name: provider.name }), texts.deleteFailed);
    await capabilityCatalog.reloadProviders();
    notify.success(texts.providerDeleted(nameOf(provider)));
    return true;
  } catch (error) {
    toastError(error, texts.deleteFailed);
    return false;
  }
}
