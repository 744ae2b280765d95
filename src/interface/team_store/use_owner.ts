import { useStore } from '@nanostores/react';
import { computed, type MapStore } from 'nanostores';
import { useMemo } from 'react';
import { useDrawnStore } from '../conversation/timeline/use_drawn_store';
import type { GroupLiveStore } from './group_live_store';
import type { OwnerKey } from './group_state';

/** One owner's entry in a store of the group; the component is drawn anew only when that changes. */
export function useOwner<Value>(
  store: MapStore<Record<OwnerKey, Value | undefined>>,
  ownerKey: OwnerKey,
): Value | undefined {
  return useStore(store, { keys: [ownerKey], deps: [store, ownerKey] })[ownerKey];
}

/** The same for what changes with each word of an answer. */
export function useDrawnOwner<Value>(
  store: MapStore<Record<OwnerKey, Value | undefined>>,
  ownerKey: OwnerKey,
): Value | undefined {
  const value = useMemo(() => computed(store, (byOwner) => byOwner[ownerKey]), [store, ownerKey]);
  return useDrawnStore(value);
}

/** Whether it is known what was said with the owner: until then nothing doesn't mean that there is nothing. */
export function useIsRead(
  { isListed, paginationByOwner }: Pick<GroupLiveStore, 'isListed' | 'paginationByOwner'>,
  ownerKey: OwnerKey,
): boolean {
  const pagination = useOwner(paginationByOwner, ownerKey);
  return useStore(isListed) && pagination?.isRead !== false;
}
