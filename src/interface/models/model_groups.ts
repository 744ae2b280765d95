import type { CategorySettings, ModelFallback, ModelGroup } from '../../shared/api/category_settings';
import { lowered } from '../../shared/api/json_value';
import type { ModelIdentity } from '../../shared/api/model_records';
import { identityOf, isCompleteIdentity, isSameIdentity, isSameModel, nameModel } from './model_identity';

/** A group as it is being edited. Without members it is a draft, which is never written. */
export interface EditableModelGroup {
  readonly id: string;
  /** As typed, which may not be a name that can be saved. */
  readonly name: string;
  /** The name that was last read or saved. */
  readonly committedName: string;
  /** In the order in which they are tried; the first one is the primary. */
  readonly members: readonly ModelFallback[];
  readonly degradeEnabled: boolean;
}

/** The content of a category, parted by what the editor does with it. */
export interface CategoryContent {
  groups: EditableModelGroup[];
  /** Complete entries that are no groups: written back as they are. */
  keptPrimaries: (ModelGroup & ModelIdentity)[];
  /** Entries that lack a part of their identity and can't be written. */
  unresolvedPrimaries: ModelGroup[];
}

/** The id that a draft goes by once it has a model. */
export const filledIdOf = ({ id }: EditableModelGroup): string => id.replace(/^draft_/, 'grp_');

export const isDraft = ({ members }: EditableModelGroup): boolean => members.length === 0;

const editorIdOf = ({ id, providerInstanceId, modelId }: ModelGroup): string =>
  id ?? `${providerInstanceId}:${modelId}`;

/** A plain primary is only a model that somebody has chosen once. */
function isGroup(entry: ModelGroup & ModelIdentity): boolean {
  const name = entry.name?.trim();
  return (
    Boolean(entry.fallbacks?.length) ||
    Boolean(name && name !== nameModel(entry)) ||
    /^(?:draft|grp)_/.test(entry.id ?? '')
  );
}

/** A model with its tuning, as far as there is any. */
function toMember(model: ModelFallback): ModelFallback {
  const reasoningEffort = model.reasoningEffort?.trim();
  const serviceTier = model.serviceTier?.trim();
  return {
    ...identityOf(model),
    ...(reasoningEffort && { reasoningEffort }),
    ...(serviceTier && { serviceTier }),
  };
}

export function readCategoryContent(primaries: readonly ModelGroup[] = []): CategoryContent {
  const complete = primaries.filter((entry) => isCompleteIdentity(entry));
  const groups = complete.filter(isGroup).map((entry): EditableModelGroup => {
    const name = entry.name?.trim() ?? '';
    return {
      id: editorIdOf(entry),
      name,
      committedName: name,
      members: [entry, ...(entry.fallbacks ?? [])].map(toMember),
      degradeEnabled: entry.degradeEnabled !== false,
    };
  });
  return {
    groups,
    keptPrimaries: complete.filter((entry) => !isGroup(entry)),
    unresolvedPrimaries: primaries.filter((entry) => !isCompleteIdentity(entry)),
  };
}

/** After a save: what is stored beside the groups that the editor shows. */
export function readKeptContent(
  primaries: readonly ModelGroup[],
  groups: readonly EditableModelGroup[],
): Omit<CategoryContent, 'groups'> {
  const shownIds = new Set(groups.map(({ id }) => id));
  return {
    keptPrimaries: primaries
      .filter((entry) => isCompleteIdentity(entry))
      .filter((entry) => !shownIds.has(editorIdOf(entry))),
    unresolvedPrimaries: primaries.filter((entry) => !isCompleteIdentity(entry)),
  };
}

export type WrittenModelGroup = ModelGroup & ModelIdentity & { fallbacks: ModelFallback[] };

/** The list as it is written: the groups, then what else the category holds. */
export function serializeGroups(
  groups: readonly EditableModelGroup[],
  keptPrimaries: readonly (ModelGroup & ModelIdentity)[],
): WrittenModelGroup[] {
  const written = groups.flatMap(({ id, committedName, members, degradeEnabled }): WrittenModelGroup[] => {
    const [primary, ...fallbacks] = members.map(toMember);
    if (!isCompleteIdentity(primary)) return [];
    return [{ id, name: committedName.trim() || null, ...primary, fallbacks, degradeEnabled }];
  });
  for (const kept of keptPrimaries) {
    const isKnown = ({ id, ...entry }: WrittenModelGroup) =>
      kept.id ? id === kept.id : !id && isSameIdentity(entry, kept);
    if (written.some(isKnown)) continue;
    const { reasoningEffort: _effort, serviceTier: _tier, ...entry } = kept;
    written.push({ ...entry, ...toMember(kept), fallbacks: [...(kept.fallbacks ?? [])] });
  }
  return written;
}

/** A group is named by its id, in older settings by its name. */
export function findGroup<Group extends ModelGroup>(
  groups: readonly Group[],
  groupId: string,
): Group | undefined {
  const wanted = lowered(groupId);
  return (
    groups.find(({ id }) => id === groupId) ?? groups.find(({ name }) => name && lowered(name) === wanted)
  );
}

export interface CategoryDefaults {
  defaultPrimary: ModelIdentity | null;
  defaultGroupId: string | null;
}

/** Whether the group serves its category when nobody chooses; a default model of its own may lead several groups. */
export const isDefaultGroup = (
  { id, members: [primary] }: EditableModelGroup,
  { defaultPrimary, defaultGroupId }: CategoryDefaults,
): boolean =>
  defaultGroupId ? id === defaultGroupId : primary !== undefined && isSameModel(primary, defaultPrimary);

const NO_DEFAULTS: CategoryDefaults = { defaultPrimary: null, defaultGroupId: null };

const defaultsOf = (group: ModelGroup & ModelIdentity, groupId: string | null): CategoryDefaults => ({
  defaultPrimary: identityOf(group),
  defaultGroupId: group.id ?? groupId,
});

/** The default model of a category is the primary of its default group, where there is one. */
export function readDefaults({
  defaultPrimary,
  defaultGroupId,
  primaries = [],
}: CategorySettings): CategoryDefaults {
  if (!defaultGroupId) return { defaultPrimary: defaultPrimary ?? null, defaultGroupId: null };
  const group = findGroup(
    primaries.filter((entry) => isCompleteIdentity(entry)),
    defaultGroupId,
  );
  return group ? defaultsOf(group, defaultGroupId) : NO_DEFAULTS;
}

/** The defaults that go with a list. The first entry takes the place of a default group that is gone. */
export function resolveDefaults(
  primaries: readonly WrittenModelGroup[],
  { defaultPrimary, defaultGroupId }: CategoryDefaults,
): CategoryDefaults {
  if (!defaultGroupId) return { defaultPrimary, defaultGroupId: null };
  const group = findGroup(primaries, defaultGroupId);
  if (group) return defaultsOf(group, defaultGroupId);
  const [first] = primaries;
  return first ? defaultsOf(first, null) : NO_DEFAULTS;
}
