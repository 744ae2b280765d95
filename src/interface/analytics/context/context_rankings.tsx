/*
 * Ranks what fills the context under three tabs: its parts, the tools and the sessions. Each
 * source is first turned into the same `RankedLine` shape, so that one list component can draw
 * them all. The open tab is the only state kept here; the chosen session belongs to the parent,
 * and clicks on tools and sessions are passed up to it.
 */
import { type ReactNode, useState } from 'react';
import type { ToolUsageRow } from '../../../shared/api/usage_records';
import { mergeClasses } from '../../design/merge_classes';
import { Tabs, TabsContent, TabsList, TabsTrigger } from '../../design/tabs';
import { useFormats } from '../../texts/formats';
import { PanelSection } from '../parts/panel_section';
import { tokensOf } from './context_items';
import { useContextTexts } from './context_texts';
import { contextToolLabel } from './context_tools';
import type { ContextView } from './context_view';

/**
 * These ids serve as tab values and as keys into `texts.rankings`. Each also needs a `TabsContent`
 * with the same value below, or its tab opens on nothing.
 */
const rankings = ['content', 'tools', 'sessions'] as const;

/**
 * `figures` is the short text at the right, and `title` the tooltip over it, used for the exact
 * count. `isChosen` matters only together with `onClick`, since a plain line doesn't read it.
 */
interface RankedLine {
  key: string;
  label: string;
  figures: ReactNode;
  title?: string;
  isChosen?: boolean;
  onClick?(): void;
}

/**
 * Ranks are the positions in `lines`, counted from 1, so the caller has to sort first.
 */
function RankedList({ lines, emptyText }: { lines: readonly RankedLine[]; emptyText: string }) {
  if (lines.length === 0)
    return <p className="py-section text-center text-muted-foreground text-xs">{emptyText}</p>;
  return (
    <ol className="max-h-settings-list overflow-y-auto">
      {lines.map(({ key, label, figures, title, isChosen, onClick }, index) => {
        const content = (
          <>
            <span className="w-icon-lg shrink-0 text-muted-foreground tabular-nums">{index + 1}</span>
            <span className="truncate">{label}</span>
            <span title={title} className="ml-auto shrink-0 text-muted-foreground tabular-nums">
              {figures}
            </span>
          </>
        );
        const look =
          'flex h-control-sm w-full items-center gap-item-gap rounded-md px-card-pad-sm text-left text-xs';
        // A line with an action is a real button, so the keyboard reaches it. Tool lines leave
        // `isChosen` undefined, and React then omits `aria-pressed`: they are not announced as
        // toggles.
        return (
          <li key={key}>
            {onClick ? (
              <button
                type="button"
                aria-pressed={isChosen}
                onClick={onClick}
                className={mergeClasses(
                  look,
                  `outline-none transition-colors hover:bg-muted/half focus-visible:ring-2 focus-visible:ring-ring
                   focus-visible:ring-inset aria-pressed:bg-accent`,
                )}
              >
                {content}
              </button>
            ) : (
              <div className={look}>{content}</div>
            )}
          </li>
        );
      })}
    </ol>
  );
}

/**
 * Selecting differs by kind: a session is toggled, so a second click on it can clear the choice,
 * while a tool is just reported by name.
 */
interface ContextRankingsProps {
  view: ContextView;
  byTool: readonly ToolUsageRow[];
  selectedSession: string | null;
  onToggleSession(sessionId: string): void;
  onSelectTool(toolName: string): void;
}

export function ContextRankings(props: ContextRankingsProps) {
  const { view, byTool, selectedSession, onToggleSession, onSelectTool } = props;
  const texts = useContextTexts();
  const { formatCount, formatCompactCount, formatPercent } = useFormats();
  // Typed as a plain string to fit the callback of `Tabs`; the values come from `rankings`.
  const [ranking, setRanking] = useState<string>('content');

  // `filter` makes a new array, so the `sort` after it leaves `view.items` in its order. That
  // matters because the same `view` also feeds other sections. Parts of 0 tokens are dropped.
  const contentLines = view.items
    .filter(({ tokens }) => tokens > 0)
    .sort((left, right) => tokensOf(right.tokens) - tokensOf(left.tokens))
    .map(({ key, label, tokens, shareRate }) => ({
      key,
      label: label || key,
      figures: `${formatCompactCount(tokens)} · ${formatPercent(shareRate)}`,
      title: formatCount(tokensOf(tokens)),
    }));
  // The average steps in only for a missing total: a `contextTokens` of 0 stays 0. The figures
  // shown below choose in the same way, so order and numbers agree.
  const weightOf = ({ contextTokens, avgContextTokens }: ToolUsageRow) =>
    tokensOf(contextTokens ?? avgContextTokens);
  // `byTool` is a read-only prop, hence `toSorted`, which copies.
  const toolLines = byTool
    .toSorted((left, right) => weightOf(right) - weightOf(left))
    .map((row) => {
      // A row without a name gets the dash as its label. The source is part of the key, so one
      // tool name from two sources still makes two distinct lines.
      const { toolName = '' } = row;
      return {
        key: `${toolName}:${row.source}`,
        label: contextToolLabel(toolName) || toolName || '—',
        figures: texts.tokens(formatCompactCount(row.contextTokens ?? row.avgContextTokens)),
        onClick: () => onSelectTool(toolName),
      };
    });
  // Not sorted here: the lines keep the order of `view.sessions`.
  const sessionLines = view.sessions.map(({ sessionId, label, tokens, cacheRate }) => ({
    key: sessionId,
    label: label || texts.unnamedSession,
    figures: `${formatCompactCount(tokens)} · ${formatPercent(cacheRate)}`,
    isChosen: sessionId === selectedSession,
    onClick: () => onToggleSession(sessionId),
  }));

  return (
    <Tabs value={ranking} onValueChange={setRanking}>
      <PanelSection
        title={texts.ranking}
        testid="data-ranked-context-content"
        aside={
          <TabsList aria-label={texts.rankingKinds}>
            {rankings.map((id) => (
              <TabsTrigger key={id} value={id} className="px-card-compact text-xs">
                {texts.rankings[id]}
              </TabsTrigger>
            ))}
          </TabsList>
        }
      >
        <TabsContent value="content">
          <RankedList lines={contentLines} emptyText={texts.noContentRanking} />
        </TabsContent>
        <TabsContent value="tools">
          <RankedList lines={toolLines} emptyText={texts.noToolRanking} />
        </TabsContent>
        <TabsContent value="sessions">
          <RankedList lines={sessionLines} emptyText={texts.noSessionRanking} />
        </TabsContent>
      </PanelSection>
    </Tabs>
  );
}
