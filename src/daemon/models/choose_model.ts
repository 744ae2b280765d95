import type { JsonRecord } from '../../shared/api/json_record';
import { toRefusal } from '../common/refusal';
import { optionalText } from '../common/request_fields';
import type { ProviderStore } from '../providers/provider_store';
import { type CatalogModel, identityOf, scriptedModels } from '../providers/scripted_models';
import type { SpaceSettings, TunedModel } from '../settings/space_settings';
import { findAnswering } from './configured_models';
import { requireModel } from './model_catalog';

/** A model with the settings that it is asked with. */
export interface ModelCandidate {
  model: CatalogModel;
  reasoningEffort: string | null;
  serviceTier: string | null;
}

/** How requests name a model: by its group, or directly; nothing at all means the default. */
export type ModelTarget = {
  groupId: string | null;
  providerInstanceId: string | null;
  modelId: string | null;
};

export interface ChosenModel extends ModelCandidate {
  target: ModelTarget;
  /** Those that take over, in order, when a model fails. */
  fallbacks: readonly ModelCandidate[];
  /** The group that was asked for and is gone; the default model stands in for it. */
  missingGroupId: string | null;
}

export interface ModelServices {
  providers: ProviderStore;
  settings: SpaceSettings;
}

/** The model that answers where none is chosen: the first of the user's that can, and scripts only without any. */
const firstMembers = (providers: ProviderStore): readonly TunedModel[] => [
  {
    identity: identityOf(findAnswering(providers.list()) ?? scriptedModels[0]),
    reasoningEffort: null,
    serviceTier: null,
  },
];

/** The models of a group that can answer; refuses a group without any, with the reason of its first. */
function findCandidates(
  providers: ProviderStore,
  members: readonly TunedModel[],
): [ModelCandidate, ...ModelCandidate[]] {
  const refusals: unknown[] = [];
  const candidates = members.flatMap(({ identity, ...tuning }): ModelCandidate[] => {
    try {
      return [{ ...tuning, model: requireModel(providers, identity.providerInstanceId, identity.modelId) }];
    } catch (error) {
      refusals.push(error);
      return [];
    }
  });
  const [first, ...others] = candidates;
  if (!first) throw toRefusal(refusals[0]);
  return [first, ...others];
}

export const readTarget = (request: JsonRecord): ModelTarget => ({
  groupId: optionalText(request, 'groupId'),
  providerInstanceId: optionalText(request, 'providerInstanceId') ?? optionalText(request, 'providerName'),
  modelId: optionalText(request, 'modelId'),
});

/** The model that a request names directly or by its group, else the space's default. */
export function chooseModel({ providers, settings }: ModelServices, request: JsonRecord): ChosenModel {
  const target = readTarget(request);
  const { groupId, modelId } = target;
  const effort = optionalText(request, 'reasoningEffort');
  if (modelId !== null && groupId === null) {
    const model = requireModel(providers, target.providerInstanceId, modelId);
    return { target, model, reasoningEffort: effort, serviceTier: null, fallbacks: [], missingGroupId: null };
  }
  const ofGroup = groupId === null ? [] : settings.membersOfGroup(groupId);
  const choices = [ofGroup, settings.defaultMembers(), firstMembers(providers)];
  const [first, ...fallbacks] = findCandidates(providers, choices.find(({ length }) => length > 0) ?? []);
  return {
    ...first,
    target,
    reasoningEffort: effort ?? first.reasoningEffort,
    fallbacks,
    missingGroupId: groupId !== null && ofGroup.length === 0 ? groupId : null,
  };
}
