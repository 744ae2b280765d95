import { computed, type ReadableAtom } from 'nanostores';
import { type Removal, removeAll } from '../../shared/removals';
import { onBrowserAttention } from '../browser/browser_attention';
import { tellDownload } from '../browser/view/download_news';
import { setInAppBrowserTabsVisible } from '../data/browser_operations';
import { listProjects } from '../data/project_operations';
import {
  answerLeavingQuestion,
  maximizeWindow,
  onDownloadEnded,
  onLeavingQuestion,
} from '../data/window_operations';
import { notify } from '../design/notify';
import { unsavedWork } from '../design/unsaved_work';
import { installUiPerfTracing } from '../diagnostics/ui_perf_tracing';
import { router } from '../navigation/router';
import { isChildWindowRoute } from '../navigation/routes';
import { getShellTexts } from '../navigation/shell_texts';
import { installAnswerCopies } from '../rich_content/copying/answer_copies';
import type { SidePanels } from '../rich_content/side_panels';
import { isConnected } from '../stores/daemon_status_store';
import { prefetchSpaceCatalog } from '../stores/space_catalog_cache';
import { startWindowLocale } from '../stores/window_locale';
import { workspaceStore } from '../stores/workspace_store';
import { browserPresence } from './browser_presence';
import { isGone } from './known_entities';
import { answerLeavingQuestions } from './leaving_questions';
import { createProjectChoice } from './project_choice';
import { installSidePanelRequests } from './side_panel_requests';
import { installWindowGestures } from './window_gestures';

const PREFETCH_DELAY_MS = 120;

/** The part of the shell that the services use. */
export interface WindowServicesContext {
  activeSpaceId: ReadableAtom<string | null>;
  navigateToRoute(routeId: string): void;
}

/** Everything that a window does beside its pages. */
export function startWindowServices(
  { activeSpaceId, navigateToRoute }: WindowServicesContext,
  panels: SidePanels,
): Removal {
  const { currentRouteId, currentParams } = router;

  function startSidePanels(): Removal {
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
        isGone,
        sayGone: notify.info,
      }),
    ]);
  }

  function startPerfMonitor(): Removal {
    let stop: Removal | null = () => {};
    import('../analytics/performance/monitor/start_perf_monitor')
      .then((monitor) => {
        if (stop) stop = monitor.startPerfMonitor();
      })
      .catch(() => {}); // A window without its monitor works all the same.
    return () => {
      stop?.();
      stop = null;
    };
  }

  /** Services for windows with the application's own screens alone. */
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
      onBrowserAttention(() => navigateToRoute('browser')),
      startSidePanels(),
    ]);
  }

  /** Native browser views lie above the page and must not cover another screen. */
  function hideBrowserViews(): void {
    const routeId = currentRouteId.get();
    if (routeId === 'browser' || isChildWindowRoute(routeId) || panels.showsBrowser.get()) return;
    setInAppBrowserTabsVisible(false).catch(() => {});
  }

  let stopWorkspace: Removal | undefined;
  return removeAll([
    startWindowLocale(),
    currentRouteId.subscribe((routeId) => {
      if (!isChildWindowRoute(routeId)) stopWorkspace ??= startWorkspace();
      hideBrowserViews();
    }),
    () => stopWorkspace?.(),
    // The panel with an execution belongs to the screen beside which it opened.
    currentRouteId.listen(panels.closeTask),
    panels.showsBrowser.listen(hideBrowserViews),
    answerLeavingQuestions({
      unsaved: unsavedWork,
      page: window,
      isFrameFocused: () => document.activeElement instanceof HTMLIFrameElement,
      onLeavingQuestion,
      answerLeavingQuestion,
    }),
    onDownloadEnded(tellDownload),
    installAnswerCopies(),
    installWindowGestures({
      toggleMaximized: maximizeWindow,
      refuseFiles: () => notify.info(getShellTexts().filesNotTaken),
    }),
  ]);
}
