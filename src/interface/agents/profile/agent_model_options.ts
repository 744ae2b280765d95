/*
 * Turns a space's models, groups and providers into the options of a model picker, and a stored
 * binding into the composer's kind of choice. A binding is empty for none, a prefix with a group's
 * id, or a provider and a model joined by a slash. Option ids have the same form as bindings,
 * apart from the one for the default, so the two can be compared directly.
 */
import { MODEL_GROUP_PREFIX } from '../../../shared/api/agent_records';
import type { CategorySettings, ModelGroup } from '../../../shared/api/category_settings';
import type { CatalogModel, ModelIdentity } from '../../../shared/api/model_records';
import type { ProviderRecord } from '../../../shared/api/provider_records';
import { membersOf } from '../../../shared/model_groups';
import { nameModel } from '../../models/model_identity';
import type { ModelChoice } from '../../stores/model_choice_store';
import type { AgentsTexts } from '../agents_texts';

export const DEFAULT_MODEL_OPTION = '__default__';
/**
 * A set of unknown, so that a model's protocol can be looked up even when it is undefined.
 */
const PROTOCOLS: ReadonlySet<unknown> = new Set(['openai-responses', 'openai-compatible', 'anthropic']);

/** A model that an agent can be bound to; a type, so that the picker takes it for one of its records. */
export type AgentModelOption = {
  /** The binding, or `__default__` for none. */
  id: string;
  label: string;
  category: string;
  disabled: boolean;
  hint?: string;
  detail: string;
};

/** The space's models, with their settings and providers. */
export interface AgentModels {
  runtimeModels: readonly CatalogModel[];
  settings: CategorySettings;
  providers: readonly ProviderRecord[];
}

/** A primary model that was neither named nor given fallbacks is no group. */
function isGroup(entry: ModelGroup): entry is ModelGroup & { id: string } {
  // An id is needed in any case. Beyond that one sign is enough: a name that differs from the
  // model's own, a fallback, or an id that begins with `grp_` or `draft_`.
  const name = entry.name?.trim();
  return (
    Boolean(entry.id) &&
    (Boolean(name && name !== nameModel(entry)) ||
      Boolean(entry.fallbacks?.length) ||
      /^(?:grp|draft)_/.test(entry.id ?? ''))
  );
}

/** The models that an agent can be bound to, its present one included; none before they are read. */
export function listAgentModelOptions(
  models: AgentModels | null,
  binding: string,
  texts: AgentsTexts,
): AgentModelOption[] {
  if (!models) return [];
  const { runtimeModels, settings, providers } = models;
  const offered = new Set(runtimeModels.map(nameModel));
  // With providers known, the model's protocol must be one of the three and its provider must be
  // listed; a provider without an `enabled` value counts as enabled. With no providers at all, the
  // model must be among those offered at runtime.
  const isAvailable = (model: Partial<ModelIdentity>) =>
    providers.length > 0
      ? PROTOCOLS.has(model.wireProtocol) &&
        providers.some(({ name, enabled }) => name === model.providerInstanceId && enabled !== false)
      : offered.has(nameModel(model));
  const primaries = settings.primaries ?? [];

  const groups = primaries.filter(isGroup).flatMap((group): AgentModelOption[] => {
    const members = membersOf<ModelGroup>(group);
    const available = members.filter(isAvailable).length;
    // A group needs one available member to be offered. Of three members with one available it is
    // listed, and the hint gives both numbers.
    if (available === 0) return [];
    return [
      {
        id: MODEL_GROUP_PREFIX + group.id,
        label: texts.modelGroup(group.name?.trim() || group.id),
        category: texts.modelGroups,
        disabled: false,
        hint: texts.membersAvailable(available, members.length),
        detail: members.map(nameModel).join(' → '),
      },
    ];
  });
  const isGroupBound = binding.startsWith(MODEL_GROUP_PREFIX);
  // A binding that is no longer offered gets a disabled option of its own, so the picker can still
  // show what the agent is bound to. An empty binding is never gone.
  const isGone = binding !== '' && !offered.has(binding) && !groups.some(({ id }) => id === binding);
  const boundId = binding.slice(MODEL_GROUP_PREFIX.length);
  // Looks through all primaries, not just the groups offered, so a group without available members
  // keeps its name here. Without a name its id is shown.
  const boundName = isGroupBound
    ? texts.modelGroup(primaries.find(({ id }) => id === boundId)?.name?.trim() || boundId)
    : binding;
  return [
    {
      id: DEFAULT_MODEL_OPTION,
      label: texts.useDefaultModel,
      category: texts.defaultCategory,
      disabled: false,
      detail: '',
    },
    ...(isGone
      ? [
          {
            id: binding,
            label: texts.goneModel(boundName),
            category: isGroupBound ? texts.modelGroups : texts.candidateModels,
            disabled: true,
            hint: isGroupBound ? texts.chooseOtherGroup : texts.chooseOtherModel,
            detail: texts.unavailableBinding,
          },
        ]
      : []),
    ...groups,
    ...runtimeModels.map((model) => ({
      id: nameModel(model),
      label: nameModel(model),
      category: texts.candidateModels,
      disabled: false,
      hint: texts.availableNow,
      detail: model.wireProtocol ?? '',
    })),
  ];
}

/** An agent's binding as the composer knows a choice of model. */
export function modelChoiceOfBinding(binding = ''): ModelChoice {
  // Tested before the slash, so a group's id is not split even if it contains one.
  if (binding.startsWith(MODEL_GROUP_PREFIX))
    return { kind: 'group', groupId: binding.slice(MODEL_GROUP_PREFIX.length) };
  // The first slash divides, as a model's id may contain more: 'a/b/c' gives provider 'a' and
  // model 'b/c'. No slash, or one at the very start, names no provider and so means to inherit.
  const slash = binding.indexOf('/');
  if (slash <= 0) return { kind: 'inherit' };
  return { kind: 'pair', providerName: binding.slice(0, slash), modelId: binding.slice(slash + 1) };
}
