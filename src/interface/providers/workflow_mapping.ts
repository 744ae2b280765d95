/*
 * Writes the mapping from a model's parameters to a workflow's nodes into a provider's catalog and
 * checks that it was stored. saveProviderModelMapping drives this: it loads the providers, finds
 * the one meant, lets mergeWorkflowMapping build the new catalog, saves it, loads again and
 * compares. Refusals are thrown as errors with a text for the user, and those from validating or
 * merging come before anything is saved.
 */
import { isRecord } from '../../shared/api/json_record';
import { trimmed } from '../../shared/api/json_value';
import type {
  ProviderModelObject,
  ProviderRecord,
  ProviderSaveInput,
  ProviderSaveResult,
} from '../../shared/api/provider_records';
import { requireSuccess } from '../data/require_success';
import { inLocale } from '../texts/bilingual_text';

interface ParameterMapping {
  param: string;
  nodeId: string;
  fieldName: string;
}

/** How the requests to a model reach the workflow behind it. */
interface WorkflowMapping {
  workflowId: string;
  parameterMappings: ParameterMapping[];
}

interface WorkflowMappingWrite {
  modelId: string;
  /** Needed when the model is listed with several. */
  protocol?: string;
  /** From an extension's panel, unchecked. */
  config: unknown;
}

interface SavedMapping {
  modelId: string;
  protocol: string;
  config: WorkflowMapping;
}

/**
 * Builds a new object from the known fields, trimmed, so other keys in the config don't reach the
 * catalog. A config that isn't a record counts as empty and fails at the workflow id.
 */
export function validateWorkflowMapping(config: unknown): WorkflowMapping {
  const { workflowId, parameterMappings } = isRecord(config) ? config : {};
  if (trimmed(workflowId) === '')
    throw new Error(inLocale({ zh: 'workflowId 不能为空。', en: 'The workflow needs an id.' }));
  if (!Array.isArray(parameterMappings))
    throw new Error(
      inLocale({ zh: 'parameterMappings 必须是数组。', en: 'parameterMappings must be a list.' }),
    );
  const mappings = parameterMappings.map((entry: unknown, index): ParameterMapping => {
    if (!isRecord(entry))
      throw new Error(
        inLocale({ zh: `第 ${index + 1} 条映射格式无效。`, en: `Mapping ${index + 1} can’t be read.` }),
      );
    const mapping = {
      param: trimmed(entry.param),
      nodeId: trimmed(entry.nodeId),
      fieldName: trimmed(entry.fieldName),
    };
    // One empty field refuses the whole config. The message counts from one, so the entry at index
    // 0 is called mapping 1.
    if (Object.values(mapping).includes('')) {
      throw new Error(
        inLocale({
          zh: `第 ${index + 1} 条映射缺少 param/nodeId/fieldName。`,
          en: `Mapping ${index + 1} lacks param, nodeId or fieldName.`,
        }),
      );
    }
    return mapping;
  });
  if (mappings.length === 0)
    throw new Error(inLocale({ zh: '至少需要一条参数映射。', en: 'At least one parameter must be mapped.' }));
  return { workflowId: trimmed(workflowId), parameterMappings: mappings };
}

export const protocolOfModelObject = ({ protocol, wireProtocol }: ProviderModelObject): string =>
  (protocol ?? wireProtocol ?? '').trim();

type Catalog = Pick<ProviderRecord, 'models' | 'protocols' | 'modelObjects'>;

/** The provider's catalog with the mapping in the model's entry. */
export function mergeWorkflowMapping(
  { models = [], protocols = [], modelObjects = [] }: Partial<Catalog>,
  presetModels: readonly ProviderModelObject[],
  write: WorkflowMappingWrite,
): Catalog & { saved: SavedMapping } {
  const modelId = write.modelId.trim();
  const wanted = write.protocol?.trim() ?? '';
  if (modelId === '')
    throw new Error(inLocale({ zh: '请选择要保存的模型。', en: 'Choose the model to save.' }));
  const config = validateWorkflowMapping(write.config);
  // Without a wanted protocol the id alone decides, so a model listed under two protocols matches
  // twice and is refused below. With one, an entry under another protocol doesn't match, and a new
  // entry is added beside it.
  const isMeant = (entry: ProviderModelObject) =>
    entry.id === modelId && (wanted === '' || protocolOfModelObject(entry) === wanted);
  const [target, ...others] = modelObjects.filter(isMeant);
  if (others.length > 0)
    throw new Error(
      inLocale({
        zh: '该模型存在多个协议条目，无法确定写入目标。',
        en: 'The model is listed with several protocols; choose one.',
      }),
    );

  // A preset of the wanted protocol is preferred, but one that shares only the id can still lend
  // its name and category.
  const preset = presetModels.find(isMeant) ?? presetModels.find(({ id }) => id === modelId);
  const [onlyProtocol = '', ...otherProtocols] = protocols;
  // The first that isn't empty wins: the caller's, the existing entry's, the preset's. The
  // provider's own protocol counts only when it is the sole one: ['a'] gives 'a', while ['a', 'b']
  // gives '' and the error below.
  const protocol =
    wanted ||
    (target && protocolOfModelObject(target)) ||
    (preset && protocolOfModelObject(preset)) ||
    (otherProtocols.length === 0 ? onlyProtocol.trim() : '');
  if (protocol === '')
    throw new Error(
      inLocale({
        zh: '该模型缺少线缆协议，请先在模型配置中补齐协议。',
        en: 'The model has no protocol. Add it in the model’s settings first.',
      }),
    );

  const category = target?.category || preset?.category;
  // The order of the spreads matters: the target's other fields survive, while id, protocol and
  // mapping override its old ones. wireProtocol is written for a new entry or where the target has
  // that key already, so that the two don't disagree. displayName only fills a gap.
  const merged: ProviderModelObject = {
    ...target,
    id: modelId,
    protocol,
    ...((!target || 'wireProtocol' in target) && { wireProtocol: protocol }),
    ...(!target?.displayName && { displayName: preset?.displayName || modelId }),
    ...(category && { category }),
    ...(!target && { source: 'manual' }),
    ...config,
  };
  // The lists passed in stay unchanged. The target is found by identity and replaced at its place,
  // which keeps the order of the entries; a new one goes to the end. The sets keep a name from
  // being listed twice.
  return {
    models: [...new Set([...models, modelId])],
    protocols: [...new Set([...protocols, protocol])].filter((name) => name.trim() !== ''),
    modelObjects: target
      ? modelObjects.map((entry) => (entry === target ? merged : entry))
      : [...modelObjects, merged],
    saved: { modelId, protocol, config },
  };
}

/** Exactly that name, else one that only differs in its letters' case. */
export const findProviderByName = (
  providers: readonly ProviderRecord[],
  wanted: string,
): ProviderRecord | undefined =>
  providers.find(({ name }) => name === wanted) ??
  providers.find(({ name }) => name.toLowerCase() === wanted.toLowerCase()) ??
  providers.find(({ formerNames }) => formerNames?.includes(wanted));

/**
 * Compares by position, so the same mappings in another order count as different. Further keys in
 * a stored entry are ignored.
 */
const workflowMappingsEqual = (stored: unknown, saved: readonly ParameterMapping[]): boolean =>
  Array.isArray(stored) &&
  stored.length === saved.length &&
  saved.every(({ param, nodeId, fieldName }, index) => {
    const entry: unknown = stored[index];
    return (
      isRecord(entry) && entry.param === param && entry.nodeId === nodeId && entry.fieldName === fieldName
    );
  });

interface MappingSaveOptions {
  loadProviders(): Promise<ProviderRecord[]>;
  saveProvider(input: ProviderSaveInput): Promise<ProviderSaveResult>;
  presetModels?: readonly ProviderModelObject[];
}

/** Saves the mapping that an extension's panel asks for and makes sure that the daemon holds it. */
export async function saveProviderModelMapping(
  providerName: string,
  write: WorkflowMappingWrite,
  { loadProviders, saveProvider, presetModels = [] }: MappingSaveOptions,
): Promise<{ saved: SavedMapping; providers: ProviderRecord[] }> {
  const provider = findProviderByName(await loadProviders(), providerName);
  if (!provider)
    throw new Error(
      inLocale({
        zh: '供应商实例已不存在，请刷新后重试。',
        en: 'This provider doesn’t exist any more. Refresh and try again.',
      }),
    );
  // saved is kept out of the catalog because it serves only the comparison below and isn't part of
  // what is sent.
  const { saved, ...catalog } = mergeWorkflowMapping(provider, presetModels, write);
  const answer = await saveProvider({ name: provider.name, ...catalog });
  requireSuccess(answer, inLocale({ zh: '模型映射保存失败。', en: 'The mapping could not be saved.' }));

  // An accepted save doesn't show what was stored, so the providers are read afresh. The lookup
  // uses provider.name, since providerName may have matched only by case or as a former name.
  const providers = await loadProviders();
  const stored = findProviderByName(providers, provider.name)?.modelObjects.find(
    (entry) => entry.id === saved.modelId && protocolOfModelObject(entry) === saved.protocol,
  );
  const { workflowId, parameterMappings } = saved.config;
  // A missing entry ends here too: its workflowId is undefined, while the validated one is never
  // empty. The second test therefore runs only when stored exists.
  if (
    stored?.workflowId !== workflowId ||
    !workflowMappingsEqual(stored.parameterMappings, parameterMappings)
  ) {
    throw new Error(
      inLocale({
        zh: '保存后读回不一致，请刷新后确认。',
        en: 'The daemon holds something else than was saved. Refresh to see what.',
      }),
    );
  }
  return { saved, providers };
}
