/*
 * Keeps the id of the active project, which two sides write: the address's params from start() on,
 * and load(), which picks a project when the present id isn't in the fetched list. A load that a
 * later one or the stop function has overtaken writes nothing.
 */
import { atom, type ReadableAtom, readonlyType } from 'nanostores';
import type { Project } from '../../shared/api/project_records';
import type { RouteParams } from '../navigation/route_hash';
import { createRuns } from '../stores/latest_run';

/** The first answer may fail, as the daemon is still busy with its start. */
const RETRY_DELAYS_MS = [500, 1000, 2000];

interface ProjectChoiceSurroundings {
  currentParams: ReadableAtom<Readonly<RouteParams>>;
  listProjects(): Promise<Project[]>;
  /** Those of the space on show. */
  filterForCurrentSpace(projects: Project[]): Project[];
}

/** The project that is meant where nobody names one. */
export function createProjectChoice({
  currentParams,
  listProjects,
  filterForCurrentSpace,
}: ProjectChoiceSurroundings) {
  // Null before the first choice, and again when a load finds no projects at all.
  const activeProjectId = atom<string | null>(null);
  let timer: ReturnType<typeof setTimeout> | undefined;
  const startLoad = createRuns();

  async function load(): Promise<void> {
    clearTimeout(timer);
    const isLatest = startLoad();
    // The closing null marks the last attempt, so three delays make four attempts.
    for (const delay of [...RETRY_DELAYS_MS, null]) {
      try {
        const projects = await listProjects();
        // Compared after the list has arrived, so a project that the address named in the meantime
        // counts.
        const isKnown = projects.some(({ id }) => id === activeProjectId.get());
        if (!isLatest() || isKnown) return;
        // The other projects are the fallback for a space that has none.
        const [first] = [...filterForCurrentSpace(projects), ...projects];
        activeProjectId.set(first?.id ?? null);
        return;
      } catch {
        if (delay === null) return; // The next connection tries again.
        await new Promise((resolve) => {
          timer = setTimeout(resolve, delay);
        });
        // Clearing its timer leaves a waiting load pending for good. This stops one that wakes up
        // all the same, such as a load overtaken while its list was still being fetched.
        if (!isLatest()) return;
      }
    }
  }

  return {
    activeProjectId: readonlyType(activeProjectId),
    load,

    start(): () => void {
      const stopFollowing = currentParams.subscribe(({ projectId }) => {
        // Params without a project leave the last choice in place.
        if (projectId) activeProjectId.set(projectId);
      });
      return () => {
        clearTimeout(timer);
        // Starts a run without a load, only so that one under way is no longer the latest.
        startLoad();
        stopFollowing();
      };
    },
  };
}
