import { computed, map, readonlyType } from 'nanostores';
import type { RendererPlacement } from '../../../shared/api/capability_records';
import type { RendererTarget } from '../../../shared/api/window_records';
import { openPluginRendererWindow } from '../../data/window_operations';
import { toastError } from '../../design/notify';
import { changerOf } from '../../stores/change_state';
import { type CatalogRenderer, rendererTabKey, resolveRenderer } from '../../stores/renderer_catalog';
import { appLocale } from '../../texts/active_locale';
import { nameConversationOnShow } from '../entities/assistant_message_sinks';
import { titleOfTarget } from './tab_title';

/** One target in the drawer, with the renderer that shows it. */
export interface PluginTab {
  id: string;
  /** The same for the same thing in the same renderer. */
  tabKey: string;
  rendererId: string;
  pluginId: string;
  title: string;
  icon?: string;
  surface?: CatalogRenderer['surface'];
  target: RendererTarget;
  /** The conversation where it was opened last: the only one in which its page may speak. */
  conversation?: string;
  openedAtUnixMs: number;
}

export interface PluginTabsState {
  /** In the order in which they were opened. */
  tabs: readonly PluginTab[];
  activeTabId: string | null;
  /** The drawer shows. */
  open: boolean;
  /** The drawer fills the content area. */
  maximized: boolean;
}

interface PluginTabsSurroundings {
  resolveRenderer(target: RendererTarget, placement: RendererPlacement): CatalogRenderer | null;
  openWindow: typeof openPluginRendererWindow;
  getLocale(): string;
  nameConversationOnShow(): string | undefined;
}

interface TabOptions {
  placement?: RendererPlacement;
  /** That of the page which opens the tab; else it is the one on show. */
  conversation?: string;
}

/** The tabs of the drawer at the window's edge, in which extensions show things beside the page. */
export function createPluginTabs({
  resolveRenderer,
  openWindow,
  getLocale,
  nameConversationOnShow,
}: PluginTabsSurroundings) {
  const state = map<PluginTabsState>({ tabs: [], activeTabId: null, open: false, maximized: false });
  const change = changerOf(state);
  const find = (id: string) => state.get().tabs.find((tab) => tab.id === id);
  const replace = (next: PluginTab) => state.get().tabs.map((tab) => (tab.id === next.id ? next : tab));
  let openedTabs = 0;

  function closeTab(id: string): void {
    const { tabs, activeTabId } = state.get();
    const index = tabs.findIndex((tab) => tab.id === id);
    if (index === -1) return;
    const rest = tabs.toSpliced(index, 1);
    const next = rest[index] ?? rest.at(-1);
    if (!next) change({ tabs: [], activeTabId: null, open: false, maximized: false });
    else change({ tabs: rest, activeTabId: activeTabId === id ? next.id : activeTabId });
  }

  return {
    state: readonlyType(state),
    activeTab: computed(state, ({ tabs, activeTabId }) => tabs.find(({ id }) => id === activeTabId) ?? null),

    /** The tab that shows the target now; null when no renderer takes it, or when it opens in a window. */
    openTab(
      wanted: RendererTarget,
      { placement = 'drawer-tab', conversation: opener }: TabOptions = {},
    ): PluginTab | null {
      const renderer = resolveRenderer(wanted, placement);
      if (!renderer) return null;
      const { id: rendererId, pluginId, icon, surface } = renderer;
      const target = { ...wanted, rendererId };
      const title = titleOfTarget(wanted, renderer, getLocale());
      if (placement === 'window') {
        openWindow({ rendererId, pluginId, title, target }).catch(toastError);
        return null;
      }

      const { teamId, projectId, scopeId } = wanted;
      const conversation = opener ?? nameConversationOnShow() ?? (teamId || projectId || scopeId || '');
      const tabKey = rendererTabKey(wanted, renderer);
      const known = state.get().tabs.find((tab) => tab.tabKey === tabKey);
      if (known) {
        const tab = {
          ...known,
          target: { ...known.target, ...target },
          title: wanted.title?.trim() || known.title,
          conversation,
        };
        change({ tabs: replace(tab), activeTabId: tab.id, open: true });
        return tab;
      }
      openedTabs += 1;
      const tab: PluginTab = {
        id: `ptab_${openedTabs}`,
        tabKey,
        rendererId,
        pluginId,
        title,
        icon,
        surface,
        target,
        conversation,
        openedAtUnixMs: Date.now(),
      };
      change({ tabs: [...state.get().tabs, tab], activeTabId: tab.id, open: true });
      return tab;
    },

    activateTab(id: string): void {
      if (find(id)) change({ activeTabId: id, open: true });
    },

    closeTab,

    updateTabTitle(id: string, title: string): void {
      const tab = find(id);
      if (tab && title.trim() !== '') change({ tabs: replace({ ...tab, title: title.trim() }) });
    },

    toggleMaximize(): void {
      const { open, tabs, maximized } = state.get();
      if (open && tabs.length > 0) change({ maximized: !maximized });
    },

    /** The tabs stay, and their pages go on unseen. */
    closeDrawer: () => change({ open: false, maximized: false }),

    /** Moves a tab into a window of its own; without a window it stays. */
    async popOutTab(id: string): Promise<boolean> {
      const tab = find(id);
      if (!tab) return false;
      const { rendererId, pluginId, title, target } = tab;
      const isOpen = await openWindow({ rendererId, pluginId, title, target });
      if (isOpen) closeTab(id);
      return isOpen;
    },
  };
}

export const pluginTabs = createPluginTabs({
  resolveRenderer,
  openWindow: openPluginRendererWindow,
  getLocale: appLocale.get,
  nameConversationOnShow,
});
