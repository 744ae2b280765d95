import { useStore } from '@nanostores/react';
import type { MapStore } from 'nanostores';
import type { OwnerKey } from './group_state';

/** What a store of the group holds for one owner; the component is drawn anew only when that changes. */
export function useOwner<Value>(
  store: MapStore<Record<OwnerKey, Value | undefined>>,
  ownerKey: OwnerKey,
): Value | undefined {
  return useStore(store, { keys: [ownerKey], deps: [store, ownerKey] })[ownerKey];
}
