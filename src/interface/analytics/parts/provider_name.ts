import { useStore } from '@nanostores/react';
import { computed } from 'nanostores';
import { spaceCatalogCache } from '../../stores/space_catalog_cache';
import { LOCAL_SPACE_ID, workspaceStore } from '../../stores/workspace_store';

const displayNames = computed(
  [spaceCatalogCache.spaces, workspaceStore.state],
  (spaces, { activeSpaceId }): ReadonlyMap<string, string> => {
    const providers = spaces[activeSpaceId ?? LOCAL_SPACE_ID]?.providers?.data ?? [];
    return new Map(providers.flatMap(({ name, displayName }) => (displayName ? [[name, displayName]] : [])));
  },
);

/** Usage is recorded under a provider's first name; this gives the one that it has everywhere else. */
export function useProviderName(): (recorded: string | undefined) => string | undefined {
  const names = useStore(displayNames);
  return (recorded) => (recorded && names.get(recorded)) || recorded;
}
