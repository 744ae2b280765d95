/*
 * Wires the window's stores, page loaders and listeners around the route on show, and gives the
 * outside one object to read from and to start. The route drives the screen loader, the two kept
 * pages and the panes, and shortcuts and navigation lead back to the route. Pages are loaded
 * through `withParts`, so one counts as fetched only when the window's parts are at work, too.
 * `start` sets the parts going, subscribes to the stores and answers a single removal that takes
 * everything down again.
 */
import { atom, computed, readonlyType } from 'nanostores';
import type { ComponentType } from 'react';
import { type Removal, removeAll } from '../../shared/removals';
import { handFocusTo } from '../design/focus_handover';
import { unsavedWork } from '../design/unsaved_work';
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
import { askToStopTurn } from '../session_chat/stop_requests';
import { createPageStorage } from '../stores/page_storage';
import { workspaceStore } from '../stores/workspace_store';
import type { Areas, WindowParts } from './areas';
import { createFetchedPage } from './fetched_page';
import { waitForPaint } from './first_paint';
import { createKeptPanes } from './kept_panes';
import { createPageReload } from './page_reload';
import { createRailSection } from './rail_sections';
import { createScreenLoader } from './screen_loader';
import { createShellNavigation } from './shell_navigation';
import { installShortcuts } from './shortcuts';
import { createWorkSelection } from './work_selection';

/** The element around the page on show. */
export const PAGE_TEST_ID = 'shell-page';

/** The rules of the window's first picture and of the way through its screens, wired to the page and to the stores. */
export function createShell(areas: Areas) {
  const { currentRouteId, currentParams } = router;
  const activeSpaceId = computed(workspaceStore.state, (state) => state.activeSpaceId);
  const parts = atom<WindowParts | null>(null);

  // The fragment is cut from the address, so a change of route, as from '#work' to '#assistant',
  // doesn't make it another document.
  const reloadWhenIndexServed = createPageReload({
    storage: createPageStorage(() => window.sessionStorage),
    build: import.meta.url,
    address: window.location.href.replace(/#.*/, ''),
    // Called through `window`, because a browser's `fetch` throws when another object is its
    // receiver.
    fetch: (address, options) => window.fetch(address, options),
    reload: () => window.location.reload(),
  });
  const reloadForMissingFile = (routeId: string) => {
    // A function, so that the route is read when the reload asks and not when the file was found
    // missing. Someone who has gone to another screen by then keeps the page.
    const isShown = () => toKeepAliveRouteId(currentRouteId.get()) === routeId;
    // With something unsaved the user decides, who sees what is wrong.
    reloadWhenIndexServed(routeId, () => isShown() && unsavedWork.find().length === 0);
  };
  const firstPaint = waitForPaint();
  const railSection = createRailSection(currentRouteId);
  const workSelection = createWorkSelection({ currentRouteId, currentParams, activeSpaceId });
  const navigation = createShellNavigation({
    router,
    history: { canGoBack, goBack, onNavigationHistoryChange },
    page: window,
    // Looked up at each call, since `parts` stays null until they are fetched. Before that there
    // is no preview to close.
    closePreview: () => parts.get()?.sidePanels.closePreview(),
  });

  // The attempt under way or the one that succeeded. A failed one is cleared, so undefined means
  // that the next caller begins anew.
  let partsStart: Promise<Removal> | undefined;
  async function fetchParts(): Promise<Removal> {
    await firstPaint;
    const fetched = await areas.fetchParts();
    const stop = fetched.start({ activeSpaceId, navigateToRoute: navigation.navigateToRoute });
    // Set only after `start` has returned, so whoever finds the parts in the store finds them
    // started.
    parts.set(fetched);
    return stop;
  }
  /** Completes when they are at work; after a failure it tries again. */
  function startParts(): Promise<Removal> {
    // Callers that come while an attempt runs share it. On a failure the field is emptied before
    // the error goes on, so these callers see the error and a later call fetches again.
    partsStart ??= fetchParts().catch((error) => {
      partsStart = undefined;
      throw error;
    });
    return partsStart;
  }

  /** A page draws what the window's parts give it. */
  const withParts =
    <Page>(load: () => Promise<Page>) =>
    async (): Promise<Page> => {
      // Both run side by side, and a failure of either fails the page. When the page is loaded
      // again, parts that have already started are not started twice.
      const [page] = await Promise.all([load(), startParts()]);
      return page;
    };
  const { screen, show } = createScreenLoader({
    screens: areas.screens,
    prepare: withParts,
    onFileMissing: reloadForMissingFile,
    firstPaint,
  });
  const fetchKept = <Props>(routeId: 'assistant' | 'work', load: () => Promise<ComponentType<Props>>) =>
    createFetchedPage(withParts(load), () => reloadForMissingFile(routeId), firstPaint);
  const keptPages = {
    assistant: fetchKept('assistant', areas.screens.kept.assistant),
    work: fetchKept('work', areas.screens.kept.work),
  };

  const isPageOnItsWay = computed(
    [currentRouteId, screen, keptPages.assistant.page, keptPages.work.page],
    (routeId, fetched, assistant, work) => {
      // Only the kept pages have an entry here. On 'work' the status of `keptPages.work` counts;
      // an id without an entry falls back to the screen loader's page.
      const pages: Readonly<Record<string, { status: string }>> = { assistant, work };
      return (pages[toKeepAliveRouteId(routeId)] ?? fetched).status === 'loading';
    },
  );
  const panes = createKeptPanes(currentRouteId, isPageOnItsWay);

  // Runs on a change of the mounted panes and on a change of route, so `fetch` is asked more than
  // once for the same page.
  function fetchMountedPages(): void {
    const { assistant, work } = panes.mounted.get();
    if (assistant) keptPages.assistant.fetch();
    if (work) keptPages.work.fetch();
  }

  return {
    /** None until they are fetched, behind the first picture. */
    parts: readonlyType(parts),
    activeSpaceId,
    screen,
    keptPages,
    mountedPanes: panes.mounted,
    railSection: railSection.section,
    workSelection,
    navigateToRoute: navigation.navigateToRoute,
    leaveFullWindow: navigation.leaveFullWindow,

    start(): Removal {
      const partsStop = startParts();
      partsStop.catch(() => {}); // The page on show tells of it.
      // `subscribe` also calls at once with the present value, which shows the first page;
      // `listen` waits for a change, so the focus stays where it is at the start. The last removal
      // waits for the parts: if the shell is stopped while they are still being fetched, they are
      // stopped as soon as they have started.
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
        }),
        currentParams.listen(activeRoute.noteParameters),
        // The link that led here is gone with its page: the next key is for this one.
        currentRouteId.listen(() => handFocusTo(PAGE_TEST_ID)),
        installShortcuts(currentRouteId.get, {
          'stop-turn': askToStopTurn,
          // Without a step to go back nothing moves, but the key is used up all the same, as
          // `handleKey` prevents its default before it calls this.
          back: () => canGoBack() && goBack(),
          forward: () => canGoForward() && goForward(),
        }),
        returnFocusToEnabled(),
        () => partsStop.then((stop) => stop()).catch(() => {}),
      ]);
    },
  };
}

export type Shell = ReturnType<typeof createShell>;
