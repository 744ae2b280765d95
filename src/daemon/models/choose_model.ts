import type { JsonRecord } from '../../shared/api/json_record';
import { optionalText } from '../server/request_fields';
import type { SpaceSettings } from '../settings/space_settings';
import { type CatalogModel, requireModel } from './model_catalog';

export interface ChosenModel {
  model: CatalogModel;
  /** The group that was asked for and is gone; the default model stands in for it. */
  missingGroupId: string | null;
}

/** The model that a request names directly or by its group, else the space's default. */
export function chooseModel(settings: SpaceSettings, request: JsonRecord): ChosenModel {
  const modelId = optionalText(request, 'modelId');
  const groupId = optionalText(request, 'groupId');
  if (modelId !== null && groupId === null) {
    const provider = optionalText(request, 'providerInstanceId') ?? optionalText(request, 'providerName');
    return { model: requireModel(provider, modelId), missingGroupId: null };
  }
  const ofGroup = groupId === null ? null : settings.modelOfGroup(groupId);
  const identity = ofGroup ?? settings.defaultModel();
  return {
    model: requireModel(identity?.providerInstanceId ?? null, identity?.modelId ?? 'script-swift'),
    missingGroupId: groupId !== null && ofGroup === null ? groupId : null,
  };
}
