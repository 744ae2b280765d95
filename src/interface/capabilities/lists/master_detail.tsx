/*
 * Draws a column of buttons from `entries` and, beside it, whatever the caller passes as
 * `children`. It holds no state: a click only reports the entry's id through `onSelect`, and the
 * highlight and the details change once the caller passes a new `selectedId` and new `children`.
 */
import type { ReactNode } from 'react';

interface Entry {
  /**
   * Also the React key of the button, so it has to be unique within the list.
   */
  id: string;
  title: string;
  /**
   * Doubles as the button's tooltip, because the visible line is cut off when it is too long.
   */
  subtitle: string;
}

interface MasterDetailProps {
  testid: string;
  listTestid: string;
  listLabel: string;
  entryTestidOf(id: string): string;
  entries: readonly Entry[];
  /**
   * With undefined, or an id that no entry has, no button is pressed, yet `children` is still
   * drawn.
   */
  selectedId: string | undefined;
  onSelect(id: string): void;
  /** In place of the list, while it has nothing. */
  empty: ReactNode;
  /** The details of the selected entry. */
  children: ReactNode;
}

/** A list at the left, and at the right what was chosen in it. */
export function MasterDetail({
  testid,
  listTestid,
  listLabel,
  entryTestidOf,
  entries,
  selectedId,
  onSelect,
  empty,
  children,
}: MasterDetailProps) {
  // This replaces the whole frame and not just the column, so `children` isn't shown either.
  if (entries.length === 0) return empty;
  return (
    <div
      data-testid={testid}
      className="flex min-h-none flex-1 overflow-hidden rounded-xl border border-border-subtle bg-card shadow-sm"
    >
      <nav
        data-testid={listTestid}
        aria-label={listLabel}
        className="flex w-sidebar-secondary shrink-0 flex-col gap-micro overflow-y-auto border-border-subtle border-r p-card-pad-sm"
      >
        {entries.map(({ id, title, subtitle }) => (
          <button
            key={id}
            type="button"
            data-testid={entryTestidOf(id)}
            aria-pressed={id === selectedId}
            title={subtitle}
            onClick={() => onSelect(id)}
            className="flex shrink-0 flex-col rounded-md px-card-pad-sm py-control-tight text-left outline-none transition-colors hover:bg-muted/emphasis focus-visible:ring-2 focus-visible:ring-ring aria-pressed:bg-accent-soft aria-pressed:text-accent-foreground"
          >
            <span className="w-full truncate font-medium text-sm">{title}</span>
            <span className="w-full truncate font-mono text-2xs text-muted-foreground">{subtitle}</span>
          </button>
        ))}
      </nav>
      <div className="scrollbar-gutter-stable min-w-none flex-1 overflow-y-auto p-panel">{children}</div>
    </div>
  );
}
