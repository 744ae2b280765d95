import type { ReadableAtom } from 'nanostores';
import type { ComponentType } from 'react';
import type { RendererTarget } from '../../shared/api/window_records';
import { ExtensionSidebarList } from '../extensions/extension_sidebar_list';
import { extensionsStore } from '../extensions/extensions_store';
import type { RouteId } from '../navigation/routes';
import { sidePanels } from '../rich_content/side_panels';
import { AssetsPage } from './assets_page';

export interface WorkPageProps {
  activeSpaceId: string | null;
  teamId: string | null;
  onTeamSelected(teamId: string | null): void;
  createTeamOpen: boolean;
  onCreateTeamOpenChange(open: boolean): void;
}

export interface RoutedPageProps {
  /** Leads to where the user came from: a page that fills the window has no other way out. */
  onBack(): void;
}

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

/** A file, an address or a text that someone wants to see beside the page. */
export interface PreviewRequest {
  path?: string;
  title?: string;
  text?: string;
  language?: string;
  spaceId?: string;
  [member: string]: unknown;
}

/** The drawers at the window's right edge: plugin tabs and execution tasks. */
export interface SidePanels {
  Drawers: ComponentType;
  /** A drawer shows live browser views, which must then stay visible. */
  showsBrowser: ReadableAtom<boolean>;
  /** Answers whether a renderer took the target. */
  openTab(target: RendererTarget): boolean;
  openTask(executionId: string): void;
  openPreview(preview: PreviewRequest): void;
  /** Closes what `openPreview` opened, if it still shows. */
  closePreview(): void;
  /** Lists the tasks of a space and follows them until the returned function is called. */
  followSpace(spaceId: string | null): () => void;
}

export interface ExtensionList {
  /** Stands beside the rail. */
  SideList: ComponentType<{ onOpen(): void }>;
  /** Makes the extensions screen open on its catalogue. */
  showCatalogue(): void;
}

/** What the areas of the interface bring into the window. */
export interface Areas {
  screens: ScreenTable;
  sidePanels: SidePanels;
  extensionList: ExtensionList;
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
  sidePanels,
  extensionList: { SideList: ExtensionSidebarList, showCatalogue: extensionsStore.showCatalogue },
};
