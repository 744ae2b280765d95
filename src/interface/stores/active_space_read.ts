import { atom, computed, type ReadableAtom, readonlyType } from 'nanostores';
import { createLazyStore } from './lazy_store';
import type { LiveRead } from './live_read';
import { LOCAL_SPACE_ID, workspaceStore } from './workspace_store';

export const activeSpaceId = computed(workspaceStore.state, (state) => state.activeSpaceId ?? LOCAL_SPACE_ID);

/** Of a read that there is for each space, the one for the space that is active. Its listeners go along to the next. */
export function activeSpaceRead<Value>(
  readOf: (spaceId: string) => LiveRead<Value>,
  active: ReadableAtom<string> = activeSpaceId,
) {
  const current = () => readOf(active.get());
  const shown = atom(current().live.get());
  const live = createLazyStore(shown, () => {
    let leave = () => {};
    const stopFollowing = active.subscribe(() => {
      leave();
      leave = current().live.subscribe((next) => shown.set(next));
    });
    return () => {
      stopFollowing();
      leave();
    };
  });
  live.get = () => current().live.get();
  return { live: readonlyType(live), read: () => current().read(), retry: () => current().retry() };
}

export type ActiveSpaceRead<Value> = ReturnType<typeof activeSpaceRead<Value>>;
