import type { LucideIcon } from 'lucide-react';
import type { ReactNode } from 'react';
import { mergeClasses } from '../../design/merge_classes';

interface FigureCardProps {
  label: string;
  value: ReactNode;
  hint?: ReactNode;
  /** Beside the label. */
  badge?: ReactNode;
  icon?: LucideIcon;
  /** The exact figure, where the card shows it shortened. */
  valueTitle?: string;
  testid?: string;
  className?: string;
  children?: ReactNode;
}

export function FigureCard({
  label,
  value,
  hint,
  badge,
  icon: Icon,
  valueTitle,
  testid,
  className,
  children,
}: FigureCardProps) {
  return (
    <article
      data-testid={testid}
      aria-label={label}
      className={mergeClasses(
        'flex min-w-none flex-col gap-stack rounded-xl border border-border-subtle bg-card p-card-compact shadow-sm',
        className,
      )}
    >
      <div className="flex min-h-icon-md items-center justify-between gap-item-gap text-muted-foreground text-xs">
        <p className="min-w-none break-words">{label}</p>
        {badge}
        {Icon && <Icon aria-hidden className="size-icon-xs shrink-0" />}
      </div>
      <p title={valueTitle} className="break-words font-semibold text-xl tabular-nums">
        {value}
      </p>
      {children}
      {hint !== undefined && <p className="text-muted-foreground text-xs tabular-nums">{hint}</p>}
    </article>
  );
}

/** As many beside each other as there is room for, four at most. */
const COLUMNS = 'grid-cols-[repeat(auto-fit,minmax(max(12rem,25%-0.5625rem),1fr))]';
/** Four cards stand in one row or in two equal ones: the second value is large as long as one row is too narrow. */
const COLUMNS_OF_FOUR =
  '[&:has(>:nth-child(4):last-child)]:grid-cols-[repeat(auto-fit,minmax(clamp(max(12rem,25%-0.5625rem),(51rem-100%)*999,50%-0.5rem),1fr))]';

/** The figures at the head of a tab. */
export function FigureGrid({ testid, children }: { testid?: string; children: ReactNode }) {
  return (
    <div data-testid={testid} className={mergeClasses('grid gap-card-gap', COLUMNS, COLUMNS_OF_FOUR)}>
      {children}
    </div>
  );
}
