/*
 * Turns catalog entries, saved defaults and groups into the options that the pickers show. The
 * functions only read the state they are given and build new lists, so callers run them again when
 * the supply changes. Categories are inferred with `inferModelCategory` and not read straight from
 * the entries, and abilities come from `describeAbilities` in each list, which keeps a model's
 * description the same wherever it appears.
 */
import type { ModelCategory, ModelIdentity } from '../../shared/api/model_records';
import { directModelKey } from '../model_choice/model_options';
import type { ModelPickerOption } from '../model_choice/picker_options';
import { type CatalogEntry, isCandidateAvailable, type ModelSupply, modelTraits } from './candidate_pool';
import type { CategoryState } from './category_store';
import { inferModelCategory } from './model_category';
import type { EditableModelGroup } from './model_groups';
import { identityOf, isCompleteIdentity, isSameIdentity, isSameModel, nameModel } from './model_identity';
import type { ModelsTexts } from './models_texts';
import { listVoicesForModel } from './tts_voices';

/** As the user knows the group. */
export const nameGroup = ({ name, members: [primary] }: EditableModelGroup): string =>
  name.trim() || (primary ? nameModel(primary) : '');

/**
 * Carries the identity along, so that a pick can be handed to the editor without taking the
 * option's id apart.
 */
interface DirectOption extends ModelPickerOption {
  identity: ModelIdentity;
}

const capabilitiesOf = (model: Partial<CatalogEntry>): string[] => [
  ...(model.supportsVision ? ['vision'] : []),
  ...(model.supportsTools ? ['tools'] : []),
  ...(model.supportsThinking ? ['thinking'] : []),
  ...(model.supportsAttachments ? ['attachments'] : []),
];

/** A model's abilities, as a picker shows them. */
function describeAbilities(supply: ModelSupply, model: Partial<ModelIdentity>, item?: CatalogEntry) {
  // Two sources are combined: traits are looked up in the supply, while context size and
  // capabilities need the catalog entry. Unknown values are left out instead of being set to
  // undefined, but a `reasoning` of false is kept, as it is an answer. Thinking counts as
  // supported if the entry says so, if there are efforts to choose from, or if `reasoning` is
  // true.
  const { reasoning, efforts, serviceTiers } = modelTraits(supply, model);
  return {
    ...(item?.maxContextTokens && { maxContextTokens: item.maxContextTokens }),
    ...(reasoning !== undefined && { reasoning }),
    ...(efforts.length > 0 && { supportedReasoningEfforts: efforts }),
    ...(serviceTiers.length > 0 && { serviceTiers }),
    supportsThinking: Boolean(item?.supportsThinking || efforts.length > 0 || reasoning),
    capabilities: item ? capabilitiesOf(item) : [],
  };
}

function describeDirectOption(
  supply: ModelSupply,
  identity: ModelIdentity,
  category: ModelCategory,
): DirectOption {
  const { providerInstanceId, modelId, wireProtocol } = identity;
  // May find nothing, for instance for a saved model that has left the catalog. The option is
  // still built, with an empty list of capabilities.
  const item = supply.catalog.find((entry) => isSameIdentity(entry, identity));
  return {
    id: directModelKey(providerInstanceId, modelId, wireProtocol),
    identity,
    label: modelId,
    displayName: modelId,
    provider: providerInstanceId,
    protocol: wireProtocol,
    category,
    ...describeAbilities(supply, identity, item),
  };
}

/** The models that can answer as a group's member, but for those that the caller excludes. */
export function listMemberOptions(
  supply: ModelSupply,
  category: ModelCategory,
  isExcluded: (model: ModelIdentity) => boolean,
): DirectOption[] {
  // Only available models are offered, unlike in `listDefaultOptions`, where saved ones stay. The
  // identity check comes before `identityOf`, since an option's id needs all three parts.
  return supply.catalog
    .filter((model) => isCandidateAvailable(model, supply.providers))
    .filter((model) => isCompleteIdentity(model))
    .filter((model) => inferModelCategory(model) === category && !isExcluded(model))
    .map((model) => describeDirectOption(supply, identityOf(model), category));
}

/**
 * The prefix marks an id as that of a group in a list shared with models. Both the options and the
 * lookup of a picked id must go through this function.
 */
export const groupOptionId = (groupId: string): string => `group:${groupId}`;

/** The choices for a category's default: groups, then models that were chosen for it before or could answer. */
export function listDefaultOptions(
  state: CategoryState,
  category: ModelCategory,
  { groupCategory }: Pick<ModelsTexts, 'groupCategory'>,
): { groups: ModelPickerOption[]; direct: DirectOption[] } {
  const { catalog, record } = state;
  // Groups without members are dropped, as there is no primary to describe them by. The abilities
  // shown are those of the primary alone, not of the whole group.
  const groups = state.groups.flatMap((group): ModelPickerOption[] => {
    const [primary] = group.members;
    if (!primary) return [];
    const item = catalog.find((entry) => isSameIdentity(entry, primary));
    const label = nameGroup(group);
    return [
      {
        id: groupOptionId(group.id),
        label,
        displayName: label,
        provider: 'group',
        protocol: nameModel(primary),
        category: groupCategory,
        ...describeAbilities(state, primary, item),
      },
    ];
  });

  // A saved identity lacks the declared category and outputs, so the catalog entry is preferred. A
  // model `my-painter` declared as `image` there is found to be an image model; by its id alone it
  // would count as text.
  const categoryOf = (model: ModelIdentity) =>
    inferModelCategory(catalog.find((entry) => isSameModel(entry, model)) ?? model);
  const available = catalog.filter((model) => isCandidateAvailable(model, state.providers));
  // Saved models come first and are not tested for availability, so an unavailable default stays
  // in the list. The identity check must precede `categoryOf`, because the default may be absent
  // and `inferModelCategory` would fail on it.
  const known = [...(record?.primaries ?? []), record?.defaultPrimary, ...available]
    .filter((model) => isCompleteIdentity(model))
    .filter((model) => categoryOf(model) === category);
  // A saved model is often in the catalog too. The first entry for an id wins, and a `Map` keeps
  // the order of insertion, so saved models stay ahead of the rest.
  const direct = new Map<string, DirectOption>();
  for (const model of known) {
    const option = describeDirectOption(state, identityOf(model), category);
    if (!direct.has(option.id)) direct.set(option.id, option);
  }
  return { groups, direct: [...direct.values()] };
}

interface CandidateOption extends ModelPickerOption {
  /**
   * The whole catalog entry, for callers that need more than the row shows.
   */
  model: CatalogEntry;
}

/** The rows of the dialog of available models. */
export function listCandidateOptions(
  supply: ModelSupply,
  candidates: readonly CatalogEntry[],
  defaultPrimary: ModelIdentity | null,
  texts: ModelsTexts,
): CandidateOption[] {
  // One row per candidate in the order given; nothing is filtered here.
  return candidates.map((model) => {
    const { providerInstanceId, modelId, wireProtocol, category, voices } = model;
    const suffix = `${providerInstanceId}-${modelId}`;
    // Voices are looked up only for audio models; for others the list is empty and the hint is
    // left out.
    const known = inferModelCategory(model) === 'audio' ? listVoicesForModel(modelId, voices) : [];
    // At most three names, each cut at the first separator: `Ava · warm` becomes `Ava`. The hint
    // still gets the full count, so seven voices give the number 7 and three names.
    const names = known.slice(0, 3).map(({ label }) => label.split(' · ')[0]);
    // The id includes the protocol, so the same model offered over two protocols gives two
    // distinct rows. A missing protocol is filled in for the id only: provider `p1` and model `m`
    // give `p1::openai-compatible::m`, while `protocol` stays as it was.
    return {
      id: [providerInstanceId, wireProtocol || 'openai-compatible', modelId].join('::'),
      model,
      label: modelId,
      displayName: modelId,
      provider: providerInstanceId,
      protocol: wireProtocol,
      category,
      ...(known.length > 0 && { hint: texts.voices(known.length, names.join(', ')) }),
      ...describeAbilities(supply, model, model),
      compatibilityTestIds: {
        item: `candidate-item-${suffix}`,
        context: `candidate-context-${suffix}`,
        vision: `candidate-input-vision-${suffix}`,
        tools: `candidate-capability-tools-${suffix}`,
        thinking: `candidate-capability-thinking-${suffix}`,
        attachments: `candidate-capability-attachments-${suffix}`,
        ...(isSameModel(model, defaultPrimary) && { defaultPrimary: `candidate-default-primary-${suffix}` }),
      },
    };
  });
}
