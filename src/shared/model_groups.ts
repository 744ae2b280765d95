import { lowered } from './api/json_value';

/** A group as it is stored: its first model, with those that take over from it. */
export type StoredGroup<Entry> = Entry & {
  id?: unknown;
  name?: unknown;
  degradeEnabled?: unknown;
  fallbacks?: readonly NoInfer<Entry>[];
};

interface StoredModels<Entry> {
  primaries?: readonly StoredGroup<NoInfer<Entry>>[];
  defaultGroupId?: unknown;
  defaultPrimary?: NoInfer<Entry> | null;
}

/** The models of a group in their order. The first that can answer does, in the daemon as in what the screen names. */
export const membersOf = <Entry>(group: StoredGroup<Entry>): readonly Entry[] =>
  group.degradeEnabled === false ? [group] : [group, ...(group.fallbacks ?? [])];

/** A group by its id, or by its name as in older choices. */
export function findGroup<Group extends { id?: unknown; name?: unknown }>(
  groups: readonly Group[],
  wanted: unknown,
): Group | undefined {
  if (lowered(wanted) === '') return undefined;
  return (
    groups.find(({ id }) => id === wanted) ?? groups.find(({ name }) => lowered(name) === lowered(wanted))
  );
}

/** The models that are asked where nothing is chosen: those of the default group, else the default alone, else the first. */
export function defaultMembers<Entry, Model>(
  { primaries = [], defaultGroupId, defaultPrimary }: StoredModels<Entry>,
  read: (entry: Entry) => readonly Model[],
): readonly Model[] {
  const readGroup = (group: StoredGroup<Entry>) => membersOf(group).flatMap(read);
  const group = findGroup(primaries, defaultGroupId);
  const choices = [group ? readGroup(group) : [], defaultPrimary ? read(defaultPrimary) : []];
  return [...choices, ...primaries.map(readGroup)].find(({ length }) => length > 0) ?? [];
}
