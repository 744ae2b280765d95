import { computed } from 'nanostores';
import { onBrowserAttention } from '../browser/browser_attention';
import { setInAppBrowserTabsVisible } from '../data/browser_operations';
import { listProjects } from '../data/project_operations';
import { maximizeWindow } from '../data/window_operations';
import { notify } from '../design/notify';
import { installUiPerfTracing } from '../diagnostics/ui_perf_tracing';
import { activeRoute, toKeepAliveRouteId } from '../navigation/active_route';
import {
  canGoBack,
  canGoForward,
  goBack,
  goForward,
  onNavigationHistoryChange,
} from '../navigation/navigation_history';
import { returnFocusToEnabled } from '../navigation/panels/focus_return';
import { router } from '../navigation/router';
import { isChildWindowRoute } from '../navigation/routes';
import { getShellTexts } from '../navigation/shell_texts';
import type { SidePanels } from '../rich_content/side_panels';
import { daemonStatus } from '../stores/daemon_status_store';
import { createPageStorage } from '../stores/page_storage';
import { prefetchSpaceCatalog } from '../stores/space_catalog_cache';
import { workspaceStore } from '../stores/workspace_store';
import type { Areas } from './areas';
import { browserPresence } from './browser_presence';
import { createFetchedPage } from './fetched_page';
import { waitForPaint } from './first_paint';
import { createKeptPanes } from './kept_panes';
import { createPageReload } from './page_reload';
import { createProjectChoice } from './project_choice';
import { createRailSection } from './rail_sections';
import { createScreenLoader } from './screen_loader';
import { createShellNavigation } from './shell_navigation';
import { installShortcuts } from './shortcuts';
import { installSidePanelRequests } from './side_panel_requests';
import { installWindowGestures } from './window_gestures';
import { createWorkSelection } from './work_selection';

/** The conversation screens stop their running turn on it. */
const STOP_TURN_EVENT = 'tessarin:agent-stop-turn';
const PREFETCH_DELAY_MS = 120;

type Removal = () => void;

const removeAll = (removals: readonly Removal[]) => () => {
  for (const remove of removals) remove();
};

/** Everything that a window does beside drawing: the rules of the shell, wired to the page and to the stores. */
export function createShell(areas: Areas) {
  const { currentRouteId, currentParams } = router;
  const activeSpaceId = computed(workspaceStore.state, (state) => state.activeSpaceId);
  const isConnected = computed(daemonStatus, (status) => status?.state === 'connected');

  const reloadWhenIndexServed = createPageReload({
    storage: createPageStorage(() => window.sessionStorage),
    build: import.meta.url,
    address: window.location.href.replace(/#.*/, ''),
    fetch: (address, options) => window.fetch(address, options),
    reload: () => window.location.reload(),
  });
  const reloadForMissingFile = (routeId: string) => {
    reloadWhenIndexServed(routeId, () => toKeepAliveRouteId(currentRouteId.get()) === routeId);
  };
  const isWindowShown = waitForPaint();
  const { screen, show } = createScreenLoader({
    screens: areas.screens,
    onFileMissing: reloadForMissingFile,
    isWindowShown,
  });
  const { kept } = areas.screens;
  const keptPages = {
    assistant: createFetchedPage(kept.assistant, () => reloadForMissingFile('assistant'), isWindowShown),
    work: createFetchedPage(kept.work, () => reloadForMissingFile('work'), isWindowShown),
  };
  const panes = createKeptPanes(currentRouteId);
  const railSection = createRailSection(currentRouteId);
  const workSelection = createWorkSelection({ currentRouteId, currentParams, activeSpaceId });
  const navigation = createShellNavigation({
    router,
    history: { canGoBack, goBack, onNavigationHistoryChange },
    page: window,
    closePreview: areas.sidePanels.closePreview,
  });

  function startSidePanels(panels: SidePanels): Removal {
    const projects = createProjectChoice({
      currentParams,
      listProjects,
      filterForCurrentSpace: (all) =>
        workspaceStore.filterProjectsForSpace(all, workspaceStore.getState().currentSpace),
    });
    let stopFollowingSpace: Removal | undefined;
    return removeAll([
      projects.start(),
      computed([isConnected, activeSpaceId], (connected, spaceId) => ({ connected, spaceId })).subscribe(
        ({ connected }) => {
          if (connected) projects.load();
        },
      ),
      activeSpaceId.subscribe((spaceId) => {
        stopFollowingSpace?.();
        stopFollowingSpace = panels.followSpace(spaceId);
      }),
      () => stopFollowingSpace?.(),
      installSidePanelRequests({
        panels,
        events: window,
        getContext: () => ({
          routeId: currentRouteId.get(),
          spaceId: activeSpaceId.get(),
          activeProjectId: projects.activeProjectId.get(),
        }),
        getEntityTitle: (kind) => getShellTexts()[`${kind === 'team' ? 'flow' : kind}Reference`],
      }),
    ]);
  }

  /** Fetched behind the window's first picture, which it would hold up. */
  function startPerfMonitor(): Removal {
    let stop: Removal | null = () => {};
    isWindowShown
      .then(() => import('../analytics/performance/monitor/start_perf_monitor'))
      .then((monitor) => {
        if (stop) stop = monitor.startPerfMonitor();
      })
      .catch(() => {}); // A window without its monitor works all the same.
    return () => {
      stop?.();
      stop = null;
    };
  }

  /** What only a window with the application's own screens needs. */
  function startWorkspace(): Removal {
    installUiPerfTracing();
    let prefetch: ReturnType<typeof setTimeout> | undefined;
    return removeAll([
      startPerfMonitor(),
      isConnected.subscribe((connected) => {
        // At the very first start too: the kept screens would begin anew as soon as there is a space.
        if (connected || activeSpaceId.get() === null) workspaceStore.syncSpaceRegistry();
      }),
      computed([isConnected, activeSpaceId], (connected, spaceId) => connected && spaceId).subscribe(
        (spaceId) => {
          clearTimeout(prefetch);
          if (spaceId) prefetch = setTimeout(() => prefetchSpaceCatalog(spaceId), PREFETCH_DELAY_MS);
        },
      ),
      () => clearTimeout(prefetch),
      browserPresence.listen(() => {}), // Tabs are only ever pushed.
      onBrowserAttention(() => navigation.navigateToRoute('browser')),
      startSidePanels(areas.sidePanels),
    ]);
  }

  function fetchMountedPages(): void {
    const { assistant, work } = panes.mounted.get();
    if (assistant) keptPages.assistant.fetch();
    if (work) keptPages.work.fetch();
  }

  /** Native browser views lie above the page and must not cover another screen. */
  function hideBrowserViews(): void {
    const routeId = currentRouteId.get();
    if (routeId === 'browser' || isChildWindowRoute(routeId) || areas.sidePanels.showsBrowser.get()) return;
    setInAppBrowserTabsVisible(false).catch(() => {});
  }

  return {
    areas,
    activeSpaceId,
    screen,
    keptPages,
    mountedPanes: panes.mounted,
    railSection: railSection.section,
    workSelection,
    navigateToRoute: navigation.navigateToRoute,
    leaveFullWindow: navigation.leaveFullWindow,

    start(): Removal {
      let stopWorkspace: Removal | undefined;
      return removeAll([
        navigation.start(),
        railSection.start(),
        workSelection.start(),
        panes.start(),
        panes.mounted.subscribe(fetchMountedPages),
        currentRouteId.subscribe((routeId) => {
          activeRoute.setActiveRoute(routeId);
          show(routeId);
          fetchMountedPages();
          hideBrowserViews();
          if (!isChildWindowRoute(routeId)) stopWorkspace ??= startWorkspace();
        }),
        () => stopWorkspace?.(),
        currentParams.listen(activeRoute.noteParameters),
        // What has been run belongs to the screen beside which it shows.
        currentRouteId.listen(areas.sidePanels.closeTask),
        areas.sidePanels.showsBrowser.listen(hideBrowserViews),
        installShortcuts(currentRouteId.get, {
          'stop-turn': () => window.dispatchEvent(new Event(STOP_TURN_EVENT)),
          back: () => canGoBack() && goBack(),
          forward: () => canGoForward() && goForward(),
        }),
        installWindowGestures({
          toggleMaximized: maximizeWindow,
          refuseFiles: () => notify.info(getShellTexts().filesNotTaken),
        }),
        returnFocusToEnabled(),
      ]);
    },
  };
}

export type Shell = ReturnType<typeof createShell>;
