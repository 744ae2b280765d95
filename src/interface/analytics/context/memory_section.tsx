/*
 * Shows the memory figures of the agents as one panel with four cards: how many memories there
 * are, how often they were recalled, the coverage of recalls, and how many were never recalled. It
 * keeps no state of its own and derives everything from the usage it is given.
 */
import type { MemoryUsage } from '../../../shared/api/usage_records';
import { useFormats } from '../../texts/formats';
import { FigureCard, FigureGrid } from '../parts/figure_card';
import { PanelSection } from '../parts/panel_section';
import { useContextTexts } from './context_texts';

export function MemorySection({ usage }: { usage: MemoryUsage }) {
  const texts = useContextTexts();
  const { formatCount, formatPercent } = useFormats();
  // A missing count is shown as 0, so a card looks the same for unreported and for none. The aside
  // does tell them apart: it is left out when agentsWithMemory is undefined but appears for a
  // count of 0.
  const count = (value: number | undefined) => formatCount(value ?? 0);
  return (
    <PanelSection
      title={texts.memory}
      testid="data-memory-observability"
      aside={
        usage.agentsWithMemory !== undefined && (
          <span className="text-muted-foreground text-xs">
            {texts.agentsWithMemory(count(usage.agentsWithMemory))}
          </span>
        )
      }
    >
      <FigureGrid>
        <FigureCard
          label={texts.memories}
          value={count(usage.totalMemories)}
          hint={texts.memoryKinds(
            count(usage.episodicCount),
            count(usage.semanticCount),
            count(usage.proceduralCount),
          )}
        />
        <FigureCard
          label={texts.recalls}
          value={count(usage.totalRecalls)}
          hint={texts.recalledMemories(count(usage.recalledMemories))}
        />
        <FigureCard
          label={texts.recallCoverage}
          value={formatPercent(usage.recallCoverageRate)}
          hint={texts.recallCoverageHint}
        />
        <FigureCard
          label={texts.neverRecalled}
          value={count(usage.neverRecalledMemories)}
          hint={texts.neverRecalledHint}
        />
      </FigureGrid>
    </PanelSection>
  );
}
