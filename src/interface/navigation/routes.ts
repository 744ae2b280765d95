import { Blocks, Bot, Brain, Globe, type LucideIcon, Server, Settings, Zap } from 'lucide-react';
import type { WindowMessageKey } from '../texts/window_messages';

interface RouteDefinition {
  readonly id: string;
  readonly titleKey: WindowMessageKey;
  readonly icon: LucideIcon;
  /** The page fills the window; rail and header are gone. */
  readonly layout?: 'fullscreen';
}

export const ROUTES = [
  { id: 'daemon', titleKey: 'settings.space.tabDaemon', icon: Server },
  { id: 'assistant', titleKey: 'nav.assistant', icon: Bot },
  { id: 'browser', titleKey: 'settings.space.navBrowser', icon: Globe },
  { id: 'triggers', titleKey: 'triggers.title', icon: Zap },
  { id: 'settings', titleKey: 'nav.spaceSettings', icon: Settings, layout: 'fullscreen' },
  { id: 'extensions', titleKey: 'nav.extensions', icon: Blocks },
  { id: 'chat', titleKey: 'nav.assistant', icon: Bot },
  { id: 'plugin-renderer', titleKey: 'chat.filePreview', icon: Blocks, layout: 'fullscreen' },
  { id: 'file-preview', titleKey: 'chat.filePreview', icon: Blocks, layout: 'fullscreen' },
  { id: 'space-memory', titleKey: 'nav.spaceMemory', icon: Brain },
  { id: 'work', titleKey: 'nav.flow', icon: Blocks },
  { id: 'assets', titleKey: 'nav.assets', icon: Blocks },
  { id: 'agents', titleKey: 'nav.flow', icon: Blocks },
  { id: 'data', titleKey: 'nav.data', icon: Blocks },
] as const satisfies readonly RouteDefinition[];

export type RouteId = (typeof ROUTES)[number]['id'];

/** Pages of the windows that show one thing: none of the application's own screens lives beside them. */
export const isChildWindowRoute = (routeId: string): boolean =>
  routeId === 'plugin-renderer' || routeId === 'file-preview';

export const findRoute = (routeId: string): RouteDefinition | undefined =>
  ROUTES.find(({ id }) => id === routeId);

export const isFullscreenRoute = (routeId: string): boolean => findRoute(routeId)?.layout === 'fullscreen';

/** Addresses of earlier versions still have a name. */
const EARLIER_TITLE_KEYS: ReadonlyMap<string, WindowMessageKey> = new Map([
  ['squad', 'nav.squad'],
  ['projects', 'localProjects.title'],
]);

export const routeTitleKey = (routeId: string): WindowMessageKey =>
  findRoute(routeId)?.titleKey ?? EARLIER_TITLE_KEYS.get(routeId) ?? 'app.name';

export interface RoutedPageProps {
  /** Leads to where the user came from: a page that fills the window has no other way out. */
  onBack(): void;
}
