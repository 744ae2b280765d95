/*
 * Holds the building blocks of the rail: a labelled section, a row that can be clicked and a small
 * button that opens or closes what is below a row. None of them has state; whether a row is
 * current or a toggle open comes in as a prop, and clicks go back out through callbacks.
 */
import { ChevronDown, ChevronRight } from 'lucide-react';
import type { ReactNode } from 'react';
import { mergeClasses } from '../../design/merge_classes';

interface RailSectionProps {
  label: string;
  testid: string;
  children: ReactNode;
}

export function RailSection({ label, testid, children }: RailSectionProps) {
  return (
    <section aria-label={label} data-testid={testid} className="flex flex-col gap-micro">
      <h2 className="px-item-gap pb-stack font-medium text-2xs text-muted-foreground">{label}</h2>
      {children}
    </section>
  );
}

interface RailRowProps {
  testid: string;
  tip?: string;
  /**
   * Sets both the accent colours and aria-pressed, so that what is seen and what is read aloud
   * agree.
   */
  isCurrent: boolean;
  /** Below another row. */
  isNested?: boolean;
  onClick(): void;
  /** Buttons of its own, at the right. */
  controls?: ReactNode;
  children: ReactNode;
}

/**
 * The controls are siblings of the main button, not children, because HTML allows no button inside
 * another and a click on a control would otherwise reach the row too. The wrapper bears the
 * group/row class, by which controls can appear while the pointer is anywhere on the row.
 */
export function RailRow({ testid, tip, isCurrent, isNested, onClick, controls, children }: RailRowProps) {
  return (
    <div
      className={mergeClasses(
        'group/row flex items-center rounded-md pr-stack text-muted-foreground transition-colors hover:bg-muted/half',
        isCurrent && 'bg-accent-soft text-accent-foreground hover:bg-accent-soft',
      )}
    >
      <button
        type="button"
        data-testid={testid}
        title={tip}
        aria-pressed={isCurrent}
        onClick={onClick}
        className={mergeClasses(
          `flex min-h-control-sm min-w-none flex-1 items-center gap-item-gap rounded-md px-item-gap py-stack text-left
           text-sm outline-none focus-visible:ring-2 focus-visible:ring-ring`,
          isNested && 'min-h-control-xs pl-hero text-xs',
        )}
      >
        {children}
      </button>
      {controls}
    </div>
  );
}

interface RailToggleProps {
  testid: string;
  label: string;
  isOpen: boolean;
  onClick(): void;
}

export function RailToggle({ testid, label, isOpen, onClick }: RailToggleProps) {
  const Chevron = isOpen ? ChevronDown : ChevronRight;
  return (
    <button
      type="button"
      data-testid={testid}
      aria-label={label}
      aria-expanded={isOpen}
      onClick={onClick}
      className="flex size-icon-lg shrink-0 items-center justify-center rounded-md text-muted-foreground outline-none hover:bg-muted focus-visible:ring-2 focus-visible:ring-ring"
    >
      <Chevron aria-hidden className="size-icon-2xs" />
    </button>
  );
}
