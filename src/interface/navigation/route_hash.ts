/** The parameters beside the route in the address. A parsed record holds no empty member. */
export interface RouteParams {
  projectId?: string;
  agentId?: string;
  tab?: string;
  teamId?: string;
}

export const ROUTE_PARAM_NAMES = ['projectId', 'agentId', 'tab', 'teamId'] as const;
export const DEFAULT_ROUTE_ID = 'daemon';

function normalizeRouteId(text: string): string {
  const [beforeQuery = ''] = text.trim().replace(/^#\/?/, '').split('?');
  const [routeId = ''] = beforeQuery.split('/');
  return routeId.trim();
}

function readParams(query: URLSearchParams): RouteParams {
  const params: RouteParams = {};
  for (const name of ROUTE_PARAM_NAMES) {
    const value = query.get(name) || (name === 'projectId' && query.get('project'));
    if (value) params[name] = value;
  }
  return params;
}

export function buildRouteHash(routeId: string, params: RouteParams = {}): string {
  const pairs = ROUTE_PARAM_NAMES.flatMap((name) => {
    const value = params[name];
    return value ? [`${name}=${encodeURIComponent(value)}`] : [];
  });
  return `#${normalizeRouteId(routeId)}${pairs.length > 0 ? `?${pairs.join('&')}` : ''}`;
}

/** The route id is empty when the hash names none. */
export function parseRouteHash(hash: string): { routeId: string; params: RouteParams } {
  const [, query = ''] = /\?([^#]*)/.exec(hash) ?? [];
  return { routeId: normalizeRouteId(hash), params: readParams(new URLSearchParams(query)) };
}

export const parseRouteId = (hash: string): string => parseRouteHash(hash).routeId || DEFAULT_ROUTE_ID;

/** The page's own query may name the project when the hash doesn't. */
export function parseRouteParams(hash: string, pageQuery = ''): RouteParams {
  const { projectId } = readParams(new URLSearchParams(pageQuery));
  return { ...(projectId && { projectId }), ...parseRouteHash(hash).params };
}

/** The address of a tab of the capabilities page. */
export const spaceMemoryTabHref = (tabId: string): string => `#space-memory?tab=${tabId}`;
