import type { ComponentType } from 'react';
import type { Removal } from '../../shared/removals';
import type { RoutedPageProps, RouteId } from '../navigation/routes';
import type { SidePanels } from '../rich_content/side_panels';
import type { WorkPageProps } from '../workbench/page/work_page';
import { AssetsPage } from './assets_page';
import type { WindowServicesContext } from './window_services';

export type RoutedPage = ComponentType<RoutedPageProps>;
export type PageLoader = () => Promise<{ default: RoutedPage }>;

type FetchedRouteId =
  | 'daemon'
  | 'browser'
  | 'triggers'
  | 'settings'
  | 'plugin-renderer'
  | 'file-preview'
  | 'space-memory'
  | 'extensions'
  | 'agents'
  | 'data';
type KeptRouteId = 'assistant' | 'chat' | 'work';

/** The page of every route. */
export interface ScreenTable {
  /**
   * Stay mounted while other screens show, and are fetched behind the window's first paint. The assistant also shows
   * the route `chat`.
   */
  kept: {
    assistant(): Promise<ComponentType>;
    work(): Promise<ComponentType<WorkPageProps>>;
  };
  /** Come with the window. */
  routed: Record<Exclude<RouteId, FetchedRouteId | KeptRouteId>, RoutedPage>;
  /** Fetched when their route first shows. */
  fetched: Record<FetchedRouteId, PageLoader>;
}

interface ExtensionList {
  /** Stands beside the rail. */
  SideList: ComponentType<{ onOpen(): void }>;
  /** Makes the extensions screen open on its catalogue. */
  showCatalogue(): void;
}

/** The parts of a window beside its first picture and its pages. */
export interface WindowParts {
  /** Menu, toasts and all else that lies above the pages. */
  Layers: ComponentType;
  /** Beside the title of the secondary list. */
  Badges: ComponentType;
  DaemonButton: ComponentType<{ isActive: boolean; onClick(): void }>;
  HeaderQuickNav: ComponentType<{ onNavigate(routeId: string): void }>;
  sidePanels: SidePanels;
  extensionList: ExtensionList;
  start(context: WindowServicesContext): Removal;
}

/** Contributions of the interface's areas to the window. */
export interface Areas {
  screens: ScreenTable;
  /** Called behind the first picture, and before any fetched page shows. */
  fetchParts(): Promise<WindowParts>;
}

export const areas: Areas = {
  screens: {
    kept: {
      assistant: async () => (await import('../assistant/assistant_page')).AssistantPage,
      work: async () => (await import('../workbench/page/work_page')).WorkPage,
    },
    routed: {
      assets: AssetsPage,
    },
    fetched: {
      daemon: () => import('./daemon_companion_page'),
      browser: () => import('../browser/browser_page'),
      triggers: () => import('../triggers/triggers_page'),
      agents: () => import('../agents/agents_page'),
      data: () => import('../analytics/analytics_page'),
      'space-memory': () => import('../capabilities/capabilities_page'),
      extensions: () => import('../extensions/extensions_page'),
      settings: () => import('../settings/settings_page'),
      'plugin-renderer': () => import('../rich_content/renderers/plugin_renderer_page'),
      'file-preview': () => import('../rich_content/renderers/file_preview_page'),
    },
  },
  async fetchParts() {
    const [{ windowParts }] = await Promise.all([
      import('./window_parts'),
      // Typed texts have to be there before the pages read them, and it has to be known whose they are.
      import('../stores/window_texts').then(({ startWindowTexts }) => startWindowTexts()),
    ]);
    return windowParts;
  },
};
