import { atom, computed, type ReadableAtom, readonlyType } from 'nanostores';
import { toKeepAliveRouteId } from '../navigation/active_route';
import { isChildWindowRoute } from '../navigation/routes';

const MOUNT_DELAY_MS = 250;

interface KeptPanes {
  readonly assistant: boolean;
  readonly work: boolean;
}

const NONE: KeptPanes = { assistant: false, work: false };
const ALL: KeptPanes = { assistant: true, work: true };

/**
 * Which of the screens that stay alive are mounted: the one on show at once, the others a moment after the page on show
 * is there, so that they don't hold it up. A window that shows one thing never shows them.
 */
export function createKeptPanes(currentRouteId: ReadableAtom<string>, isPageOnItsWay: ReadableAtom<boolean>) {
  const mounted = atom(NONE);

  function start(): () => void {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const stopFollowing = computed([currentRouteId, isPageOnItsWay], (routeId, isOnItsWay) => ({
      routeId,
      isOnItsWay,
    })).subscribe(({ routeId, isOnItsWay }) => {
      clearTimeout(timer);
      if (isChildWindowRoute(routeId)) {
        mounted.set(NONE);
        return;
      }
      const shown = toKeepAliveRouteId(routeId);
      const { assistant, work } = mounted.get();
      if (assistant && work) return;
      mounted.set({ assistant: assistant || shown === 'assistant', work: work || shown === 'work' });
      if (!isOnItsWay) timer = setTimeout(() => mounted.set(ALL), MOUNT_DELAY_MS);
    });
    return () => {
      clearTimeout(timer);
      stopFollowing();
    };
  }

  return { mounted: readonlyType(mounted), start };
}
