/*
 * Derives the rail's marked section from the current route by a fixed table, and follows the route
 * from start() until the function that it returns is called.
 */
import { atom, type ReadableAtom, readonlyType } from 'nanostores';
import { toKeepAliveRouteId } from '../navigation/active_route';

/**
 * The ids differ in two rows: the route 'space-memory' marks 'capabilities', and 'extensions'
 * marks 'plugins'.
 */
const SECTIONS = [
  { id: 'assistant', routeId: 'assistant' },
  { id: 'assets', routeId: 'assets' },
  { id: 'work', routeId: 'work' },
  { id: 'agents', routeId: 'agents' },
  { id: 'capabilities', routeId: 'space-memory' },
  { id: 'plugins', routeId: 'extensions' },
  { id: 'data', routeId: 'data' },
] as const;

export type RailSection = (typeof SECTIONS)[number]['id'];

/** The section that the rail marks: a route without one leaves the last mark where it is. */
export function createRailSection(currentRouteId: ReadableAtom<string>) {
  const section = atom<RailSection>('assistant');
  return {
    section: readonlyType(section),
    // The store calls back at once on subscribing, so the mark fits the route from the start.
    start: () =>
      currentRouteId.subscribe((routeId) => {
        const shown = SECTIONS.find((entry) => entry.routeId === toKeepAliveRouteId(routeId));
        if (shown) section.set(shown.id);
      }),
  };
}
