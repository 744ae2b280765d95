/*
 * Draws a capability as one large button: icon, title, reference, summary and a status line with a
 * coloured dot. It keeps no state, and a click anywhere on it calls `onOpen`. The parts inside are
 * spans because a button may hold only phrasing content.
 */
import { mergeClasses } from '../../design/merge_classes';
import { ProviderIcon } from '../../model_choice/provider_icon';
import type { CapabilityItem } from '../../providers/capability_item';
import { CapabilityIcon } from './capability_icon';

interface CapabilityCardProps {
  /**
   * Its `id` also goes into the test ids of the card, the reference and the status.
   */
  item: CapabilityItem;
  /** Below the title. */
  reference: string;
  /** Of a messenger, whose sign takes the place of the category's. */
  brand?: 'feishu' | 'zuli';
  /**
   * Gets no argument, so the caller has to bind the item that it opens.
   */
  onOpen(): void;
}

/** One entry of the catalog. */
export function CapabilityCard({ item, reference, brand, onOpen }: CapabilityCardProps) {
  // An item that says nothing about being ready counts as ready and gets the success colour; only
  // an explicit false gives the warning one. The reference is left out where it equals the title
  // exactly, so "Search" under "search" still shows.
  const { id, title, summary, statusText, isReady = true } = item;
  return (
    <button
      type="button"
      data-testid={`capability-card-${id}`}
      onClick={onOpen}
      className="flex min-w-none flex-col gap-card-gap rounded-xl border border-border-subtle bg-card p-panel text-left shadow-sm outline-none transition-colors hover:border-accent-border focus-visible:ring-2 focus-visible:ring-ring"
    >
      <span className="flex w-full items-center gap-card-gap">
        {brand ? (
          <ProviderIcon brand={brand} className="size-control-lg shrink-0" />
        ) : (
          <CapabilityIcon item={item} />
        )}
        <span className="flex min-w-none flex-1 flex-col">
          <span className="truncate font-semibold text-sm">{title}</span>
          {reference !== title && (
            <span
              data-testid={`capability-id-${id}`}
              title={reference}
              className="truncate font-mono text-2xs text-muted-foreground"
            >
              {reference}
            </span>
          )}
        </span>
      </span>
      <span className="line-clamp-2 text-muted-foreground text-xs">{summary}</span>
      <span
        data-testid={`capability-status-dot-${id}`}
        className="mt-auto flex items-center gap-control-tight text-2xs text-muted-foreground"
      >
        <span
          aria-hidden
          className={mergeClasses('size-control-tight rounded-full', isReady ? 'bg-success' : 'bg-warning')}
        />
        {statusText}
      </span>
    </button>
  );
}
