import type { ModelUsageRow, UsageBreakdown } from '../../../shared/api/usage_records';
import type { AnalyticsTexts } from '../analytics_texts';
import type { UsageFilterName } from './usage_cache';

interface FilterOption {
  value: string;
  label: string;
}

/** The models by their number of calls; equal ones as the daemon lists them. */
export function rankModels(byModel: readonly ModelUsageRow[]): ModelUsageRow[] {
  return byModel.toSorted((left, right) => (right.requestCount ?? 0) - (left.requestCount ?? 0));
}

const toOptions = (values: readonly (string | undefined)[]): FilterOption[] =>
  [...new Set(values)].flatMap((value) => (value ? [{ value, label: value }] : []));
const named = (names: Readonly<Record<string, string>>): FilterOption[] =>
  Object.entries(names).map(([value, label]) => ({ value, label }));

/** The choices of each filter; providers, models and agents are those that the daemon has records of. */
export function listFilterOptions(
  { byModel, availableProviders = [], availableModels = [], availableAgents = [] }: UsageBreakdown,
  texts: Pick<AnalyticsTexts, 'categories' | 'outcomes'>,
): Readonly<Record<UsageFilterName, FilterOption[]>> {
  const ranked = rankModels(byModel);
  return {
    providerName: toOptions(
      availableProviders.length > 0 ? availableProviders : ranked.map((row) => row.providerName),
    ),
    modelId: toOptions(availableModels.length > 0 ? availableModels : ranked.map((row) => row.modelId)),
    agentId: availableAgents.map(({ id, name }) => ({ value: id, label: name || id })),
    category: named(texts.categories),
    outcome: named(texts.outcomes),
  };
}
