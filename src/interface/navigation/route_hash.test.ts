/*
 * Checks how route hashes are built and read. Reading goes through both the router's parser and
 * the active route, since the two give different ids for some hashes.
 */
import { expect, it } from 'vitest';
import { createActiveRoute } from './active_route';
import { buildRouteHash, parseRouteHash, parseRouteId, parseRouteParams } from './route_hash';

// The order of the parameters is fixed, whatever order the object has, and empty ones are dropped.
it.each([
  ['work', { projectId: 'a b', tab: '' }, '#work?projectId=a%20b'],
  [
    'work',
    { teamId: 't&1', tab: 'x', agentId: 'a', projectId: 'p' },
    '#work?projectId=p&agentId=a&tab=x&teamId=t%261',
  ],
  ['#/agents?x=1', {}, '#agents'],
])('builds the hash of %s with %j', (routeId, params, hash) => {
  expect(buildRouteHash(routeId, params)).toBe(hash);
});

// `projectId` wins over its other name `project`, and a second `#` ends the query, so the `teamId`
// behind it is lost.
it.each([
  ['#work?project=p1&teamId=t1', 'work', { projectId: 'p1', teamId: 't1' }, 'work'],
  ['#work?project=p1&projectId=p2', 'work', { projectId: 'p2' }, 'work'],
  ['#/work?tab=a%20b#teamId=t1', 'work', { tab: 'a b' }, 'work'],
  ['#work/board?tab=a', 'work', { tab: 'a' }, 'work/board'],
  ['# agents ?agentId=', 'agents', {}, 'agents'],
  // Nothing in the address: the router and the kept screens read it differently.
  ['', '', {}, 'assistant'],
  ['#?tab=a', '', { tab: 'a' }, 'assistant'],
])('reads %j', (hash, routeId, params, activeId) => {
  expect({ ...parseRouteHash(hash), activeId: createActiveRoute({ hash }).currentId.get() }).toEqual({
    routeId,
    params,
    activeId,
  });
  // The empty id becomes the default route only in this function.
  expect(parseRouteId(hash)).toBe(routeId || 'daemon');
});

it('takes the project from the page when the hash names none', () => {
  // Of the page's own query only the project counts; its `tab=b` is ignored.
  expect(parseRouteParams('#work?tab=a', '?project=p9&tab=b')).toEqual({ projectId: 'p9', tab: 'a' });
  expect(parseRouteParams('#work?projectId=p1', '?project=p9')).toEqual({ projectId: 'p1' });
});
