import type { JsonRecord } from '../../shared/api/json_record';
import type { ProviderStore } from '../providers/provider_store';
import { toRefusal } from '../server/refusal';
import { optionalText } from '../server/request_fields';
import type { SpaceSettings, TunedModel } from '../settings/space_settings';
import { type CatalogModel, identityOf, modelCatalog, requireModel } from './model_catalog';

/** A model with the settings that it is asked with. */
export interface ModelCandidate {
  model: CatalogModel;
  reasoningEffort: string | null;
  serviceTier: string | null;
}

export interface ChosenModel extends ModelCandidate {
  /** Those that take over, in order, when a model fails. */
  fallbacks: readonly ModelCandidate[];
  /** The group that was asked for and is gone; the default model stands in for it. */
  missingGroupId: string | null;
}

interface Services {
  providers: ProviderStore;
  settings: SpaceSettings;
}

/** What answers as long as nothing else has been chosen. */
const firstMembers: readonly TunedModel[] = modelCatalog
  .slice(0, 1)
  .map((model) => ({ identity: identityOf(model), reasoningEffort: null, serviceTier: null }));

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

/** The model that a request names directly or by its group, else the space's default. */
export function chooseModel({ providers, settings }: Services, request: JsonRecord): ChosenModel {
  const modelId = optionalText(request, 'modelId');
  const groupId = optionalText(request, 'groupId');
  const effort = optionalText(request, 'reasoningEffort');
  if (modelId !== null && groupId === null) {
    const provider = optionalText(request, 'providerInstanceId') ?? optionalText(request, 'providerName');
    const model = requireModel(providers, provider, modelId);
    return { model, reasoningEffort: effort, serviceTier: null, fallbacks: [], missingGroupId: null };
  }
  const ofGroup = groupId === null ? null : settings.membersOfGroup(groupId);
  const members = ofGroup ?? settings.defaultMembers() ?? firstMembers;
  const [first, ...fallbacks] = findCandidates(providers, members);
  return {
    ...first,
    reasoningEffort: effort ?? first.reasoningEffort,
    fallbacks,
    missingGroupId: groupId !== null && ofGroup === null ? groupId : null,
  };
}
