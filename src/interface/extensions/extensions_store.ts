import { map, readonlyType } from 'nanostores';
import type { ExtensionBundle, InstalledExtensionDto } from '../../shared/api/extension_records';
import { listExtensionBundles, listInstalledExtensions } from '../data/extension_operations';
import { describeReadFailure } from '../design/notify';
import { changerOf } from '../stores/change_state';
import { createRuns } from '../stores/latest_run';
import { createReadRepeats } from '../stores/read_repeats';
import { type SpaceExtensions, spaceCatalogCache } from '../stores/space_catalog_cache';
import { LOCAL_SPACE_ID, workspaceStore } from '../stores/workspace_store';
import { improveBundle } from './extension_bundle';

interface ExtensionsState {
  searchQuery: string;
  /** Package id or coordinate of the extension on show; without one the catalogue shows. */
  selectedBundleId: string | null;
  /** The daemon's catalogue for the active space. */
  bundles: readonly ExtensionBundle[];
  installed: readonly InstalledExtensionDto[];
  /** Both lists are the daemon's, and not only empty so far. */
  areListsRead: boolean;
  bundlesLoading: boolean;
  bundlesError: string | null;
}

interface Refresh {
  force: boolean;
  /** Says nothing of it, so that nothing on the page moves. */
  isQuiet: boolean;
}

interface ExtensionsSurroundings {
  cache: {
    getCachedExtensions(spaceId: string): SpaceExtensions | null;
    setCachedExtensions(spaceId: string, lists: SpaceExtensions): void;
    loadExtensions(spaceId: string): Promise<void>;
  };
  getActiveSpaceId(): string | null;
  listInstalledExtensions(): Promise<InstalledExtensionDto[]>;
  listExtensionBundles(input: { spaceId: string }): Promise<ExtensionBundle[]>;
  address: { hash: string };
}

const ADDRESS = '#extensions';

/** The extensions of the active space, and which of them the user looks at. */
export function createExtensionsStore(surroundings: ExtensionsSurroundings) {
  const { cache, address } = surroundings;
  const state = map<ExtensionsState>({
    searchQuery: '',
    selectedBundleId: null,
    bundles: [],
    installed: [],
    areListsRead: false,
    bundlesLoading: false,
    bundlesError: null,
  });
  let shown: SpaceExtensions | null = null;
  let run: { spaceId: string; end: Promise<void> } | null = null;
  const startRun = createRuns();
  const repeats = createReadRepeats(state, () => refreshExtensions({ force: true, isQuiet: true }));

  const change = changerOf(state);

  function show(lists: SpaceExtensions): void {
    // The same lists come with every refresh; what is drawn from them keeps its identity.
    if (lists.bundles !== shown?.bundles) change({ bundles: lists.bundles.map(improveBundle) });
    if (lists.installed !== shown?.installed) change({ installed: lists.installed });
    shown = lists;
  }

  /** Shows what was last known of a space; answers whether there is anything. */
  function showCached(spaceId: string): boolean {
    const lists = cache.getCachedExtensions(spaceId);
    if (lists) show(lists);
    change({ areListsRead: lists !== null });
    return lists !== null;
  }

  async function read(spaceId: string, { force, isQuiet }: Refresh, isLatest: () => boolean): Promise<void> {
    const isKnown = showCached(spaceId);
    if (!isKnown) show({ bundles: [], installed: [] });
    if (!isQuiet) change({ bundlesLoading: force || !isKnown, bundlesError: null });
    if (!force) {
      await cache.loadExtensions(spaceId);
      if (!isLatest() || showCached(spaceId)) return;
    }
    try {
      const [installed, bundles] = await Promise.all([
        surroundings.listInstalledExtensions(),
        surroundings.listExtensionBundles({ spaceId }),
      ]);
      if (!isLatest()) return;
      const lists = { installed, bundles };
      repeats.end();
      show(lists);
      change({ areListsRead: true, bundlesError: null });
      cache.setCachedExtensions(spaceId, lists);
    } catch (error) {
      if (!isLatest()) return;
      repeats.noteFailure();
      change({ bundlesError: describeReadFailure({ zh: '插件', en: 'the extensions' }, error) });
    }
  }

  /** Reads the lists. Calls for the same space share a run; a run for another space is given up. Never rejects. */
  function refreshExtensions({ force = false, isQuiet = false } = {}): Promise<void> {
    const spaceId = surroundings.getActiveSpaceId() ?? LOCAL_SPACE_ID;
    if (run?.spaceId === spaceId) return run.end;
    const isLatest = startRun();
    const end = read(spaceId, { force, isQuiet }, isLatest).finally(() => {
      if (!isLatest()) return;
      run = null;
      change({ bundlesLoading: false });
    });
    run = { spaceId, end };
    return end;
  }

  return {
    state: readonlyType(state),
    refreshExtensions,

    /** Reads the lists as they are after a change: a run from before it may not know of it yet. */
    async reloadExtensions(): Promise<void> {
      while (run) await run.end;
      await refreshExtensions({ force: true });
    },

    search: (searchQuery: string) => change({ searchQuery }),

    openBundle(coordinate: string): void {
      change({ selectedBundleId: coordinate });
      address.hash = `${ADDRESS}?pkg=${encodeURIComponent(coordinate)}`;
    },

    closeBundle(): void {
      change({ selectedBundleId: null });
      address.hash = ADDRESS;
    },

    /** Makes the screen show its catalogue when it opens. */
    showCatalogue(): void {
      change({ selectedBundleId: null });
      if (address.hash.startsWith(ADDRESS)) address.hash = ADDRESS;
    },

    /** Takes over what the page's address asks for. */
    adoptAddress(): void {
      const { hash } = address;
      if (!hash.startsWith(ADDRESS)) return;
      const [, query] = /\?(.*)/.exec(hash) ?? [];
      if (query === undefined) {
        change({ selectedBundleId: null });
        return;
      }
      const parameters = new URLSearchParams(query);
      const text = ['search', 'q', 'pkg'].map((name) => parameters.get(name)?.trim()).find(Boolean);
      // What the user opened here is not what they searched for.
      if (!text || text === state.get().selectedBundleId) return;
      const namesBundle = parameters.get('pkg') || text.startsWith('@') || text.includes('/');
      change({ searchQuery: text, ...(namesBundle && { selectedBundleId: text }) });
    },
  };
}

export const extensionsStore = createExtensionsStore({
  cache: spaceCatalogCache,
  getActiveSpaceId: workspaceStore.getActiveSpaceId,
  listInstalledExtensions,
  listExtensionBundles,
  address: typeof window === 'undefined' ? { hash: '' } : window.location,
});
