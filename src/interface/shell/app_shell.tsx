/*
 * Lays out the whole window from the current route: rail and secondary list on the left, header
 * and page on the right, or one page that fills everything. The kept screens and the drawers sit
 * in a part that is hidden rather than unmounted when a page fills the window, so moving between
 * routes doesn't lose their state. Other pages are mounted only while their route shows. Drawers
 * and layers come with the window parts and join the layout once these are fetched.
 */
import { useStore } from '@nanostores/react';
import { getDesktopPlatform } from '../data/bridge_access';
import { joinClasses } from '../design/join_classes';
import { allowPassingFocus } from '../design/passing_focus';
import { toKeepAliveRouteId } from '../navigation/active_route';
import { usePanelCollapsed } from '../navigation/panels/panel_hooks';
import { router } from '../navigation/router';
import { isFullscreenRoute } from '../navigation/routes';
import { WindowControls } from '../navigation/window_controls';
import { useWindowMessages } from '../texts/window_messages';
import { AppHeader } from './app_header';
import { KeptScreens } from './kept_screens';
import { NavIconRail } from './nav_icon_rail';
import { FullWindowScreen, RoutedArea } from './routed_screen';
import { SecondaryList } from './secondary_list';
import { PAGE_TEST_ID, type Shell } from './shell';

/**
 * Here AppHeader is left out, and the page begins at the top edge of its column.
 */
const HEADERLESS: readonly string[] = ['work', 'browser'];
/**
 * Only these routes can show the list; on any other, its collapsed state makes no difference.
 */
const WITH_SECONDARY_LIST: readonly string[] = ['assets', 'extensions'];

interface LeftColumnProps {
  shell: Shell;
  routeId: string;
  hasSecondaryList: boolean;
}

/**
 * Rail and list side by side, under a strip that can drag the window. The strip lies over both and
 * stays when it holds no buttons. Its left padding is the rail's width plus a gap, which puts the
 * buttons above the list; on macOS it makes room for the system's own buttons instead. The list is
 * told whether it is shown rather than being left out, and the column's width follows the same
 * flag.
 */
function LeftColumn({ shell, routeId, hasSecondaryList }: LeftColumnProps) {
  return (
    <div
      data-testid="app-left-shell"
      className={joinClasses(
        'relative flex shrink-0 overflow-hidden border-border-subtle border-r bg-card',
        hasSecondaryList
          ? 'w-[calc(var(--spacing-sidebar-collapsed)+var(--spacing-sidebar-secondary))]'
          : 'w-sidebar-collapsed',
      )}
    >
      <NavIconRail shell={shell} activeRouteId={routeId} />
      <SecondaryList shell={shell} isShown={hasSecondaryList} />
      <div
        data-testid="sidebar-window-controls"
        data-desktop-drag
        className="absolute inset-x-0 top-0 flex h-header-h items-center pl-[calc(var(--spacing-sidebar-collapsed)+var(--spacing-card-pad-sm))] group-data-[os=macos]/window:pl-traffic-light"
      >
        {hasSecondaryList && <WindowControls routeId={routeId} />}
      </div>
    </div>
  );
}

export function AppShell({ shell }: { shell: Shell }) {
  const formatMessage = useWindowMessages();
  const routeId = useStore(router.currentRouteId);
  // Decides between hiding and unmounting: the left column, the header and the routed page go,
  // while the kept screens and the drawers stay mounted out of sight.
  const isFullWindow = isFullscreenRoute(routeId);
  const isListCollapsed = usePanelCollapsed('nav-secondary');
  // The flag also places the window controls: above the list when it shows, otherwise in the
  // header. Both places read this one value, so the buttons are not drawn twice. On 'assets' with
  // the list collapsed it is false, and the header takes them.
  const hasSecondaryList = WITH_SECONDARY_LIST.includes(routeId) && !isListCollapsed;
  // Tests the id after toKeepAliveRouteId, because the kept assistant also serves the route
  // 'chat'. While one of these panes shows, RoutedArea is left out, or a second page would stand
  // beside it.
  const isPaneShown = ['assistant', 'work'].includes(toKeepAliveRouteId(routeId));
  // Empty at first: the frame and the page draw without drawers and layers, and this subscription
  // adds them when they arrive.
  const parts = useStore(shell.parts);

  return (
    <div
      role="application"
      aria-label={formatMessage('app.name')}
      data-os={getDesktopPlatform()}
      className="group/window h-full bg-background"
    >
      {/* Inside an application, a screen reader's user can walk through the text of a document only. */}
      <div role="document" className="h-full">
        {isFullWindow && <FullWindowScreen shell={shell} />}
        {/* Out of sight rather than gone while a page fills the window: the kept screens live in here. */}
        <div className={isFullWindow ? 'hidden' : 'flex h-full'}>
          {!isFullWindow && (
            <LeftColumn shell={shell} routeId={routeId} hasSecondaryList={hasSecondaryList} />
          )}
          <div className="flex min-w-none flex-1 flex-col">
            {!isFullWindow && !HEADERLESS.includes(routeId) && (
              <AppHeader shell={shell} routeId={routeId} hasWindowControls={!hasSecondaryList} />
            )}
            {/* Clipped, or what only screen readers find in a long list would let the window scroll. */}
            <main className="relative flex min-h-none flex-1 overflow-clip">
              {/* However many drawers stand beside it, the page stays usable. */}
              <div
                ref={allowPassingFocus}
                data-testid={PAGE_TEST_ID}
                className="min-w-app flex-1 outline-none"
              >
                <KeptScreens shell={shell} />
                {!isFullWindow && !isPaneShown && <RoutedArea shell={shell} routeId={routeId} />}
              </div>
              {parts && <parts.sidePanels.Drawers isCovered={isFullWindow} />}
            </main>
          </div>
        </div>
      </div>
      {parts && <parts.Layers />}
    </div>
  );
}
