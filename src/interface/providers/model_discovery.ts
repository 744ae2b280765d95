import { atom, readonlyType } from 'nanostores';
import { isNonBlankText } from '../../shared/api/json_value';
import type {
  ProviderModelObject,
  ProviderRecord,
  ProviderTestInput,
  ProviderTestResult,
} from '../../shared/api/provider_records';
import { requireSuccess } from '../data/require_success';
import { formatErrorMessage } from '../design/notify';
import { changerOf } from '../stores/change_state';
import {
  mergeDiscoveredModels,
  type ProviderCatalogClient,
  saveProviderCatalog,
  withStoredModels,
} from './model_catalog';
import { getProvidersTexts } from './providers_texts';

interface ModelDiscoveryState {
  phase: 'discovering' | 'saving' | null;
  errorText: string;
  noticeText: string;
}

interface ModelDiscoverySurroundings extends ProviderCatalogClient {
  testProviderConnection(input: ProviderTestInput): Promise<ProviderTestResult>;
  announceProviderModels(providerName: string): void;
  /** As it is being edited at this moment. */
  getProvider(): ProviderRecord;
  /** Typed and not saved yet; otherwise the service is asked with the stored one. */
  getTypedKey(): string;
  onDiscovered(ids: string[], records: ProviderModelObject[]): void;
  onSaved(provider: ProviderRecord): Promise<void> | void;
}

/** The settings that decide which models a service lists, and the models that have come of it. */
const fingerprintOf = ({ name, baseUrl, proxy, protocols, modelObjects }: ProviderRecord): string =>
  JSON.stringify([
    name,
    baseUrl,
    proxy,
    protocols,
    modelObjects.map(({ id, protocol, wireProtocol, category, source }) => [
      id,
      protocol || wireProtocol,
      category,
      source,
    ]),
  ]);

/** Asks a provider's service for its models and takes them into the provider's catalog. */
export function createModelDiscovery(surroundings: ModelDiscoverySurroundings) {
  const state = atom<ModelDiscoveryState>({ phase: null, errorText: '', noticeText: '' });
  const set = changerOf(state);
  let isStopped = false;

  async function takeOver(provider: ProviderRecord, result: ProviderTestResult): Promise<void> {
    const texts = getProvidersTexts();
    const ids = [...new Set(result.models?.filter(isNonBlankText))];
    const records = result.modelObjects?.filter(({ id }) => isNonBlankText(id)) ?? [];
    if (!result.models && !result.modelObjects) {
      // The service tells nothing of its models, so those that are known stay.
      set({ noticeText: texts.catalogUntold });
      return;
    }
    surroundings.onDiscovered(ids, records);
    set({ phase: 'saving', noticeText: ids.length + records.length === 0 ? texts.catalogEmpty : '' });
    const catalog = {
      ...mergeDiscoveredModels(await withStoredModels(surroundings, provider), ids, records),
      // The service was found beside the address that was asked.
      ...(result.baseUrl && { baseUrl: result.baseUrl }),
    };
    try {
      await surroundings.onSaved(await saveProviderCatalog(surroundings, provider.name, catalog));
    } catch {
      throw new Error(texts.catalogUnsaved);
    }
    surroundings.announceProviderModels(provider.name);
  }

  return {
    state: readonlyType(state),

    async discover(): Promise<void> {
      if (state.get().phase) return;
      const texts = getProvidersTexts();
      const provider = surroundings.getProvider();
      const fingerprint = fingerprintOf(provider);
      /** An answer for another address says nothing about this one. */
      const isOutdated = () => isStopped || fingerprintOf(surroundings.getProvider()) !== fingerprint;
      set({ phase: 'discovering', errorText: '', noticeText: '' });
      try {
        const { name: providerName, baseUrl = '', proxy, protocols, modelObjects } = provider;
        const key = surroundings.getTypedKey();
        const result = await surroundings.testProviderConnection({
          providerName,
          baseUrl,
          ...(key && { key }),
          proxy,
          protocols,
          modelObjects,
        });
        if (isOutdated()) return;
        requireSuccess(result, texts.discoveryRefused);
        await takeOver(provider, result);
      } catch (failure) {
        const errorText = formatErrorMessage(failure, texts.discoveryFailed);
        if (!isOutdated()) set({ errorText });
      } finally {
        set({ phase: null });
      }
    },

    stop(): void {
      isStopped = true;
    },
  };
}
