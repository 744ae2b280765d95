/*
 * Draws one select for each usage filter and reports a choice to the parent, which owns the
 * filters. The options are derived from the breakdown, so the offer follows the loaded data. The
 * chosen value goes back in its raw form, and only its label is adapted for display.
 */
import { useMemo } from 'react';
import type { UsageBreakdown } from '../../../shared/api/usage_records';
import { Select, SelectContent, SelectItem, SelectTrigger } from '../../design/select';
import { useAnalyticsTexts } from '../analytics_texts';
import { useProviderName } from '../parts/provider_name';
import { listFilterOptions } from '../query/filter_options';
import { type UsageFilters as Filters, type UsageFilterName, usageFilterNames } from '../query/usage_cache';

/**
 * Stands for "no filter" inside the select. It replaces undefined on the way in and turns back
 * into undefined on the way out, so it never reaches onFilterChange.
 */
const ALL = '__all__';
/**
 * A new filter name fails to compile until it has a test id here.
 */
const testids: Readonly<Record<UsageFilterName, string>> = {
  providerName: 'data-filter-provider',
  modelId: 'data-filter-model',
  agentId: 'data-filter-agent',
  category: 'data-filter-category',
  outcome: 'data-filter-outcome',
};

interface UsageFiltersProps {
  breakdown: UsageBreakdown;
  filters: Filters;
  onFilterChange(name: UsageFilterName, value: string | undefined): void;
}

export function UsageFilters({ breakdown, filters, onFilterChange }: UsageFiltersProps) {
  const texts = useAnalyticsTexts();
  const nameProvider = useProviderName();
  // A choice of filter alone doesn't rebuild the options; a new breakdown or another language
  // does.
  const options = useMemo(() => listFilterOptions(breakdown, texts), [breakdown, texts]);
  return (
    <div data-testid="data-model-filters" className="flex flex-wrap items-center gap-x-panel gap-y-item-gap">
      {usageFilterNames.map((name) => {
        const chosen = filters[name];
        // Only providers get a display name. The value stays raw because it is compared with the
        // chosen filter and sent back on a choice.
        const offered = options[name].map(({ value, label }) => ({
          value,
          label: name === 'providerName' ? nameProvider(label) : label,
        }));
        // A chosen value may be absent from the options, for instance after the breakdown changed;
        // its raw form is then shown, so the active filter stays visible. With no choice the label
        // is undefined and the trigger shows the text for all.
        const label = offered.find(({ value }) => value === chosen)?.label ?? chosen;
        return (
          <div
            key={name}
            className="flex min-w-none items-center gap-control-tight text-muted-foreground text-xs"
          >
            <span aria-hidden>{texts.filters[name]}</span>
            <Select
              value={chosen ?? ALL}
              onValueChange={(value) => onFilterChange(name, value === ALL ? undefined : value)}
            >
              <SelectTrigger
                size="sm"
                className="max-w-preset text-xs"
                aria-label={texts.filters[name]}
                testid={testids[name]}
              >
                {label ?? texts.all}
              </SelectTrigger>
              <SelectContent>
                <SelectItem value={ALL}>{texts.all}</SelectItem>
                {offered.map((option) => (
                  <SelectItem key={option.value} value={option.value}>
                    {option.label}
                  </SelectItem>
                ))}
              </SelectContent>
            </Select>
          </div>
        );
      })}
    </div>
  );
}
