import { type JsonRecord, recordOf } from '../../../shared/api/json_record';
import { optionalTrimmed } from '../../../shared/api/json_value';
import { requestTexts } from '../../common/texts/request_texts';
import { requireText } from './request_checks';

/** Which model a request means. An instance and its provider's name stand in for each other. */
export function targetIdentityFields(payload: JsonRecord) {
  const providerInstanceId =
    optionalTrimmed(payload.providerInstanceId) ?? optionalTrimmed(payload.providerName);
  return {
    groupId: optionalTrimmed(payload.groupId),
    providerName: optionalTrimmed(payload.providerName) ?? providerInstanceId,
    providerInstanceId,
    modelId: optionalTrimmed(payload.modelId),
    wireProtocol: optionalTrimmed(payload.wireProtocol),
  };
}

export function requireMode({ mode }: JsonRecord): 'solo' | 'team' {
  if (mode !== 'solo' && mode !== 'team')
    throw new Error(`Invalid or missing mode: expected 'solo' or 'team', received '${String(mode)}'`);
  return mode;
}

/** The model that a turn asks for; a provider and a model of it only make sense together. */
export function requireModelTarget(input: JsonRecord) {
  const identity = targetIdentityFields(input);
  const { providerInstanceId, modelId, groupId } = identity;
  if (providerInstanceId && !modelId)
    throw new Error('modelId is required when a provider instance is specified');
  if (modelId && !providerInstanceId && !groupId)
    throw new Error('providerInstanceId or groupId is required when modelId is specified');
  const resetModelToDefault = input.resetModelToDefault === true;
  if (resetModelToDefault && (providerInstanceId || modelId))
    throw new Error('resetModelToDefault requires a null model target');
  return { identity, resetModelToDefault };
}

/** The checked head of a request about the model that a conversation would use now. */
export function activeModelTarget(payload: unknown) {
  const projectId = requireText(payload, 'projectId');
  const input = recordOf(payload);
  const mode = requireMode(input);
  return {
    input,
    head: { projectId, sessionId: optionalTrimmed(input.sessionId), mode },
    ...requireModelTarget(input),
  };
}

function requireCanonicalTarget(target: unknown, label: string): Record<string, string> {
  const fields = ['providerInstanceId', 'modelId', 'wireProtocol'].map((name) => {
    const text = optionalTrimmed(recordOf(target)[name]);
    if (text === null) throw new Error(`MODEL_IDENTITY_INCOMPLETE: ${requestTexts().incompleteModel(label)}`);
    return [name, text];
  });
  return Object.fromEntries(fields);
}

function withCanonicalTarget(target: unknown, label: string): JsonRecord {
  return { ...recordOf(target), ...requireCanonicalTarget(target, label) };
}

function listOf(value: unknown, label: string): unknown[] {
  if (value === undefined || value === null) return [];
  if (!Array.isArray(value)) throw new Error(`Invalid ${label}: expected a list`);
  return value;
}

/** The settings of one model category as the daemon takes them: every model named in full. */
export function categorySettingsBody(payload: unknown): JsonRecord {
  const input = recordOf(payload);
  const body: JsonRecord = { category: input.category };
  if ('defaultGroupId' in input) body.defaultGroupId = input.defaultGroupId;
  if ('defaultPrimary' in input)
    body.defaultPrimary =
      input.defaultPrimary === null || input.defaultPrimary === undefined
        ? input.defaultPrimary
        : requireCanonicalTarget(input.defaultPrimary, 'defaultPrimary');
  if (input.primaries !== undefined && input.primaries !== null) {
    body.primaries = listOf(input.primaries, 'primaries').map((primary, index) => {
      const label = `primaries[${index}]`;
      const { fallbacks } = recordOf(primary);
      return {
        ...withCanonicalTarget(primary, label),
        fallbacks: listOf(fallbacks, `${label}.fallbacks`).map((fallback, fallbackIndex) =>
          withCanonicalTarget(fallback, `${label}.fallbacks[${fallbackIndex}]`),
        ),
      };
    });
  }
  if ('voice' in input) body.voice = input.voice;
  return body;
}
