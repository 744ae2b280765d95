import type { NavigationHistory } from '../navigation/navigation_history';
import { buildRouteHash, parseRouteId } from '../navigation/route_hash';
import type { Router } from '../navigation/router';

interface ShellNavigationSurroundings {
  router: Router;
  history: Pick<NavigationHistory, 'canGoBack' | 'goBack' | 'onNavigationHistoryChange'>;
  page: Pick<Window, 'dispatchEvent'> & {
    readonly location: Pick<Location, 'hash'>;
    readonly history: Pick<History, 'replaceState' | 'state'>;
  };
  closePreview(): void;
}

/** The ways that rail, header and the pages that fill the window take through the routes. */
export function createShellNavigation({ router, history, page, closePreview }: ShellNavigationSurroundings) {
  /** The address before the settings, with its parameters. */
  let lastHash = '#assistant';

  function remember(): void {
    const { hash } = page.location;
    const routeId = parseRouteId(hash);
    if (routeId !== 'settings') lastHash = hash || buildRouteHash(routeId);
  }

  return {
    start(): () => void {
      remember();
      return history.onNavigationHistoryChange(remember);
    },

    navigateToRoute(routeId: string): void {
      if (routeId === router.currentRouteId.get()) return;
      closePreview();
      router.navigate(routeId);
    },

    leaveFullWindow(): void {
      if (history.canGoBack()) {
        history.goBack();
        return;
      }
      page.history.replaceState(page.history.state, '', lastHash);
      page.dispatchEvent(new Event('hashchange')); // Replacing an entry fires none.
    },
  };
}
