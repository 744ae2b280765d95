import { parseRouteHash } from './route_hash';

/** The first address of a window that nobody sent anywhere. */
const START_HASH = '#assistant';

/** The window's address, which names a route from the start: the rules that read it know none for an empty one. */
export const windowAddress = typeof window === 'undefined' ? undefined : window.location;

if (windowAddress && !parseRouteHash(windowAddress.hash).routeId)
  window.history.replaceState(window.history.state, '', START_HASH);
