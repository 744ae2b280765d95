import { atom, computed, readonlyType } from 'nanostores';
import { windowAddress } from './window_address';

/** Screens that are visited in between: leaving them leads back to the work before. */
const PASSING_ROUTES: ReadonlySet<string> = new Set([
  'browser',
  'settings',
  'plugin-renderer',
  'file-preview',
]);
const DEFAULT_WORKSPACE_HASH = '#work';

/** Unlike the router's reading it keeps what follows a slash, and the assistant stands for no route. */
function readRouteId(hash: string): string {
  const [routeId = ''] = hash.replace(/^#?\/*/, '').split('?');
  return routeId.trim() || 'assistant';
}

/** The screen that shows a route: `chat` is a second name of the assistant. */
export function toKeepAliveRouteId(routeId: string): string {
  const id = routeId.trim();
  return id === 'chat' ? 'assistant' : id;
}

/** Tells screens that stay mounted whether they are on show, and where the user last worked. */
export function createActiveRoute(address: Pick<Location, 'hash'> = { hash: '' }) {
  const current = atom(readRouteId(address.hash));
  const startHash = address.hash.trim();
  let lastWorkspaceHash =
    startHash === '' || PASSING_ROUTES.has(current.get()) ? DEFAULT_WORKSPACE_HASH : startHash;

  return {
    currentId: readonlyType(current),
    keepAliveId: computed(current, toKeepAliveRouteId),
    lastWorkspaceHash: () => lastWorkspaceHash,

    /** The shell calls it at each change of its route. */
    setActiveRoute(routeId: string): void {
      const id = routeId.trim();
      if (id === '' || id === current.get()) return;
      if (!PASSING_ROUTES.has(id)) {
        const hash = address.hash.trim();
        lastWorkspaceHash = hash !== '' && readRouteId(hash) === id ? hash : `#${id}`;
      }
      current.set(id);
    },

    /** The shell calls it when only the parameters of the route change: they name what the user works on. */
    noteParameters(): void {
      const hash = address.hash.trim();
      const id = current.get();
      if (hash !== '' && readRouteId(hash) === id && !PASSING_ROUTES.has(id)) lastWorkspaceHash = hash;
    },

    isRouteActive: (routeId: string): boolean =>
      toKeepAliveRouteId(current.get()) === toKeepAliveRouteId(routeId),
  };
}

export const activeRoute = createActiveRoute(windowAddress);
