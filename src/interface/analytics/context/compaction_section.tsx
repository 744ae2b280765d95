/*
 * Shows what compaction did: the totals, a bar for each strategy, and a list of single compactions
 * to check. All figures come from one stats object, and whatever it lacks counts as zero or as an
 * empty list. Strategies pass through the same labelling in both lists, so they read alike. The
 * session of a compaction and the settings are opened by the parent through callbacks.
 */
import type { CompactionStats, CompactionUsage } from '../../../shared/api/usage_records';
import { Button } from '../../design/button';
import { useFormats } from '../../texts/formats';
import { FigureCard, FigureGrid } from '../parts/figure_card';
import { PanelSection } from '../parts/panel_section';
import { ShareBar } from '../parts/share_bar';
import { type ContextTexts, useContextTexts } from './context_texts';

/**
 * The most compactions the list on the right shows.
 */
const AUDITED = 8;

/** A compaction can take several strategies, one after the other. */
function compactionStrategyLabel(
  strategy: string | undefined,
  { strategies }: Pick<ContextTexts, 'strategies'>,
): string {
  // A map finds its own entries alone; looking up a plain object by a strategy's name could hit an
  // inherited property such as 'constructor'.
  const names: ReadonlyMap<string, string> = new Map(Object.entries(strategies));
  // A missing or blank strategy counts as 'auto'. The rest is split and looked up piece by piece
  // with hyphens for underscores: 'a_b+c' looks for 'a-b' and 'c'. A piece without a name is shown
  // as it came, trimmed but with its underscores.
  return (strategy?.trim() || 'auto')
    .split('+')
    .map((part) => names.get(part.trim().replaceAll('_', '-')) ?? part.trim())
    .join(' + ');
}

/** A compaction that saved nothing isn't worth a line. */
const hasSaved = ({ tokensBefore, tokensAfter }: CompactionUsage): boolean =>
  tokensBefore == null || tokensAfter == null || tokensAfter < tokensBefore;

interface CompactionSectionProps {
  /**
   * Undefined gives the same picture as stats with nothing in them.
   */
  stats: CompactionStats | undefined;
  onToggleSession(sessionId: string): void;
  onOpenSettings(): void;
}

export function CompactionSection(props: CompactionSectionProps) {
  const { stats = {}, onToggleSession, onOpenSettings } = props;
  // These defaults work together with the empty object above: without stats, each of the four
  // still gets a value, and the code below needs no checks.
  const { totalCompactions = 0, totalSavedTokens = 0, byStrategy = [], recent = [] } = stats;
  const texts = useContextTexts();
  const { formatCount, formatCompactCount, formatMoment } = useFormats();
  // One measure for all bars, or their lengths couldn't be compared. Once anything was saved in
  // total it is the saved tokens, otherwise the number of compactions. Savings of 3000 and 1000
  // give shares of 1 and a third; with no savings at all, counts of 4 and 1 give 1 and 0.25.
  const measures = byStrategy.map(({ count = 0, savedTokens = 0 }) =>
    totalSavedTokens > 0 ? savedTokens : count,
  );
  // The 1 keeps the division below from dividing by 0 when the measures are all 0, and gives the
  // maximum of an empty list a finite value.
  const largest = Math.max(1, ...measures);
  // Filtered first, so that compactions without a gain take none of the eight places: one from
  // 5000 to 5000 tokens is left out. One that lacks either count stays, and its line shows the
  // saved tokens instead of before and after. The order is that of the stats.
  const audited = recent.filter(hasSaved).slice(0, AUDITED);
  // Shared by both lists; each shows it in place of its rows when it has none.
  const emptyNote = (text: string) => <p className="py-card-pad-sm text-muted-foreground text-xs">{text}</p>;

  return (
    <PanelSection
      title={texts.compaction}
      testid="data-session-compaction"
      aside={
        <Button size="xs" variant="outline" testid="data-compaction-open-settings" onClick={onOpenSettings}>
          {texts.openStrategy}
        </Button>
      }
    >
      <FigureGrid>
        <FigureCard
          label={texts.compactionCount}
          value={formatCount(totalCompactions)}
          testid="data-compaction-total"
        />
        <FigureCard
          label={texts.savedTokens}
          value={formatCompactCount(totalSavedTokens)}
          valueTitle={formatCount(totalSavedTokens)}
          testid="data-compaction-saved"
        />
      </FigureGrid>
      <div className="grid grid-cols-[repeat(auto-fit,minmax(18rem,1fr))] gap-section">
        <section className="flex flex-col gap-item-gap">
          <h3 className="font-medium text-muted-foreground text-xs">{texts.byStrategy}</h3>
          {byStrategy.length === 0 && emptyNote(texts.noCompactions)}
          {byStrategy.map(({ strategy, count = 0, savedTokens = 0 }, index) => {
            // Used twice: as the visible name and within the label of the bar. The bar finds its
            // measure by index, which holds because the measures were mapped from this same list.
            const label = compactionStrategyLabel(strategy, texts);
            return (
              <div key={strategy} className="flex flex-col gap-stack text-xs">
                <div className="flex justify-between gap-item-gap">
                  <span className="truncate">{label}</span>
                  <span className="shrink-0 text-muted-foreground tabular-nums">
                    {texts.strategyFigures(formatCount(count), formatCompactCount(savedTokens))}
                  </span>
                </div>
                <ShareBar label={texts.strategyShare(label)} share={(measures[index] ?? 0) / largest} />
              </div>
            );
          })}
        </section>
        <section className="flex min-w-none flex-col gap-item-gap">
          <h3 className="font-medium text-muted-foreground text-xs">{texts.audit}</h3>
          {audited.length === 0 && emptyNote(texts.noAudit)}
          {audited.map(
            ({
              compactionId,
              sessionId,
              strategy,
              createdAtUnixMs,
              tokensBefore,
              tokensAfter,
              savedTokens,
            }) => (
              <div
                key={compactionId ?? `${sessionId}:${createdAtUnixMs}`}
                className="flex items-baseline gap-item-gap text-xs tabular-nums"
              >
                <span className="shrink-0 text-muted-foreground">{formatMoment(createdAtUnixMs)}</span>
                <span className="shrink-0">{compactionStrategyLabel(strategy, texts)}</span>
                <span className="shrink-0">
                  {tokensBefore != null && tokensAfter != null
                    ? `${formatCompactCount(tokensBefore)} → ${formatCompactCount(tokensAfter)}`
                    : texts.saved(formatCompactCount(savedTokens))}
                </span>
                <button
                  type="button"
                  disabled={!sessionId}
                  onClick={() => sessionId && onToggleSession(sessionId)}
                  className="ml-auto truncate rounded-sm text-muted-foreground underline-offset-4 outline-none focus-visible:ring-2 focus-visible:ring-ring enabled:hover:underline"
                >
                  {sessionId || '—'}
                </button>
              </div>
            ),
          )}
        </section>
      </div>
    </PanelSection>
  );
}
