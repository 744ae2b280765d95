import type { ReactNode } from 'react';
import { Card } from '../../design/card';
import { mergeClasses } from '../../design/merge_classes';

interface PanelSectionProps {
  title: string;
  /** Below the title. */
  note?: ReactNode;
  /** At the title's right. */
  aside?: ReactNode;
  testid?: string;
  /** A table brings its own margins, and is a region of the same name by itself. */
  isFlush?: boolean;
  className?: string;
  children: ReactNode;
}

export function PanelSection({
  title,
  note,
  aside,
  testid,
  isFlush = false,
  className,
  children,
}: PanelSectionProps) {
  return (
    <Card
      testid={testid}
      aria-label={isFlush ? undefined : title}
      className={mergeClasses('shrink-0', className)}
    >
      <header className="flex flex-wrap items-center justify-between gap-x-panel gap-y-item-gap px-panel pt-card-compact pb-card-pad-sm">
        <div className="min-w-none">
          <h2 className="font-semibold text-sm">{title}</h2>
          {note && <p className="text-muted-foreground text-xs">{note}</p>}
        </div>
        {aside}
      </header>
      <div className={isFlush ? 'min-w-none' : 'flex min-w-none flex-col gap-card-gap px-panel pb-panel'}>
        {children}
      </div>
    </Card>
  );
}

/** In place of a chart or a list that has nothing to show. */
export function EmptyNote({
  testid,
  className,
  children,
}: {
  testid?: string;
  className?: string;
  children: ReactNode;
}) {
  return (
    <div
      data-testid={testid}
      className={mergeClasses(
        'flex items-center justify-center rounded-lg border border-border/half border-dashed p-panel text-center text-muted-foreground text-sm',
        className,
      )}
    >
      {children}
    </div>
  );
}
