/*
 * Sorts the parts of a context into the categories of the legend by their keys, and builds the
 * list of parts from block totals where no finer list exists. The rankings and the session sums
 * share its `tokensOf`.
 */
import type { ContextComposition, ContextItem } from '../../../shared/api/usage_records';
import { sum } from '../../../shared/sum';
import type { PartNames } from './context_texts';

/** In the order of the legend. */
export const contextCategories = [
  'system',
  'conversation',
  'tools',
  'reference',
  'current',
  'other',
] as const;
/**
 * Derived from the list, so a category added there joins the type too.
 */
export type ContextCategory = (typeof contextCategories)[number];

export const REMAINING_KEY = 'remaining';
export const TOOL_RESULT = 'tool-result:';

export function contextCategoryOf(key: string): ContextCategory {
  if (key === 'history' || key.startsWith('conversation')) return 'conversation';
  // The prefix also covers keys that begin with `TOOL_RESULT`.
  if (key === 'tools' || key === 'tool-schema' || key.startsWith('tool-result')) return 'tools';
  if (key === 'currentUser') return 'current';
  return key === 'system' || key === 'reference' ? key : 'other';
}

/**
 * Null, undefined and negative counts become 0.
 */
export const tokensOf = (value: number | null | undefined): number => Math.max(0, value ?? 0);

/** The parts of the context, over all calls of a period. */
export function breakdownContextItems(
  composition: ContextComposition | undefined,
  texts: PartNames,
): ContextItem[] {
  // Hands out the caller's own array, so copy it before sorting.
  if (composition?.items?.length) return composition.items;
  const { systemTokens, historyTokens, toolTokens, referenceTokens, currentUserTokens } = composition ?? {};
  const blocks = [
    ['system', systemTokens],
    ['history', historyTokens],
    ['tools', toolTokens],
    ['reference', referenceTokens],
    ['currentUser', currentUserTokens],
  ] as const;
  // Blocks of 300 and 100 get shares 0.75 and 0.25; a sum of 0 gives shares of 0 instead of NaN.
  const whole = sum(blocks.map(([, tokens]) => tokensOf(tokens)));
  return blocks.map(([key, tokens]) => ({
    key,
    label: texts.blocks[key],
    tokens: tokensOf(tokens),
    shareRate: whole > 0 ? tokensOf(tokens) / whole : 0,
  }));
}
