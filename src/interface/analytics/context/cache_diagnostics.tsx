/*
 * Draws one button per cause of cache misses, with the number of cases found and a short
 * explanation. The cards arrive finished, so the order and the counts are theirs. A click leads to
 * the evidence: the first session or the first tool of the card goes to the parent, which does the
 * selecting. Causes without cases stay in the grid, greyed and disabled.
 */
import { mergeClasses } from '../../design/merge_classes';
import { useFormats } from '../../texts/formats';
import { PanelSection } from '../parts/panel_section';
import type { CacheDiagnosticCard } from './cache_misses';
import { useContextTexts } from './context_texts';

interface CacheDiagnosticsProps {
  cards: readonly CacheDiagnosticCard[];
  onSelectSession(sessionId: string): void;
  onSelectTool(toolName: string): void;
}

export function CacheDiagnostics({ cards, onSelectSession, onSelectTool }: CacheDiagnosticsProps) {
  const texts = useContextTexts();
  const { formatCount } = useFormats();
  return (
    <PanelSection title={texts.diagnostics} testid="context-cache-diagnostics">
      <div className="grid grid-cols-[repeat(auto-fit,minmax(18rem,1fr))] gap-item-gap">
        {cards.map(({ cause, count, sessionIds: [sessionId], toolNames: [toolName] }) => {
          // The cause is the key into the texts, so a new cause needs a title and a summary there.
          const { title, summary } = texts.causes[cause];
          // A cause with no cases says so in words instead of showing 0. The colour of the dot
          // follows the count too, while the button's own colours follow whether it is enabled.
          // The two can differ: a call without a session counts, yet leaves nothing to select.
          const value = count > 0 ? formatCount(count) : texts.notObserved;
          return (
            <button
              key={cause}
              type="button"
              disabled={!sessionId && !toolName}
              title={`${title} · ${value} · ${summary}`}
              onClick={() => {
                // diagnoseCacheMisses fills either the sessions or the tools of a card, so one of
                // these runs at most. Both lists are sorted, which makes the target the first by
                // name, not the latest.
                if (sessionId) onSelectSession(sessionId);
                if (toolName) onSelectTool(toolName);
              }}
              className="flex flex-col gap-stack rounded-lg border border-border-subtle p-badge-inset text-left text-xs outline-none transition-colors focus-visible:ring-2 focus-visible:ring-ring enabled:border-warning/dim enabled:bg-warning-muted/half enabled:hover:border-accent-border"
            >
              <span className="flex w-full items-center gap-control-tight">
                <i
                  aria-hidden
                  className={mergeClasses(
                    'size-control-tight shrink-0 rounded-full',
                    count > 0 ? 'bg-warning' : 'bg-muted-foreground/half',
                  )}
                />
                <span className="truncate font-medium">{title}</span>
                <span className="ml-auto shrink-0 text-muted-foreground tabular-nums">{value}</span>
              </span>
              <span className="line-clamp-2 text-muted-foreground">{summary}</span>
            </button>
          );
        })}
      </div>
    </PanelSection>
  );
}
