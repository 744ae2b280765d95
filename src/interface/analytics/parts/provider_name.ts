import { useStore } from '@nanostores/react';
import { computed } from 'nanostores';
import { providerList } from '../../stores/text_models';

const displayNames = computed(
  providerList.known,
  ({ value }): ReadonlyMap<string, string> =>
    new Map((value ?? []).flatMap(({ name, displayName }) => (displayName ? [[name, displayName]] : []))),
);

/** Usage is recorded under a provider's first name; this gives the one that it has everywhere else. */
export function useProviderName(): (recorded: string | undefined) => string | undefined {
  const names = useStore(displayNames);
  return (recorded) => (recorded && names.get(recorded)) || recorded;
}
