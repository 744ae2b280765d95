import type { ModelIdentity } from '../../shared/api/model_records';

type Named = Partial<ModelIdentity> | null | undefined;

/** Whatever the protocol is. */
export const isSameModel = (left: Named, right: Named): boolean =>
  left?.providerInstanceId === right?.providerInstanceId && left?.modelId === right?.modelId;

export const isSameIdentity = (
  left: Partial<ModelIdentity> | null | undefined,
  right: Partial<ModelIdentity> | null | undefined,
): boolean => isSameModel(left, right) && left?.wireProtocol === right?.wireProtocol;

/** Only such ones are ever written. */
export function isCompleteIdentity<Model extends Partial<ModelIdentity>>(
  model: Model | null | undefined,
): model is Model & ModelIdentity {
  return [model?.providerInstanceId, model?.modelId, model?.wireProtocol].every((text) => text?.trim());
}

/** The identity alone, without what else a record holds. */
export const identityOf = ({ providerInstanceId, modelId, wireProtocol }: ModelIdentity): ModelIdentity => ({
  providerInstanceId,
  modelId,
  wireProtocol,
});

/** As the user reads it. */
export const nameModel = ({ providerInstanceId, modelId }: Partial<ModelIdentity>) =>
  `${providerInstanceId}/${modelId}`;
