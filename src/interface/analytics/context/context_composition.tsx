/*
 * Shows what fills the context, as a treemap with a legend below it. The view supplies the items
 * and the size of the window; tiles and legend are built from them together, so both follow the
 * checkbox that hides unused items. Two pieces of state live here, that filter and whether the
 * minor rounds are unfolded. While the session's messages are being read, a loading line replaces
 * the map, and the shares in the legend wait as well.
 */
import { useMemo, useState } from 'react';
import type { ToolUsageRow } from '../../../shared/api/usage_records';
import { Button } from '../../design/button';
import { Checkbox } from '../../design/checkbox';
import { LoadingLine } from '../../design/loading_line';
import { mergeClasses } from '../../design/merge_classes';
import { useFormats } from '../../texts/formats';
import { useAnalyticsTexts } from '../analytics_texts';
import { EmptyNote, PanelSection } from '../parts/panel_section';
import { type ContextCategory, REMAINING_KEY, TOOL_RESULT } from './context_items';
import { buildContextLegend } from './context_legend';
import { type ContextTexts, useContextTexts } from './context_texts';
import { buildContextTiles, type ContextTile } from './context_tiles';
import type { ContextView } from './context_view';

/**
 * Shared by the tiles and the squares of the legend, which is what ties the two together. The type
 * asks for a colour for every category, so a new one won't compile without it.
 */
const categoryColors: Readonly<Record<ContextCategory, string>> = {
  system: 'bg-info/dim',
  conversation: 'bg-success/dim',
  tools: 'bg-warning/dim',
  reference: 'bg-warning-muted',
  current: 'bg-primary/dim',
  other: 'bg-muted/emphasis',
};

/**
 * The kind comes from the key, not from the category: first the exact key of the free space, then
 * the prefixes. A key that fits none of them is 'other'.
 */
function kindOf(key: string, { kinds }: ContextTexts): string {
  if (key === REMAINING_KEY) return kinds.remaining;
  if (key.startsWith(TOOL_RESULT)) return kinds.toolResult;
  return key.startsWith('conversation') ? kinds.conversation : kinds.other;
}

function Tile({ tile }: { tile: ContextTile }) {
  const texts = useContextTexts();
  const { formatCompactCount, formatPercent } = useFormats();
  // The place is in percent of the map, on both axes. That goes for the limits below as well, so
  // they don't follow the size in pixels.
  const { key, label, tokens, shareRate, category, place } = tile;
  // A tile of 5 by 20 has room for its name but not for the details; one of 4 by 50 stays blank.
  // The tooltip holds the name, the tokens and the share in either case.
  const hasLabel = place.width >= 4.5 && place.height >= 14;
  // Both limits lie above those for the name, so the details never stand without it.
  const hasDetails = place.width >= 7 && place.height >= 22;
  return (
    <div
      title={`${label} · ${texts.tokens(formatCompactCount(tokens))} · ${formatPercent(shareRate)}`}
      className={mergeClasses(
        'absolute flex flex-col overflow-hidden rounded-sm text-2xs leading-tight',
        // Padding would make a tiny tile larger than its place.
        hasLabel && 'p-control-tight',
        key === REMAINING_KEY
          ? 'border border-border/half border-dashed text-muted-foreground'
          : categoryColors[category],
      )}
      style={{
        left: `${place.x}%`,
        top: `${place.y}%`,
        width: `${place.width}%`,
        height: `${place.height}%`,
      }}
    >
      {hasLabel && <span className="truncate font-medium">{label}</span>}
      {hasDetails && (
        <span className="truncate tabular-nums">
          {formatCompactCount(tokens)} · {kindOf(key, texts)}
        </span>
      )}
    </div>
  );
}

/**
 * Takes classes instead of a category, because the free space has a dashed border and no colour of
 * its own.
 */
function Square({ color }: { color: string }) {
  return <i aria-hidden className={mergeClasses('size-badge-inset shrink-0 rounded-xs', color)} />;
}

interface ContextCompositionProps {
  view: ContextView;
  byTool: readonly ToolUsageRow[];
  /** The session's messages are on their way; until then nobody knows what fills its context. */
  isReading: boolean;
}

export function ContextComposition({ view, byTool, isReading }: ContextCompositionProps) {
  const texts = useContextTexts();
  const { reading } = useAnalyticsTexts();
  const { formatCount, formatCompactCount, formatPercent } = useFormats();
  const { items, scope, currentInput, contextWindow, isAggregated } = view;
  const [onlyUsed, setOnlyUsed] = useState(false);
  // Stays as it is when the minor rounds vanish, so the list below also checks that there are
  // some.
  const [showsMinor, setShowsMinor] = useState(false);
  // The tiles and the legend are rebuilt when one of these inputs changes identity. A caller that
  // makes a new byTool array for each render would undo the memo.
  const { tiles, legend } = useMemo(() => {
    // Items with 0 tokens go when the box is ticked. The legend gets the full list besides the
    // shown one.
    const shown = onlyUsed ? items.filter(({ tokens }) => tokens > 0) : items;
    return {
      tiles: buildContextTiles({ items: shown, scope, currentInput, contextWindow, byTool, texts }),
      legend: buildContextLegend(shown, items, formatPercent),
    };
  }, [items, onlyUsed, scope, currentInput, contextWindow, byTool, texts, formatPercent]);

  const { groups, minorRounds } = legend;
  // The button sums up the rounds it hides: shares of 0.01 and 0.02 are given as 0.03, in percent.
  const minorShare = minorRounds.reduce((total, { share }) => total + share, 0);
  // Null means that the window is known; the title and the summary both turn on that. Undefined
  // and 0 count as unknown alike, and of the two reasons the aggregated view goes first.
  const note = contextWindow ? null : isAggregated ? texts.aggregatedNote : texts.unknownWindowNote;
  // With a known window it is shown against that window, otherwise alone with the note.
  const input = formatCompactCount(currentInput);
  // Loading is checked before emptiness, or the note for no composition would show while the items
  // are still coming. An empty list of tiles passes the check for zeros too and gets that note.
  // Tiles without width are skipped, and the entry for free space needs a window larger than the
  // input.
  return (
    <PanelSection
      title={note === null ? texts.compositionAndWindow : texts.composition}
      testid="data-context-composition"
      aside={
        <span
          data-testid="context-composition-summary"
          className="text-muted-foreground text-xs tabular-nums"
        >
          {note === null
            ? texts.tokens(`${input} / ${formatCompactCount(contextWindow)}`)
            : `${texts.tokens(input)} · ${note}`}
        </span>
      }
    >
      {isReading ? (
        <div className="flex h-60">
          <LoadingLine>{reading.context_statistic}</LoadingLine>
        </div>
      ) : tiles.every(({ tokens }) => tokens === 0) ? (
        <EmptyNote testid="context-composition-chart" className="h-chart">
          {texts.noComposition}
        </EmptyNote>
      ) : (
        <div
          data-testid="context-composition-chart"
          role="img"
          aria-label={texts.treemap}
          className="relative h-60"
        >
          {tiles
            .filter(({ place }) => place.width > 0)
            .map((tile) => (
              <Tile key={tile.key} tile={tile} />
            ))}
        </div>
      )}
      <ul
        data-testid="context-composition-legend"
        className="flex flex-wrap items-center gap-x-panel gap-y-stack text-xs tabular-nums"
      >
        {(isReading ? [] : groups).map(({ category, label, share }) => (
          <li key={category} className="flex items-center gap-control-tight">
            <Square color={categoryColors[category]} />
            {label ?? texts.categories[category]}
            <span className="text-muted-foreground">{formatPercent(share)}</span>
          </li>
        ))}
        {!isReading && minorRounds.length > 0 && (
          <li>
            <Button
              size="xs"
              variant="ghost"
              testid="context-legend-minor"
              aria-expanded={showsMinor}
              onClick={() => setShowsMinor(!showsMinor)}
            >
              {texts.minorRounds(formatCount(minorRounds.length), formatPercent(minorShare))}
            </Button>
          </li>
        )}
        {contextWindow !== undefined && contextWindow > currentInput && (
          <li className="flex items-center gap-control-tight">
            <Square color="border border-border border-dashed" />
            {texts.remaining}
          </li>
        )}
        <li className="ml-auto flex items-center gap-control-tight">
          <Checkbox checked={onlyUsed} onCheckedChange={setOnlyUsed} aria-label={texts.onlyUsedLabel} />
          <span aria-hidden>{texts.onlyUsed}</span>
        </li>
      </ul>
      {showsMinor && minorRounds.length > 0 && (
        <ul className="flex flex-wrap gap-x-panel gap-y-stack text-muted-foreground text-xs tabular-nums">
          {minorRounds.map(({ key, label, share }) => (
            <li key={key} data-testid="context-legend-minor-item">
              {label} {formatPercent(share)}
            </li>
          ))}
        </ul>
      )}
    </PanelSection>
  );
}
