/*
 * Draws how full the context is as a small ring on a button, and the numbers behind it in a
 * popover. Both start from the stats in the preview's store: describeContextUsage turns them into
 * the usage that feeds the title and the ring, and the breakdown derives the same usage again for
 * its rows. Opening the popover also asks the preview for a new reading. The button at the bottom
 * doesn't clear anything itself, it only asks for a confirmation through the actions. While an
 * answer streams or a clearing runs, the ring is disabled and the popover stays shut.
 */
import { useStore } from '@nanostores/react';
import { Trash2 } from 'lucide-react';
import { memo, useMemo, useState } from 'react';
import type { ContextStats } from '../../../shared/api/model_records';
import { Badge } from '../../design/badge';
import { Button } from '../../design/button';
import { mergeClasses } from '../../design/merge_classes';
import { pageArea } from '../../design/page_area';
import { Popover, PopoverContent, PopoverTrigger } from '../../design/popover';
import { ModelLabel } from '../../model_choice/model_label';
import { formatCount } from '../../texts/formats';
import { type FormatMessage, useMessages } from '../../texts/message_formatter';
import type { MessageKey } from '../../texts/message_keys';
import type { ContextActions } from './context_actions';
import type { ContextPreview } from './context_preview';
import {
  CONTEXT_CATEGORIES,
  type ContextCell,
  type ContextUsage,
  describeContextUsage,
  fillContextCells,
} from './context_usage';

/**
 * The length of the ring's line: 2 × π × 9 is about 56.55, with 9 being the radius that Ring draws
 * with. If one changes without the other, the arc no longer matches the ratio.
 */
const CIRCUMFERENCE = 56.55;

/**
 * The squares of the grid and the dots beside the rows take their colours from here, so the rows
 * serve as the key to the squares. The type asks for an entry for each ContextCell, so a new kind
 * without a colour doesn't compile.
 */
const cellColors: Readonly<Record<ContextCell, string>> = {
  system: 'bg-primary',
  currentUser: 'bg-success',
  tools: 'bg-warning',
  history: 'bg-info',
  reference: 'bg-foreground/half',
  other: 'bg-muted-foreground',
  reserved: 'bg-destructive/strong',
  remaining: 'bg-muted-foreground/veil',
};

/**
 * Used for the rows only: the squares have no names of their own, and the grid as a whole has a
 * single label.
 */
const cellLabels: Readonly<Record<ContextCell, MessageKey>> = {
  system: 'chat.systemPromptTokens',
  currentUser: 'chat.contextCurrentUserTokens',
  tools: 'chat.toolTokens',
  history: 'chat.historyTokens',
  reference: 'chat.contextReferenceTokens',
  other: 'chat.contextOtherTokens',
  reserved: 'chat.contextReservedOutput',
  remaining: 'chat.remainingTokens',
};

/**
 * Rounds to whole percents, while the colours go by the exact ratio: 0.847 reads as 85%, yet the
 * ring changes its colour only from 0.85.
 */
const percentOf = (ratio: number) => `${Math.round(ratio * 100)}%`;

/**
 * Serves as the button's tooltip and as its accessible name, because the drawing is hidden from
 * screen readers. Without a ratio a warning replaces the numbers; with 50 used of 200, the text
 * ends in "(25%)".
 */
function titleOf({ ratio, used, capacity }: ContextUsage, t: FormatMessage): string {
  if (ratio === null) return t('chat.contextUnknownWarning');
  return `${t('chat.contextUsage')}: ${formatCount(used)} / ${formatCount(capacity)} (${percentOf(ratio)})`;
}

/**
 * An unknown ratio is one thin circle; a known one is a faint full circle with an arc over it. The
 * arc is a dash as long as the whole circle, shifted by the share that is free: for 0.25 the
 * offset is 56.55 × 0.75, or 42.41, which leaves a quarter visible. An SVG circle starts at three
 * o'clock, so the svg is turned back by 90 degrees to start at the top. At 0 the cap is butt,
 * since a round one could leave a dot on an empty ring.
 */
function Ring({ ratio }: { ratio: number | null }) {
  // Shared so that the track and the arc lie exactly on each other. The stroke follows the text
  // colour, which is how the classes on the svg reach it.
  const circle = { cx: 12, cy: 12, r: 9, fill: 'none', stroke: 'currentColor' };
  return (
    <svg
      viewBox="0 0 24 24"
      aria-hidden="true"
      className={mergeClasses(
        'size-icon-sm -rotate-90 text-muted-foreground',
        ratio !== null && (ratio >= 0.85 ? 'text-warning-strong' : 'text-primary'),
      )}
    >
      {ratio === null ? (
        <circle {...circle} strokeWidth="2" className="opacity-soft-line" />
      ) : (
        <>
          <circle {...circle} strokeWidth="2.5" className="opacity-veil" />
          <circle
            {...circle}
            strokeWidth="2.5"
            strokeLinecap={ratio > 0 ? 'round' : 'butt'}
            strokeDasharray={CIRCUMFERENCE}
            strokeDashoffset={(CIRCUMFERENCE * (1 - ratio)).toFixed(2)}
            className="transition-[stroke-dashoffset] duration-300"
          />
        </>
      )}
    </svg>
  );
}

function CertaintyLine({ stats, isExceeded }: { stats: ContextStats | null; isExceeded: boolean }) {
  const t = useMessages();
  // Goes before the provenance, so that an exceeded context shows this message alone.
  if (isExceeded) return <p className="text-destructive-text text-xs">{t('chat.contextExceeded')}</p>;
  // The keys are plain strings, so a lookup may miss: missing stats, a missing provenance and one
  // that isn't listed all end in the unknown warning.
  const keys: Readonly<Record<string, MessageKey>> = {
    accurate: 'chat.contextProvenanceAccurate',
    measured: 'chat.contextProvenanceAccurate',
    estimated: 'chat.contextEstimatedWarning',
  };
  return (
    <p className="text-muted-foreground text-xs">
      {t(keys[stats?.provenance ?? ''] ?? 'chat.contextUnknownWarning')}
    </p>
  );
}

/**
 * Its percentage changes colour above 0.8 and the ring only from 0.85, so at 0.82 the popover
 * already warns while the ring doesn't.
 */
function Breakdown({ stats, ownerLabel }: { stats: ContextStats | null; ownerLabel: string }) {
  const t = useMessages();
  const usage = describeContextUsage(stats);
  const { used, capacity, reserved, ratio, isExceeded, remaining } = usage;
  // Filled again only for another stats object, not when just the label changes. Stats that were
  // changed in place would keep the old squares.
  const cells = useMemo(() => fillContextCells(stats), [stats]);
  // A category without a count keeps its row, and formatCount gets undefined for it. The order
  // here is the order on the page.
  const rows: [ContextCell, number | null | undefined][] = [
    ...CONTEXT_CATEGORIES.map((category): [ContextCell, number | undefined] => [
      category,
      stats?.breakdown?.[category]?.count,
    ]),
    ['reserved', reserved],
  ];
  // Only null leaves the row out; a remaining count of 0 is still shown.
  if (remaining !== null) rows.push(['remaining', remaining]);
  return (
    <div className="flex flex-wrap gap-panel p-card-pad-sm">
      <div className="grid content-start gap-item-gap">
        <div role="img" aria-label={t('chat.contextUsage')} className="grid w-fit grid-cols-10 gap-micro">
          {cells.map((cell, index) => (
            <i key={index} className={mergeClasses('size-icon-2xs rounded-xs', cellColors[cell])} />
          ))}
        </div>
        <p className="text-2xs text-muted-foreground">{t('chat.contextCellsLegend')}</p>
      </div>
      <div className="grid min-w-none flex-1 content-start gap-item-gap">
        <p className="flex items-center gap-item-gap font-medium text-sm">
          <span className="shrink-0">{t('chat.contextUsage')}</span>
          {ownerLabel && (
            <Badge size="2xs" variant="secondary" className="min-w-none">
              <ModelLabel label={ownerLabel} />
            </Badge>
          )}
        </p>
        <p className="flex flex-wrap items-baseline gap-stack tabular-nums">
          <span className="font-semibold text-lg">{formatCount(used)}</span>
          <span className="text-muted-foreground">
            / {capacity === null ? t('chat.contextUnknownCapacity') : formatCount(capacity)}
          </span>
          {ratio !== null && (
            <span
              className={mergeClasses(
                'text-muted-foreground',
                ratio > 0.8 && 'text-warning-foreground-aa',
                isExceeded && 'text-destructive-text',
              )}
            >
              ({percentOf(ratio)})
            </span>
          )}
        </p>
        <CertaintyLine stats={stats} isExceeded={isExceeded} />
        <dl className="grid gap-stack text-xs">
          {rows.map(([cell, count]) => (
            <div key={cell} className="flex items-center">
              <dt className="flex flex-1 items-center gap-item-gap text-muted-foreground">
                <i className={mergeClasses('size-card-pad-sm shrink-0 rounded-full', cellColors[cell])} />
                {t(cellLabels[cell])}
              </dt>
              <dd className="tabular-nums">{formatCount(count)}</dd>
            </div>
          ))}
        </dl>
        {stats?.calculationMethod && (
          <p className="text-2xs text-muted-foreground">
            {t('chat.contextCalculationMethod')}: {stats.calculationMethod}
          </p>
        )}
      </div>
    </div>
  );
}

interface ContextUsageRingProps {
  preview: ContextPreview;
  /**
   * Its state tells whether a clearing runs, and its change method takes the request to confirm
   * one.
   */
  actions: ContextActions;
  isStreaming: boolean;
  /** The model that the numbers are for, unless they say it themselves. */
  modelLabel: string;
  /**
   * Looked up by provider name. A missing or empty entry falls back to that name itself.
   */
  providerDisplayNames: Readonly<Record<string, string>>;
}

/** How full the model's context would be with the draft. */
export const ContextUsageRing = memo(function ContextUsageRing({
  preview,
  actions,
  isStreaming,
  modelLabel,
  providerDisplayNames,
}: ContextUsageRingProps) {
  const t = useMessages();
  const stats = useStore(preview.stats);
  const { isClearing } = useStore(actions.state);
  const usage = describeContextUsage(stats);
  const { ratio } = usage;
  const title = titleOf(usage, t);
  // The empty object covers both missing stats and stats without an owner: the two names are then
  // undefined, and the badge takes modelLabel.
  const { providerName, modelId } = stats?.owner ?? {};
  // The slash belongs to the prefix, so a model without a provider stands alone. A display name
  // "Pro" and a model "m" give "Pro/m".
  const provider = providerName ? `${providerDisplayNames[providerName] || providerName}/` : '';
  // Disables the button and also closes a popover that is already open. It doesn't reset isOpen.
  const isBlocked = isStreaming || isClearing;
  const [isOpen, setIsOpen] = useState(false);
  // Only opening asks for a reading; closing leaves the stats as they are.
  const setOpen = (next: boolean) => {
    setIsOpen(next);
    if (next) preview.readNow();
  };
  return (
    <Popover open={isOpen && !isBlocked} onOpenChange={setOpen}>
      <PopoverTrigger
        child={({ props }) => (
          <Button
            size="icon-xs"
            variant="ghost"
            testid="context-usage-ring"
            {...props}
            title={title}
            aria-label={title}
            disabled={isBlocked}
            data-debug-inspect="turn-context"
            data-debug-inspect-label={t('debugMode.targetTurnContext')}
          >
            <Ring ratio={ratio} />
          </Button>
        )}
      />
      <PopoverContent
        side="top"
        align="end"
        sideOffset={8}
        collisionBoundary={pageArea()}
        aria-label={t('chat.contextUsage')}
        testid="context-breakdown-popover"
        // The first control would be the one that clears everything.
        onOpenAutoFocus={(event) => event.preventDefault()}
        className="w-role-drawer max-w-dialog-viewport p-stack"
      >
        <Breakdown stats={stats} ownerLabel={modelId ? provider + modelId : modelLabel} />
        <div className="-mx-stack my-stack h-hairline bg-border/half" />
        <Button
          variant="destructive-ghost"
          size="sm"
          testid="context-clear-item"
          onClick={() => {
            // Sets the state directly, as closing needs nothing else from setOpen.
            setIsOpen(false);
            actions.change({ isConfirmingClear: true });
          }}
          className="w-full justify-start"
        >
          <Trash2 aria-hidden />
          {t('chat.contextClear')}
        </Button>
      </PopoverContent>
    </Popover>
  );
});
