/*
 * Lays out an icon, a heading, a hint and optional ways on in one centred column; without children
 * their wrapper is left out too.
 */
import type { LucideIcon } from 'lucide-react';
import type { ReactNode } from 'react';

interface EmptyStateProps {
  /**
   * The component, not an element: it is drawn here with a fixed size and stroke.
   */
  icon: LucideIcon;
  heading: string;
  /**
   * Stands inside a `p`, so it may hold text and inline elements, but no blocks such as a `div`.
   */
  hint: ReactNode;
  testid: string;
  /** The way on from here, such as a button. */
  children?: ReactNode;
}

/** The middle of a page that has nothing to show. */
export function EmptyState({ icon: Icon, heading, hint, testid, children }: EmptyStateProps) {
  return (
    <section
      data-testid={testid}
      className="m-auto flex max-w-compact flex-col items-center gap-item-gap p-layout-pad text-center"
    >
      <span className="mb-stack flex size-icon-hero items-center justify-center rounded-2xl border border-border-subtle bg-card text-muted-foreground shadow-sm">
        <Icon aria-hidden strokeWidth={1.5} className="size-icon-lg" />
      </span>
      <h2 className="font-semibold text-base">{heading}</h2>
      <p className="text-balance text-muted-foreground text-sm">{hint}</p>
      {children && <div className="mt-item-gap flex flex-col items-center gap-item-gap">{children}</div>}
    </section>
  );
}
