/*
 * Lays out the two building blocks of a settings screen: a titled card that groups settings, and a
 * row that pairs a setting's name with its control. Neither keeps state; what they show comes from
 * their props. Both hand their help text to the same tooltip component and merge the caller's
 * classes after their own.
 */
import type { LucideIcon } from 'lucide-react';
import type { ReactNode } from 'react';
import { Card, CardContent, CardHeader, CardHeading, CardTitle } from '../design/card';
import { HelpTooltip } from '../design/help_tooltip';
import { mergeClasses } from '../design/merge_classes';

interface SettingsCardProps {
  icon: LucideIcon;
  /**
   * Merged after the icon's own size and muted colour, so one card can tint its icon without a
   * variant for it.
   */
  iconClassName?: string;
  /**
   * A plain string, unlike a row's label, since it also tells the tooltip what the help is about.
   */
  heading: string;
  help?: string;
  /** Below the heading. */
  description?: string;
  /** At the right of the heading. */
  aside?: ReactNode;
  testid: string;
  children: ReactNode;
}

/** A group of settings. */
export function SettingsCard({
  icon: Icon,
  iconClassName,
  heading,
  help,
  description,
  aside,
  testid,
  children,
}: SettingsCardProps) {
  return (
    <Card variant="muted-line" data-testid={testid} className="shrink-0">
      <CardHeader className="border-border-subtle border-b px-panel py-card-compact">
        <div className="flex min-w-none flex-col gap-item-gap-xs">
          <CardTitle>
            <Icon aria-hidden className={mergeClasses('size-icon-xs text-muted-foreground', iconClassName)} />
            <CardHeading aria-level={2}>{heading}</CardHeading>
            <HelpTooltip about={heading} content={help} />
          </CardTitle>
          {description && <p className="text-muted-foreground text-xs">{description}</p>}
        </div>
        {aside}
      </CardHeader>
      <CardContent className="flex flex-col gap-form overflow-visible p-panel">{children}</CardContent>
    </Card>
  );
}

interface SettingRowProps {
  /**
   * An element may stand here too, but just a plain string is passed on as the tooltip's `about`;
   * with an element, `about` is undefined.
   */
  label: ReactNode;
  help?: string;
  hint?: ReactNode;
  testid?: string;
  /**
   * Merged last, to adjust the layout of a single row.
   */
  className?: string;
  /** The control. */
  children: ReactNode;
}

/** A setting: its name at the left, its control at the right. */
export function SettingRow({ label, help, hint, testid, className, children }: SettingRowProps) {
  return (
    <div
      data-testid={testid}
      className={mergeClasses('flex min-h-control-sm items-center justify-between gap-panel', className)}
    >
      <div className="flex min-w-none flex-col gap-micro">
        <span className="flex items-center gap-control-tight font-medium text-sm">
          {label}
          <HelpTooltip about={typeof label === 'string' ? label : undefined} content={help} />
        </span>
        {hint && <span className="text-muted-foreground text-xs">{hint}</span>}
      </div>
      <div className="flex shrink-0 items-center gap-item-gap">{children}</div>
    </div>
  );
}
