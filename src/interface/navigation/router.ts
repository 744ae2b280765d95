import { atom, computed } from 'nanostores';
import { type UnsavedWork, unsavedWork } from '../design/unsaved_work';
import { toKeepAliveRouteId } from './active_route';
import {
  goBack,
  type NavigationHistory,
  onNavigationHistoryChange,
  readNavigationAvailability,
  rememberPlace,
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
  'goBack' | 'onNavigationHistoryChange' | 'readNavigationAvailability' | 'rememberPlace'
>;
type RouterAddress = Pick<Location, 'hash' | 'search'>;

const haveSameParams = (left: RouteParams, right: RouteParams) =>
  ROUTE_PARAM_NAMES.every((name) => left[name] === right[name]);

interface RouterOptions {
  history: RouterHistory;
  address?: RouterAddress;
  unsaved?: Pick<typeof unsavedWork, 'find' | 'ask' | 'leave'>;
}

/**
 * The route that the address names. Follows the history, and writes the address when a screen navigates. Where a change
 * would take unsaved work away, the route stays until the user has agreed, whatever the address says by then.
 */
export function createRouter({
  history,
  address = { hash: '', search: '' },
  unsaved = unsavedWork,
}: RouterOptions) {
  const readAddress = (): Route => ({
    id: parseRouteId(address.hash),
    params: parseRouteParams(address.hash, address.search),
  });
  const route = atom(readAddress());
  let previousValidRouteId = route.get().id === 'settings' ? DEFAULT_ROUTE_ID : route.get().id;
  /** The parameters with which the kept screens were left. */
  const lastParams = new Map<string, RouteParams>();
  let returnToPlace = history.rememberPlace();
  let isAsking = false;

  function adoptAddress(): void {
    const next = readAddress();
    const { id, params } = route.get();
    returnToPlace = history.rememberPlace();
    if (next.id === id && haveSameParams(next.params, params)) return;
    if (id !== 'settings') previousValidRouteId = id; // Settings are never where "back" leads.
    lastParams.set(toKeepAliveRouteId(id), params);
    route.set(next);
  }

  /** Other screens are gone with their route, a kept one only begins anew when it shows something else. */
  function findLostWork(next: Route): string[] {
    const { id, params } = route.get();
    const shownId = toKeepAliveRouteId(id);
    const nextId = toKeepAliveRouteId(next.id);
    if (nextId === shownId && haveSameParams(next.params, params)) return [];
    const isLost = ({ area, isSaving }: UnsavedWork) => {
      if (isSaving?.()) return false;
      if (area === 'page') return true;
      const keptParams = area === shownId ? params : lastParams.get(area);
      return area === nextId && keptParams !== undefined && !haveSameParams(next.params, keptParams);
    };
    return unsaved.find(isLost);
  }

  /** Keeps unsaved work in view: where only the wanted screen has some, that screen is shown as it was left. */
  function keepWork(wanted: Route, stay: () => void): void {
    const wantedId = toKeepAliveRouteId(wanted.id);
    const params = wantedId === toKeepAliveRouteId(route.get().id) ? undefined : lastParams.get(wantedId);
    if (!params || unsaved.find(({ area }) => area === 'page').length > 0) {
      stay();
      return;
    }
    address.hash = buildRouteHash(wanted.id, params);
    adoptAddress();
  }

  /** The address has changed without a word to the router; each change is told more than once. */
  function followAddress(): void {
    if (isAsking) return;
    const next = readAddress();
    const lost = findLostWork(next);
    if (lost.length === 0) {
      adoptAddress();
      return;
    }
    isAsking = true;
    void unsaved.ask(lost).then((isLeaving) => {
      isAsking = false;
      if (isLeaving) adoptAddress();
      else keepWork(next, returnToPlace);
    });
  }

  /** A left-out project stays as it is. */
  function navigate(id: string, params: RouteParams = {}): void {
    const current = route.get();
    const target = { ...params, projectId: params.projectId || current.params.projectId };
    if (id === current.id && haveSameParams(target, current.params)) return;
    const go = () => {
      address.hash = buildRouteHash(id, params);
      adoptAddress();
    };
    const wanted = { id, params: target };
    const lost = findLostWork(wanted);
    if (lost.length === 0) go();
    else void unsaved.ask(lost).then((isLeaving) => (isLeaving ? go() : keepWork(wanted, () => {})));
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

  history.onNavigationHistoryChange(followAddress);

  return {
    /** For components that need only one of both. */
    currentRouteId: computed(route, ({ id }) => id),
    currentParams: computed(route, ({ params }) => params),
    navigate,
    back,
  };
}

export type Router = ReturnType<typeof createRouter>;

export const router = createRouter({
  history: { goBack, onNavigationHistoryChange, readNavigationAvailability, rememberPlace },
  address: windowAddress,
});
