/*
 * Turns the current choice, the pool of groups and the known providers into a plain description of
 * the model menu, and narrows that description by a search. describeModelMenu settles the default
 * model first, then describes the groups and single models, and gives each entry the text by which
 * it can be found. searchModelMenu reads nothing but those texts, so it needs no inputs again.
 * Neither keeps any state or changes what it is given.
 */
import type { ModelGroup } from '../../shared/api/category_settings';
import { lowered } from '../../shared/api/json_value';
import type { ModelIdentity } from '../../shared/api/model_records';
import type { ProviderRecord } from '../../shared/api/provider_records';
import { foldText } from '../../shared/folded_text';
import { membersOf } from '../../shared/model_groups';
import type { ModelChoiceCommand } from '../stores/model_choice_store';
import type { FormatMessage } from '../texts/message_formatter';
import type { ModelTexts } from './model_texts';
import { findAnswering, flattenProviderModels, modelGroupMatches, pairMatchKey } from './provider_models';

export interface ModelMenuInputs {
  modelChoice: ModelChoiceCommand;
  /** None as long as they are not loaded. */
  primaries: readonly ModelGroup[] | null;
  /**
   * An error ends the loading state of the button even though primaries is still null.
   */
  primariesError?: string | null;
  availableProviders: readonly ProviderRecord[];
  /**
   * Keyed by the provider's instance id. A missing or empty name falls back to another one.
   */
  providerDisplayNames: Readonly<Record<string, string>>;
  /** The model that answers when nothing is chosen. */
  defaultProvider?: string | null;
  /**
   * When empty, the first complete group of the pool supplies the default instead.
   */
  defaultModelId?: string | null;
}

interface ModelSource {
  provider?: string;
  modelId?: string;
}

export interface ModelMenuEntry extends ModelSource {
  /**
   * Made of names and ids, so two groups of the same name share one.
   */
  testId: string;
  label: string;
  isCurrent: boolean;
  /** Its provider is gone or switched off. */
  isGone?: boolean;
  /** Nothing for what can't be chosen. */
  choice: ModelChoiceCommand | null;
  /**
   * Kept as written; the search folds it when it compares.
   */
  searchText: string;
}

export interface GroupEntry extends ModelMenuEntry {
  /** The group's model, where the label doesn't tell it. */
  modelLabel: string;
  fallbackCount: number;
  /** All its models in the order in which they are tried. */
  chain: string;
}

export interface ModelMenu {
  button: ModelSource & { label: string; isDefault: boolean; isLoading: boolean; isGone: boolean };
  followDefault: ModelMenuEntry;
  groups: GroupEntry[];
  /** The chosen group, when it is gone. */
  brokenGroup: { groupId: string; name: string; searchText: string } | null;
  direct: ModelMenuEntry[];
}

/**
 * The default argument lets a missing model through: both fields are then undefined.
 */
const sourceOf = ({ providerInstanceId: provider, modelId }: Partial<ModelIdentity> = {}): ModelSource => ({
  provider,
  modelId,
});

/**
 * A missing word leaves two spaces in a row, which simplify later folds into one.
 */
const joinWords = (...words: (string | null | undefined)[]) => words.map((word) => word ?? '').join(' ');

/** Everything that the composer's model menu shows. */
export function describeModelMenu(inputs: ModelMenuInputs, t: FormatMessage, texts: ModelTexts): ModelMenu {
  const { modelChoice, primaries, primariesError, availableProviders, providerDisplayNames } = inputs;
  const nameOf = (provider: string) => providerDisplayNames[provider] || provider;
  // Gives an empty string when neither part is known, which the code below reads as having no
  // default.
  const labelOf = ({ provider, modelId = '' }: ModelSource) =>
    provider ? `${nameOf(provider)}/${modelId}` : modelId;

  const isDefault = modelChoice.kind === 'inherit' || modelChoice.kind === 'reset';
  // Drafts, which lack a provider or a model, can't answer and are passed over.
  const firstGroup = primaries?.find((group) => group.providerInstanceId && group.modelId);
  // A configured default stands alone, without fallbacks. A group brings its whole chain, so a
  // later member can answer when the first one's provider is gone.
  const defaults: readonly Partial<ModelIdentity>[] = inputs.defaultModelId
    ? [{ providerInstanceId: inputs.defaultProvider ?? undefined, modelId: inputs.defaultModelId }]
    : firstGroup
      ? membersOf(firstGroup)
      : [];
  const byDefault = findAnswering(defaults, availableProviders);
  const defaultModel = sourceOf(byDefault.model);
  const defaultLabel = labelOf(defaultModel);
  const isDefaultGone = defaultModel.provider !== undefined && byDefault.isGone;
  // Undefined for other kinds of choice too, so whoever tests for a missing group must check the
  // kind as well.
  const chosenGroup =
    modelChoice.kind === 'group'
      ? primaries?.find((group) => modelGroupMatches(group, modelChoice.groupId))
      : undefined;

  function describeGroup(group: ModelGroup): GroupEntry {
    const { id = '', fallbacks = [] } = group;
    const isDraft = !group.providerInstanceId || !group.modelId;
    // The answering model can be a fallback, so the label and icon may differ from the first step
    // of the chain.
    const { model, isGone } = findAnswering(membersOf(group), availableProviders);
    const { provider, modelId } = sourceOf(model);
    const modelLabel = isDraft ? '' : labelOf({ provider, modelId });
    const name = group.name ?? '';
    const label = name || modelLabel || id;
    // Avoids saying the model twice. A group without a name is labelled 'OpenAI/gpt-5' by its
    // model already, so modelLabel is left empty; a name that spells out the raw provider and id
    // counts as well.
    const saysModel = [modelLabel, `${provider}/${modelId}`].some((text) => lowered(text) === lowered(label));
    // The group's own model is number 1, so the fallback at index 0 becomes number 2.
    const models = [
      `1. ${labelOf(sourceOf(group))} (${texts.primary})`,
      ...fallbacks.map((fallback, index) => `${index + 2}. ${labelOf(sourceOf(fallback))}`),
    ];
    const chain = isDraft ? '' : models.join(' → ');
    // A group without an id is chosen by its name. The name also travels with the choice, so that
    // the button can still tell it once the group is gone; spreading an empty name adds no key.
    return {
      testId: name || id,
      label,
      provider,
      modelId,
      modelLabel: saysModel ? '' : modelLabel,
      fallbackCount: fallbacks.length,
      chain,
      isCurrent: modelChoice.kind === 'group' && modelGroupMatches(group, modelChoice.groupId),
      isGone: !isDraft && isGone,
      choice: isDraft ? null : { kind: 'group', groupId: id || name, ...(name && { groupName: name }) },
      searchText: joinWords(label, name, provider && nameOf(provider), provider, modelId, chain),
    };
  }

  function describeDirect(provider: string, modelId: string, displayName: string): ModelMenuEntry {
    const label = `${providerDisplayNames[provider] || displayName}/${modelId}`;
    return {
      testId: `${provider}-${modelId}`,
      label,
      provider,
      modelId,
      isCurrent:
        modelChoice.kind === 'pair' &&
        pairMatchKey(modelChoice.providerName, modelChoice.modelId) === pairMatchKey(provider, modelId),
      choice: { kind: 'pair', providerName: provider, modelId },
      searchText: joinWords(label, provider, modelId, 'direct', '指定'),
    };
  }

  // map makes a new array, so the push below doesn't touch what flattenProviderModels returned.
  const direct = flattenProviderModels(availableProviders).map(
    ({ providerInstanceId, modelId, displayName }) =>
      describeDirect(providerInstanceId, modelId, displayName),
  );
  // The chosen model stays in the list when no provider offers it any more.
  if (modelChoice.kind === 'pair' && !direct.some(({ isCurrent }) => isCurrent)) {
    const provider = modelChoice.providerName.trim();
    const present = describeDirect(provider, modelChoice.modelId, nameOf(provider));
    // An empty list of providers proves nothing, so the model is marked as gone only when there
    // are some.
    direct.push({ ...present, isGone: availableProviders.length > 0 });
  }

  function describeButton(): ModelMenu['button'] {
    const button = { isDefault: false, isLoading: false };
    if (modelChoice.kind === 'pair') {
      const source = { provider: modelChoice.providerName, modelId: modelChoice.modelId };
      // Reads the entry added above, so this must run after direct is complete.
      const isGone = direct.some((entry) => entry.isCurrent && entry.isGone);
      return { ...button, ...source, label: labelOf(source), isGone };
    }
    if (modelChoice.kind === 'group') {
      // While the groups are not loaded, the name remembered in the choice is shown and nothing is
      // called gone.
      if (!chosenGroup)
        return { ...button, label: modelChoice.groupName || modelChoice.groupId, isGone: primaries !== null };
      const { label, provider, modelId, isGone = false } = describeGroup(chosenGroup);
      return { ...button, provider, modelId, label, isGone };
    }
    return {
      ...defaultModel,
      label: defaultLabel || t('chat.selectModel'),
      isDefault: defaultLabel !== '',
      isLoading: !primaries && !primariesError && defaultLabel === '',
      isGone: isDefaultGone,
    };
  }

  // Null while the groups are not loaded, and so no broken group then. Where it is tested below,
  // it also narrows modelChoice to the kind that has a groupId.
  const isGroupGone = modelChoice.kind === 'group' && primaries && !chosenGroup;
  const goneName = isGroupGone ? modelChoice.groupName || modelChoice.groupId : '';
  // Groups with neither a name nor fallbacks are left out of the list, though one of them can
  // still supply the default.
  return {
    button: describeButton(),
    followDefault: {
      ...defaultModel,
      testId: 'model-follow-default',
      label: defaultLabel || t('chat.selectModel'),
      isCurrent: isDefault,
      isGone: isDefaultGone,
      choice: { kind: 'reset' },
      searchText: joinWords(defaultLabel, t('chat.modelDefaultBadge'), 'default', '跟随默认'),
    },
    groups: (primaries ?? [])
      .filter(({ name, fallbacks }) => name?.trim() || fallbacks?.length)
      .map(describeGroup),
    brokenGroup: isGroupGone
      ? {
          groupId: modelChoice.groupId,
          name: goneName,
          searchText: joinWords(goneName, 'invalid broken 已失效'),
        }
      : null,
    direct,
  };
}

/**
 * Hyphens count as spaces, so 'deep-seek-r1' and 'deep seek r1' are the same. Text and search must
 * both pass through here to be comparable.
 */
const simplify = (text: string) =>
  foldText(text)
    .replace(/[\s-]+/g, ' ')
    .trim();

/** 2 when the text holds the search as it is, 1 when only its characters in their order, else 0. */
function rankMatch(text: string, search: string): 0 | 1 | 2 {
  if (text.includes(search)) return 2;
  let at = 0;
  for (const character of search) {
    // The search goes on behind the last hit, so characters must follow each other. For 'ab' in
    // 'ba', the a is found at 1 and no b from 2 on: -1 + 1 gives the 0 that ends it.
    at = text.indexOf(character, at) + 1;
    if (at === 0) return 0;
  }
  return 1;
}

/** The entries of the menu that a search leaves, the better matches of each section first. */
export function searchModelMenu(menu: ModelMenu, search: string) {
  const wanted = simplify(search);
  const rank = ({ searchText }: { searchText: string }) => rankMatch(simplify(searchText), wanted);
  const find = <Entry extends { searchText: string }>(entries: readonly Entry[]): Entry[] => {
    if (wanted === '') return [...entries];
    // Ranks are worked out once per entry, since sorting asks for them again and again.
    const ranks = new Map(entries.map((entry) => [entry, rank(entry)]));
    const rankOf = (entry: Entry) => ranks.get(entry) ?? 0;
    // A rank of 0 is falsy and drops the entry. filter returns a new array, so sorting leaves the
    // menu as it was, and equal ranks keep their order.
    return entries.filter(rankOf).sort((left, right) => rankOf(right) - rankOf(left));
  };
  // Single entries are wrapped too, so that a section without a match is simply an empty array.
  return {
    followDefault: find([menu.followDefault]),
    groups: find(menu.groups),
    brokenGroup: find(menu.brokenGroup ? [menu.brokenGroup] : []),
    direct: find(menu.direct),
  };
}
