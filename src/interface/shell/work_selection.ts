import { atom, type ReadableAtom, readonlyType } from 'nanostores';
import type { RouteParams } from '../navigation/route_hash';

interface WorkSelectionSurroundings {
  currentRouteId: ReadableAtom<string>;
  currentParams: ReadableAtom<Readonly<RouteParams>>;
  activeSpaceId: ReadableAtom<string | null>;
}

/** The group and dialog that the work screen is asked to show, by the address or by itself. */
export function createWorkSelection({
  currentRouteId,
  currentParams,
  activeSpaceId,
}: WorkSelectionSurroundings) {
  const teamId = atom(currentParams.get().teamId ?? null);
  const createTeamOpen = atom(false);

  function start(): () => void {
    const stopFollowingAddress = currentParams.subscribe((params) => {
      if (currentRouteId.get() === 'work' && params.teamId) teamId.set(params.teamId);
    });
    const stopFollowingSpace = activeSpaceId.listen(() => {
      teamId.set(null);
      createTeamOpen.set(false);
    });
    return () => {
      stopFollowingAddress();
      stopFollowingSpace();
    };
  }

  return {
    teamId: readonlyType(teamId),
    createTeamOpen: readonlyType(createTeamOpen),
    selectTeam: (id: string | null) => teamId.set(id),
    setCreateTeamOpen: (open: boolean) => createTeamOpen.set(open),
    start,
  };
}
