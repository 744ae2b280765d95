import { computed, map } from 'nanostores';
import type { ExtensionBundle, InstalledExtensionDto } from '../../shared/api/extension_records';
import { type ActiveSpaceRead, activeSpaceRead } from '../stores/active_space_read';
import { changerOf } from '../stores/change_state';
import type { LiveRead } from '../stores/live_read';
import { extensionCatalogue, installedExtensions } from '../stores/space_lists';
import { improveBundle, withPresence } from './extension_bundle';

const ADDRESS = '#extensions';

const NONE: readonly never[] = [];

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

/** The extensions of the active space, and which of them the user looks at. */
export function createExtensionsStore(
  installed: Pick<LiveRead<readonly InstalledExtensionDto[]>, 'live' | 'retry'>,
  catalogue: ActiveSpaceRead<readonly ExtensionBundle[]>,
  address: { hash: string },
) {
  const view = map({ searchQuery: '', selectedBundleId: null as string | null });
  const change = changerOf(view);
  const bundles = computed([installed.live, catalogue.live], (present, offered) =>
    // Without the first nobody knows which of them are installed.
    present.value && offered.value
      ? offered.value.map((bundle) => withPresence(improveBundle(bundle), present.value ?? NONE))
      : NONE,
  );
  const state = computed(
    [view, installed.live, catalogue.live, bundles],
    (own, present, offered, improved): ExtensionsState => ({
      ...own,
      bundles: improved,
      installed: present.value ?? NONE,
      areListsRead: present.value !== null && offered.value !== null,
      bundlesLoading: [present, offered].some(
        ({ value, error, isAwaited }) => isAwaited || (value === null && error === null),
      ),
      bundlesError: present.error ?? offered.error,
    }),
  );

  return {
    state,

    /** Reads the lists as they are now, for who waits for them. Never rejects. */
    async reloadExtensions(): Promise<void> {
      await Promise.all([installed.retry(), catalogue.retry()]);
    },

    /** The same for who only waits for what is installed; answers why that can't be read. */
    async reloadInstalled(): Promise<string | null> {
      void catalogue.retry();
      await installed.retry();
      return installed.live.get().error;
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
      // The address also names the extension that was opened here, which nobody has searched for.
      if (!text || text === view.get().selectedBundleId) return;
      const namesBundle = parameters.get('pkg') || text.startsWith('@') || text.includes('/');
      change({ searchQuery: text, ...(namesBundle && { selectedBundleId: text }) });
    },
  };
}

export const extensionsStore = createExtensionsStore(
  installedExtensions,
  activeSpaceRead(extensionCatalogue),
  typeof window === 'undefined' ? { hash: '' } : window.location,
);
