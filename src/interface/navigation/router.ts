import { atom, computed } from 'nanostores';
import {
  goBack,
  type NavigationHistory,
  onNavigationHistoryChange,
  readNavigationAvailability,
} from './navigation_history';
import {
  buildRouteHash,
  DEFAULT_ROUTE_ID,
  parseRouteId,
  parseRouteParams,
  ROUTE_PARAM_NAMES,
  type RouteParams,
} from './route_hash';
import { windowAddress } from './window_address';

export interface Route {
  readonly id: string;
  readonly params: Readonly<RouteParams>;
}

type RouterHistory = Pick<
  NavigationHistory,
  'goBack' | 'onNavigationHistoryChange' | 'readNavigationAvailability'
>;
type RouterAddress = Pick<Location, 'hash' | 'search'>;

const haveSameParams = (left: RouteParams, right: RouteParams) =>
  ROUTE_PARAM_NAMES.every((name) => left[name] === right[name]);

/** The route that the address names. Follows the history, and writes the address when a screen navigates. */
export function createRouter(history: RouterHistory, address: RouterAddress = { hash: '', search: '' }) {
  const readAddress = (): Route => ({
    id: parseRouteId(address.hash),
    params: parseRouteParams(address.hash, address.search),
  });
  const route = atom(readAddress());
  let previousValidRouteId = route.get().id === 'settings' ? DEFAULT_ROUTE_ID : route.get().id;

  function adoptAddress(): void {
    const next = readAddress();
    const { id, params } = route.get();
    if (next.id === id && haveSameParams(next.params, params)) return;
    if (id !== 'settings') previousValidRouteId = id; // Settings are never where "back" leads.
    route.set(next);
  }

  /** A left-out project stays as it is. */
  function navigate(id: string, params: RouteParams = {}): void {
    const current = route.get();
    const target = { ...params, projectId: params.projectId || current.params.projectId };
    if (id === current.id && haveSameParams(target, current.params)) return;
    address.hash = buildRouteHash(id, params);
    adoptAddress();
  }

  function back(): void {
    const { canGoBack, source } = history.readNavigationAvailability();
    if (!canGoBack) {
      navigate(previousValidRouteId);
      return;
    }
    history.goBack();
    // There may have been nothing to go back to, and then no change of the address follows.
    if (source === 'enabled-unknown') route.set({ id: previousValidRouteId, params: {} });
  }

  history.onNavigationHistoryChange(adoptAddress);

  return {
    /** For components that need only one of both. */
    currentRouteId: computed(route, ({ id }) => id),
    currentParams: computed(route, ({ params }) => params),
    navigate,
    back,
  };
}

export type Router = ReturnType<typeof createRouter>;

export const router = createRouter(
  { goBack, onNavigationHistoryChange, readNavigationAvailability },
  windowAddress,
);
