import { isRecord, type JsonRecord } from '../../shared/api/json_record';
import { isNonBlankText } from '../../shared/api/json_value';

/** What the daemon and the providers tell of a model; its other members come under many names. */
export interface ModelRecord {
  id?: string;
  label?: string;
  displayName?: string;
  category?: string;
  capabilities?: readonly string[];
  reasoning?: boolean;
  supportsThinking?: boolean;
  [member: string]: unknown;
}

interface ServiceTier {
  id: string;
  name?: string;
  description?: string;
}

interface ModelOption {
  id: string;
  label: string;
  category?: string;
  protocol?: string;
  nativeEndpoints?: unknown;
  native_endpoints?: unknown;
  ownedBy?: unknown;
  owned_by?: unknown;
  reasoning?: boolean;
  supportedReasoningEfforts?: string[];
  serviceTiers?: ServiceTier[];
}

export const DEFAULT_REASONING_EFFORTS: readonly string[] = ['low', 'medium', 'high', 'max'];
export const DEFAULT_REASONING_EFFORT = 'high';

const EFFORT_FIELDS = [
  'supportedReasoningEfforts',
  'reasoningLevels',
  'reasoning_levels',
  'supportedReasoningLevels',
  'supported_reasoning_levels',
];

/** Levels come as names or as records with an `effort`. */
export function readEfforts(value: unknown): string[] {
  if (!Array.isArray(value)) return [];
  const names = value
    .map((entry: unknown) => (isRecord(entry) ? entry.effort : entry))
    .filter(isNonBlankText);
  return [...new Set(names.map((name) => name.trim()))];
}

/** The levels of thinking that a model declares, under the first name that gives any. */
export function getSupportedReasoningEfforts(model: ModelRecord | null | undefined): string[] | null {
  return (
    EFFORT_FIELDS.map((field) => readEfforts(model?.[field])).find((efforts) => efforts.length > 0) ?? null
  );
}

export function supportsReasoning(model: ModelRecord): boolean {
  if (getSupportedReasoningEfforts(model)) return true;
  if (model.reasoning === false || model.supportedReasoningEfforts === null) return false;
  const { capabilities = [] } = model;
  if (model.reasoning || model.supportsThinking) return true;
  if (capabilities.includes('reasoning') || capabilities.includes('thinking')) return true;
  const names = `${model.id ?? ''} ${model.label ?? ''}`.toLowerCase();
  return /o1|o3|r1|reasoner|thinking|思考/.test(names);
}

const isServiceTier = (value: unknown): value is ServiceTier => isRecord(value) && isNonBlankText(value.id);

export function getServiceTiers(model: ModelRecord | null | undefined): ServiceTier[] | null {
  const tiers = model?.serviceTiers ?? model?.service_tiers;
  const valid = Array.isArray(tiers) ? tiers.filter(isServiceTier) : [];
  return valid.length > 0 ? valid : null;
}

/** The members that have something in them, under their own names. */
function pickValued(record: JsonRecord, ...names: string[]): JsonRecord {
  return Object.fromEntries(names.flatMap((name) => (record[name] ? [[name, record[name]]] : [])));
}

/** Raw records of models as a list to choose from, each id once. */
export function normalizeModelOptions(models: readonly ModelRecord[] | null | undefined): ModelOption[] {
  const options = new Map<string, ModelOption>();
  for (const model of models ?? []) {
    const { id, category, reasoning } = model;
    if (!id || options.has(id)) continue;
    const protocol = [model.protocol, model.wireProtocol].find(isNonBlankText);
    const efforts = getSupportedReasoningEfforts(model);
    const tiers = getServiceTiers(model);
    options.set(id, {
      id,
      label: id,
      ...(category && { category }),
      ...(protocol && { protocol }),
      ...pickValued(model, 'nativeEndpoints', 'native_endpoints', 'ownedBy', 'owned_by'),
      ...(typeof reasoning === 'boolean' && { reasoning }),
      ...(efforts && { supportedReasoningEfforts: efforts }),
      ...(tiers && { serviceTiers: tiers }),
    });
  }
  return [...options.values()];
}

/** Identifies a model exactly, whatever its names contain. */
export const directModelKey = (
  providerInstanceId: string | null | undefined,
  modelId: string | null | undefined,
  wireProtocol: string | null | undefined,
): string => `direct:${JSON.stringify([providerInstanceId ?? null, modelId ?? null, wireProtocol ?? null])}`;

/** How many of the meter's four bars are lit. */
export function countEffortBars(effort: string, levels: readonly string[] = []): number {
  const wanted = effort.toLowerCase();
  if (levels.length > 0) {
    const index = levels.findIndex((level) => level.toLowerCase() === wanted);
    return index < 0 ? 2 : Math.min(4, Math.max(1, Math.round(((index + 1) / levels.length) * 4)));
  }
  const bars: Readonly<Record<string, number>> = {
    none: 1,
    minimal: 1,
    low: 1,
    medium: 2,
    high: 3,
    xhigh: 4,
    max: 4,
  };
  return bars[wanted] ?? 3;
}
