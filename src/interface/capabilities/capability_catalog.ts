/*
 * Joins the capabilities of the active space, the providers and the installed extensions into one
 * state for the capabilities page, and passes drivers and providers on to other screens. The three
 * reads are live stores, and the state is computed from them, so it changes whenever one of them
 * does. Only the drivers have an atom of their own, because they have two sources. Publishing
 * begins with follow and lasts until its answer is called; refresh and reloadProviders start new
 * reads.
 */
import { atom, computed } from 'nanostores';
import type { CapabilitySnapshot } from '../../shared/api/capability_records';
import type { InstalledExtensionDto } from '../../shared/api/extension_records';
import type { ProviderDriverSpec, ProviderRecord } from '../../shared/api/provider_records';
import { listProviderDrivers } from '../data/provider_operations';
import { formatErrorMessage } from '../design/notify';
import { setProviderDriverCatalog } from '../models/driver_catalog';
import { type ActiveSpaceRead, activeSpaceRead } from '../stores/active_space_read';
import { capabilityBridgeStore } from '../stores/capability_bridge_store';
import type { LiveRead } from '../stores/live_read';
import { installedExtensions, spaceCapabilities } from '../stores/space_lists';
import { providerList } from '../stores/text_models';
import { type PluginSettingsFormSpec, readSettingsForm } from './settings_forms/settings_form_spec';

interface CapabilityCatalogState {
  snapshot: CapabilitySnapshot | null;
  drivers: readonly ProviderDriverSpec[];
  providers: readonly ProviderRecord[];
  areProvidersRead: boolean;
  /** The settings forms of extensions. */
  forms: readonly PluginSettingsFormSpec[];
  areFormsRead: boolean;
  isLoading: boolean;
  loadError: string | null;
}

/**
 * Everything from outside comes in through here, so a test can give its own reads and watch what
 * is published.
 */
interface CapabilityCatalogSurroundings {
  capabilities: ActiveSpaceRead<CapabilitySnapshot>;
  extensions: LiveRead<readonly InstalledExtensionDto[]>;
  providers: LiveRead<readonly ProviderRecord[]>;
  listProviderDrivers(): Promise<ProviderDriverSpec[]>;
  /** Other screens go by these. */
  publishDrivers(drivers: readonly ProviderDriverSpec[]): void;
  publishProviders(providers: readonly ProviderRecord[]): void;
}

/**
 * One array for all cases without providers, so the state doesn't hand out a new reference, and
 * with it a seeming change, at each computation.
 */
const NO_PROVIDERS: readonly ProviderRecord[] = [];

/** Everything that the agents of the active space can draw on. */
export function createCapabilityCatalog(surroundings: CapabilityCatalogSurroundings) {
  const { capabilities, extensions, providers } = surroundings;
  const drivers = atom<readonly ProviderDriverSpec[]>([]);
  // Computed from the extensions alone, so new capabilities leave the array as it is and the
  // page's memo on it holds. Extensions without a readable form drop out.
  const forms = computed(extensions.live, ({ value }) =>
    (value ?? []).flatMap(({ settings }) => readSettingsForm(settings) ?? []),
  );
  const state = computed(
    [capabilities.live, providers.live, drivers, extensions.live, forms],
    (snapshot, listed, known, installed, settable): CapabilityCatalogState => {
      // One error stands for all three; with several failures the capabilities' cause goes before
      // the providers' and the extensions'.
      const cause = snapshot.cause ?? listed.cause ?? installed.cause;
      return {
        snapshot: snapshot.value,
        drivers: known,
        providers: listed.value ?? NO_PROVIDERS,
        areProvidersRead: listed.value !== null,
        forms: settable,
        areFormsRead: installed.value !== null,
        isLoading: snapshot.isAwaited || listed.isAwaited,
        loadError: cause ? formatErrorMessage(cause) : null,
      };
    },
  );

  function showDrivers(next: readonly ProviderDriverSpec[]): void {
    surroundings.publishDrivers(next);
    drivers.set(next);
  }

  /** The capabilities name them, too; without those, the providers can still be set up. */
  async function findDrivers(): Promise<void> {
    // A failure here counts as an empty list.
    const found = await surroundings.listProviderDrivers().catch(() => []);
    // Asked again after the wait: the capabilities may have answered in the meantime, and their
    // drivers must not be overwritten by the fallback.
    if (drivers.get().length === 0) showDrivers(found);
  }

  return {
    state,
    setProviders: providers.set,

    /** Tells the other screens what there is, until the answer is called. */
    follow(): () => void {
      // Subscribing also calls back at once with the present value, so what is already known is
      // published without waiting for a change.
      const removals = [
        capabilities.live.subscribe(({ value, cause }) => {
          // The value is asked for first, since a failed read may keep an older one. The fallback
          // is used only if there is neither a value nor any driver.
          if (value) showDrivers(value.providerDrivers ?? []);
          else if (cause && drivers.get().length === 0) void findDrivers();
        }),
        providers.live.subscribe(({ value }) => value && surroundings.publishProviders(value)),
      ];
      return () => {
        for (const remove of removals) remove();
      };
    },

    /** Reads all of it anew, for who waits for it. Never rejects. */
    async refresh(): Promise<void> {
      await Promise.all([capabilities.retry(), providers.retry(), extensions.retry()]);
    },

    /** For after a change: the daemon's records as they are now. */
    async reloadProviders(): Promise<readonly ProviderRecord[]> {
      await providers.read();
      // Unlike refresh, this throws the cause, even if an older list is still known, so a caller
      // doesn't take old records for those after its change.
      const { value, cause } = providers.known.get();
      if (cause) throw cause;
      return value ?? NO_PROVIDERS;
    },
  };
}

/**
 * The one catalog of the window. Its state outlives the page, so opening the page again starts
 * with what was last known.
 */
export const capabilityCatalog = createCapabilityCatalog({
  capabilities: activeSpaceRead(spaceCapabilities),
  extensions: installedExtensions,
  providers: providerList,
  listProviderDrivers,
  publishDrivers: setProviderDriverCatalog,
  publishProviders: capabilityBridgeStore.syncFromBackendProviders,
});
