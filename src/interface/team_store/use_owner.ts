import { useStore } from '@nanostores/react';
import { computed, type MapStore } from 'nanostores';
import { useMemo } from 'react';
import { useDrawnStore } from '../conversation/timeline/use_drawn_store';
import type { OwnerKey } from './group_state';

/** What a store of the group holds for one owner; the component is drawn anew only when that changes. */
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
