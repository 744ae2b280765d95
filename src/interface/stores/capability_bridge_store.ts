import { isRecord, parseRecord, recordOf } from '../../shared/api/json_record';
import { isNonBlankText } from '../../shared/api/json_value';
import type { ProviderRecord } from '../../shared/api/provider_records';
import { firePageEvent, pageEvents } from './page_events';
import { type PageStorage, pageStorage } from './page_storage';

const STORAGE_KEY = 'tessarin.capability_bridge.v1';
const CAPABILITY_BRIDGE_EVENT = 'tessarin:capability-bridge-updated';

interface ProviderReadiness {
  providerKey: string;
  displayName: string;
  enabled: boolean;
  isReady: boolean;
  models: string[];
}

interface CapabilityBridgeState {
  providers: Record<string, ProviderReadiness>;
}

type ProviderStateInput = Pick<ProviderReadiness, 'providerKey' | 'enabled' | 'isReady'> &
  Partial<ProviderReadiness>;
type BackendProvider = Pick<ProviderRecord, 'name'> &
  Partial<
    Pick<
      ProviderRecord,
      'displayName' | 'enabled' | 'credentialStatus' | 'loginStatus' | 'isLocal' | 'models'
    >
  >;

const textsOf = (values: unknown): string[] =>
  Array.isArray(values) ? values.filter((value) => isNonBlankText(value)) : [];

function stateOf(providers: readonly ProviderReadiness[]): CapabilityBridgeState {
  return { providers: Object.fromEntries(providers.map((provider) => [provider.providerKey, provider])) };
}

/** Which of the configured providers can be used at this moment. */
export function createCapabilityBridgeStore(storage: PageStorage, events: EventTarget) {
  let last = stateOf([]);

  function getState(): CapabilityBridgeState {
    const stored = parseRecord(storage.read(STORAGE_KEY) ?? '');
    if (!stored) return last;
    const providers = Object.entries(recordOf(stored.providers)).flatMap(([key, value]) => {
      if (!isRecord(value)) return [];
      return {
        providerKey: isNonBlankText(value.providerKey) ? value.providerKey.trim() : key,
        displayName: typeof value.displayName === 'string' ? value.displayName : key,
        enabled: Boolean(value.enabled),
        isReady: Boolean(value.isReady),
        models: textsOf(value.models),
      };
    });
    last = stateOf(providers);
    return last;
  }

  function save(state: CapabilityBridgeState): void {
    last = state;
    storage.write(STORAGE_KEY, JSON.stringify(state));
    firePageEvent(events, CAPABILITY_BRIDGE_EVENT);
  }

  return {
    getState,
    getProviders: () => Object.values(getState().providers),

    syncProviderState({ providerKey, displayName, enabled, isReady, models }: ProviderStateInput): void {
      const { providers } = getState();
      const provider: ProviderReadiness = {
        providerKey,
        displayName: displayName ?? providers[providerKey]?.displayName ?? providerKey,
        enabled,
        isReady,
        models: [...(models ?? [])],
      };
      save(stateOf([...Object.values(providers), provider]));
    },

    /** Takes over the daemon's providers; those that it no longer has are forgotten. */
    syncFromBackendProviders(records: readonly BackendProvider[]): void {
      const { providers } = getState();
      const named = records.filter(({ name }) => isNonBlankText(name));
      const readiness = named.map((record): ProviderReadiness => {
        const name = record.name.trim();
        const isReady =
          record.credentialStatus === 'configured' ||
          record.loginStatus === 'logged_in' ||
          record.isLocal === true;
        return {
          providerKey: name,
          displayName: record.displayName?.trim() || providers[name]?.displayName || name,
          enabled: record.enabled !== false && isReady,
          isReady,
          models: textsOf(record.models),
        };
      });
      save(stateOf(readiness));
    },

    mergePrimariesWithCapabilities: <Primary>(primaries?: readonly Primary[] | null): Primary[] => [
      ...(primaries ?? []),
    ],

    /** The display name of each provider, the given ones on top. */
    mergeProviderDisplayNames(overrides: Readonly<Record<string, string>> = {}): Record<string, string> {
      const known = Object.values(getState().providers).map(
        ({ providerKey, displayName }) => [providerKey, displayName.trim()] as const,
      );
      return Object.fromEntries([...known, ...Object.entries(overrides)].filter(([, name]) => name !== ''));
    },

    resetToDefaults: () => save(stateOf([])),

    subscribe(listener: () => void): () => void {
      events.addEventListener(CAPABILITY_BRIDGE_EVENT, listener);
      return () => events.removeEventListener(CAPABILITY_BRIDGE_EVENT, listener);
    },
  };
}

export const capabilityBridgeStore = createCapabilityBridgeStore(pageStorage, pageEvents);
