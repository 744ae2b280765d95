/*
 * Turns loosely described model records into facts the interface can rely on: which thinking
 * levels and service tiers a model has, whether it thinks at all, and a list without repeated ids.
 * The two getters return null instead of an empty list, so callers need only a truth test, and the
 * list builder reuses them to leave out empty fields. Nothing here keeps state or changes its
 * input.
 */
import { isNonBlankText } from '../../shared/api/json_value';
import type { ModelServiceTier } from '../../shared/api/model_records';

/** A model as the daemon and the providers describe it. */
export interface ModelRecord {
  id?: string;
  label?: string;
  displayName?: string;
  category?: string;
  protocol?: string;
  wireProtocol?: string;
  capabilities?: readonly string[];
  reasoning?: boolean;
  supportsThinking?: boolean;
  /** Without any, `null` says that the model doesn't think. */
  supportedReasoningEfforts?: readonly string[] | null;
  serviceTiers?: readonly ModelServiceTier[];
  ownedBy?: string;
  nativeEndpoints?: readonly string[];
}

export const DEFAULT_REASONING_EFFORTS: readonly string[] = ['low', 'medium', 'high', 'max'];
export const DEFAULT_REASONING_EFFORT = 'high';

/** The levels of thinking that a model declares, if any. */
export const getSupportedReasoningEfforts = (
  model: ModelRecord | null | undefined,
): readonly string[] | null =>
  model?.supportedReasoningEfforts?.length ? model.supportedReasoningEfforts : null;

/**
 * The order decides: declared levels win even over `reasoning: false`, then an explicit no ends
 * the search, then flags and capabilities count. An empty list of levels is no answer and falls
 * through.
 */
export function supportsReasoning(model: ModelRecord): boolean {
  if (getSupportedReasoningEfforts(model)) return true;
  if (model.reasoning === false || model.supportedReasoningEfforts === null) return false;
  const { capabilities = [] } = model;
  if (model.reasoning || model.supportsThinking) return true;
  if (capabilities.includes('reasoning') || capabilities.includes('thinking')) return true;
  // Last resort for records that declare nothing: the id "DeepSeek-R1" becomes "deepseek-r1" and
  // matches `r1`.
  const names = `${model.id ?? ''} ${model.label ?? ''}`.toLowerCase();
  return /o1|o3|r1|reasoner|thinking|思考/.test(names);
}

export function getServiceTiers(model: ModelRecord | null | undefined): readonly ModelServiceTier[] | null {
  const tiers = model?.serviceTiers?.filter(({ id }) => isNonBlankText(id)) ?? [];
  return tiers.length > 0 ? tiers : null;
}

/** Raw records of models as a list to choose from, each id once. */
export function normalizeModelOptions(
  models: readonly ModelRecord[] | null | undefined,
): (ModelRecord & { id: string })[] {
  const options = new Map<string, ModelRecord & { id: string }>();
  for (const model of models ?? []) {
    const { id, category, reasoning, nativeEndpoints, ownedBy } = model;
    // The first record with an id wins; later ones are dropped whole, not merged.
    if (!id || options.has(id)) continue;
    const protocol = [model.protocol, model.wireProtocol].find(isNonBlankText);
    const efforts = getSupportedReasoningEfforts(model);
    const tiers = getServiceTiers(model);
    // The conditional spreads leave a key out instead of setting it to undefined. `reasoning` is
    // compared with undefined so that `false` survives, which supportsReasoning reads as a no.
    options.set(id, {
      id,
      label: id,
      ...(category && { category }),
      ...(protocol && { protocol }),
      ...(nativeEndpoints && { nativeEndpoints }),
      ...(ownedBy && { ownedBy }),
      ...(reasoning !== undefined && { reasoning }),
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
    // Scales the position to four bars: the second of three levels gives 2 / 3 * 4 = 2.67, so 3.
    // The lower bound matters for long lists, where the first of ten would round 0.4 down to 0. An
    // unlisted effort gets 2.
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
