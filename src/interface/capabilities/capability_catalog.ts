import { atom, computed, readonlyType } from 'nanostores';
import type { CapabilitySnapshot, SpaceCapabilitiesAnswer } from '../../shared/api/capability_records';
import type { ProviderDriverSpec, ProviderRecord } from '../../shared/api/provider_records';
import { getSpaceCapabilities } from '../data/capability_operations';
import { getProviderDetails, listProviderDrivers } from '../data/provider_operations';
import { formatErrorMessage } from '../design/notify';
import { setProviderDriverCatalog } from '../models/driver_catalog';
import { capabilityBridgeStore } from '../stores/capability_bridge_store';
import { changerOf } from '../stores/change_state';
import { onDaemonReconnected } from '../stores/daemon_status_store';
import { createReadRepeats } from '../stores/read_repeats';
import { type SpaceExtensions, spaceCatalogCache } from '../stores/space_catalog_cache';
import { onPossibleChange } from '../stores/window_news';
import { LOCAL_SPACE_ID, workspaceStore } from '../stores/workspace_store';
import { getCapabilityTexts } from './capability_texts';
import { type PluginSettingsFormSpec, readSettingsForm } from './settings_forms/settings_form_spec';

interface CapabilityCatalogState {
  snapshot: CapabilitySnapshot | null;
  drivers: readonly ProviderDriverSpec[];
  providers: readonly ProviderRecord[];
  /** What extensions let the user set. */
  forms: readonly PluginSettingsFormSpec[];
  isLoading: boolean;
  loadError: string | null;
}

type Cache = typeof spaceCatalogCache;

interface CapabilityCatalogSurroundings {
  cache: Pick<
    Cache,
    | 'getCachedCapabilities'
    | 'setCachedCapabilities'
    | 'getCachedProviders'
    | 'setCachedProviders'
    | 'getCachedExtensions'
    | 'loadExtensions'
  >;
  getActiveSpaceId(): string;
  getSpaceCapabilities(input: { spaceId: string }): Promise<SpaceCapabilitiesAnswer>;
  getProviderDetails(): Promise<ProviderRecord[]>;
  listProviderDrivers(): Promise<ProviderDriverSpec[]>;
  /** Other screens go by these. */
  publishDrivers(drivers: readonly ProviderDriverSpec[]): void;
  publishProviders(providers: readonly ProviderRecord[]): void;
}

const EMPTY: CapabilityCatalogState = {
  snapshot: null,
  drivers: [],
  providers: [],
  forms: [],
  isLoading: false,
  loadError: null,
};

const readForms = (extensions: SpaceExtensions | null): PluginSettingsFormSpec[] =>
  (extensions?.installed ?? []).flatMap(({ settings }) => readSettingsForm(settings) ?? []);

/** Everything that the agents of the active space can draw on. */
export function createCapabilityCatalog(surroundings: CapabilityCatalogSurroundings) {
  const { cache, getActiveSpaceId } = surroundings;
  const state = atom(EMPTY);
  const change = changerOf(state);
  let spaceId: string | null = null;
  let run: { spaceId: string; end: Promise<void> } | null = null;
  const repeats = createReadRepeats(state, () => load({ isQuiet: true }));

  function showDrivers(drivers: readonly ProviderDriverSpec[]): void {
    surroundings.publishDrivers(drivers);
    change({ drivers });
  }

  /** Shows what is known of the active space before anything is read. */
  function enterSpace(): void {
    spaceId = getActiveSpaceId();
    const snapshot = cache.getCachedCapabilities(spaceId);
    state.set({
      ...EMPTY,
      snapshot,
      providers: cache.getCachedProviders(spaceId) ?? state.get().providers,
      drivers: state.get().drivers,
      forms: readForms(cache.getCachedExtensions(spaceId)),
    });
    if (snapshot?.providerDrivers) showDrivers(snapshot.providerDrivers);
  }

  function setProviders(providers: readonly ProviderRecord[]): void {
    surroundings.publishProviders(providers);
    change({ providers });
    if (spaceId) cache.setCachedProviders(spaceId, [...providers]);
  }

  async function readSnapshot(ownSpaceId: string): Promise<CapabilitySnapshot> {
    const { snapshot } = await surroundings.getSpaceCapabilities({ spaceId: ownSpaceId });
    if (!snapshot) throw new Error(getCapabilityTexts().noSnapshot);
    return snapshot;
  }

  async function read(ownSpaceId: string, force: boolean, isQuiet: boolean): Promise<void> {
    if (!isQuiet) change({ isLoading: true, loadError: null });
    const [snapshot, providers] = await Promise.allSettled([
      readSnapshot(ownSpaceId),
      surroundings.getProviderDetails(),
      cache.loadExtensions(ownSpaceId, force),
    ]);
    if (ownSpaceId !== spaceId) return;
    const extensions = cache.getCachedExtensions(ownSpaceId);
    const failure = [snapshot, providers].find(({ status }) => status === 'rejected');
    if (failure || !extensions) repeats.noteFailure();
    else repeats.end();
    // What couldn't be read stays as it was.
    if (snapshot.status === 'fulfilled') {
      cache.setCachedCapabilities(ownSpaceId, snapshot.value);
      showDrivers(snapshot.value.providerDrivers ?? []);
      change({ snapshot: snapshot.value });
    } else if (state.get().drivers.length === 0) {
      showDrivers(await surroundings.listProviderDrivers().catch(() => []));
    }
    if (providers.status === 'fulfilled') setProviders(providers.value);
    change({
      forms: readForms(extensions),
      isLoading: false,
      loadError: failure?.status === 'rejected' ? formatErrorMessage(failure.reason) : null,
    });
  }

  /**
   * Joins the running load of the space; a fresh one begins after it. Forced, it also reads the extensions anew,
   * which other screens keep. A quiet one leaves the page as it is until there is an answer.
   */
  async function load({ fresh = false, force = false, isQuiet = false } = {}): Promise<void> {
    if (getActiveSpaceId() !== spaceId) enterSpace();
    const ownSpaceId = getActiveSpaceId();
    if (run?.spaceId === ownSpaceId) {
      if (!fresh && !force) return run.end;
      await run.end;
      return load({ force, isQuiet });
    }
    const own = { spaceId: ownSpaceId, end: Promise.resolve() };
    own.end = read(ownSpaceId, force, isQuiet).finally(() => {
      if (run === own) run = null;
    });
    run = own;
    return own.end;
  }

  return {
    state: readonlyType(state),
    load,
    setProviders,

    /** For after a change: the daemon's records as they are now. */
    async reloadProviders(): Promise<readonly ProviderRecord[]> {
      const providers = await surroundings.getProviderDetails();
      setProviders(providers);
      return providers;
    },
  };
}

const activeSpaceId = computed(workspaceStore.state, (state) => state.activeSpaceId ?? LOCAL_SPACE_ID);

export const capabilityCatalog = createCapabilityCatalog({
  cache: spaceCatalogCache,
  getActiveSpaceId: activeSpaceId.get,
  getSpaceCapabilities,
  getProviderDetails,
  listProviderDrivers,
  publishDrivers: setProviderDriverCatalog,
  publishProviders: capabilityBridgeStore.syncFromBackendProviders,
});

/** Keeps the catalog in step with the daemon and the space until the returned function is called. */
export function followCapabilities(): () => void {
  const loadAll = () => capabilityCatalog.load({ fresh: true });
  void loadAll();
  const removals = [
    activeSpaceId.listen(loadAll),
    onDaemonReconnected(loadAll),
    onPossibleChange(() => void capabilityCatalog.load({ fresh: true, isQuiet: true })),
  ];
  return () => {
    for (const remove of removals) remove();
  };
}
