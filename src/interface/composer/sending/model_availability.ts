/*
 * Decides from the chosen model, the space's models and the available providers whether a message
 * could be answered, and names the problem if not. The checks go from the general to the
 * particular: first whether enough is known to judge, then whether there is any model, then
 * whether the chosen pair or group can answer.
 */
import type { ModelGroup } from '../../../shared/api/category_settings';
import type { ModelIdentity } from '../../../shared/api/model_records';
import type { ProviderRecord } from '../../../shared/api/provider_records';
import { membersOf } from '../../../shared/model_groups';
import {
  findAnswering,
  isPairOffered,
  modelGroupMatches,
  pairMatchKey,
} from '../../model_choice/provider_models';
import type { ModelChoiceCommand } from '../../stores/model_choice_store';

export interface ModelSituation {
  modelChoice: ModelChoiceCommand;
  /** None as long as they are not loaded. */
  primaries: readonly ModelGroup[] | null;
  defaultPrimary: Partial<ModelIdentity> | null;
  availableProviders: readonly ProviderRecord[];
  isConnected: boolean;
}

/** `noModels`: the space has no model at all. `pairGone` and `groupGone`: the chosen one can't answer. */
export type ModelProblem = 'noModels' | 'pairGone' | 'groupGone';

/**
 * Pairs are compared by this key and not by their raw text; ` OpenAI` with `GPT-5 ` matches
 * `openai` with `gpt-5`.
 */
const keyOf = ({ providerInstanceId = '', modelId = '' }: Partial<ModelIdentity>) =>
  pairMatchKey(providerInstanceId, modelId);

/**
 * A part of blanks counts as missing, so a default whose protocol is a single space is not
 * complete.
 */
const isComplete = ({ providerInstanceId, modelId, wireProtocol }: Partial<ModelIdentity>) =>
  [providerInstanceId, modelId, wireProtocol].every((text) => text?.trim());

export function findModelProblem(situation: ModelSituation): ModelProblem | null {
  const { modelChoice, primaries, defaultPrimary, availableProviders, isConnected } = situation;
  // Without a connection or before the models are loaded nothing can be judged, and no problem is
  // reported.
  if (!isConnected || !primaries) return null;
  const completeDefault = defaultPrimary && isComplete(defaultPrimary) ? defaultPrimary : null;
  if (primaries.length === 0 && !completeDefault) return 'noModels';

  if (modelChoice.kind === 'pair') {
    const { providerName, modelId } = modelChoice;
    const key = pairMatchKey(providerName, modelId);
    // One of three sources is enough: the complete default, an available provider's offer or the
    // first model of a group.
    const isKnown =
      (completeDefault && keyOf(completeDefault) === key) ||
      isPairOffered(providerName, modelId, availableProviders) ||
      primaries.some((group) => keyOf(group) === key);
    return isKnown ? null : 'pairGone';
  }
  if (modelChoice.kind === 'group') {
    const group = primaries.find((each) => modelGroupMatches(each, modelChoice.groupId));
    // A group is gone only when none of its members can answer; one fallback at a working provider
    // saves it.
    return group && findAnswering(membersOf(group), availableProviders).isGone ? 'groupGone' : null;
  }
  // Other kinds of choice, such as `inherit`, name no model that could be gone.
  return null;
}
