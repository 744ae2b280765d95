/*
 * Draws a small rounded label whose colours and text size come from a class table. The table is
 * exported too, so other elements can take on the same look without being a Badge.
 */
import { cva, type VariantProps } from 'class-variance-authority';
import type { ComponentProps } from 'react';
import { mergeClasses } from './merge_classes';
import type { TestIdProps } from './test_id';

/**
 * Digits have equal widths, so a count going from 18 to 71 does not shift its neighbours. Without
 * a choice, variant and size are both 'default'.
 */
export const badgeVariants = cva(
  `inline-flex items-center gap-control-tight whitespace-nowrap rounded-full border px-card-pad-sm py-micro
   font-medium tabular-nums transition-colors`,
  {
    variants: {
      variant: {
        default: 'border-border-subtle bg-muted/strong text-foreground',
        secondary: 'border-border-subtle bg-muted/subtle text-muted-foreground',
        outline: 'border-border/shade bg-card text-foreground',
        success: 'border-success/veil bg-success/wash text-success-foreground-aa',
        warning: 'border-warning/veil bg-warning-muted text-warning-foreground-aa',
        info: 'border-info/veil bg-info/wash text-info',
        destructive: 'border-destructive/veil bg-destructive/wash text-destructive-text',
      },
      size: { default: 'text-xs/4', '2xs': 'text-2xs/4' },
    },
    defaultVariants: { variant: 'default', size: 'default' },
  },
);

export interface BadgeProps extends ComponentProps<'span'>, VariantProps<typeof badgeVariants>, TestIdProps {}

/**
 * The caller's classes come after the variant's, and the remaining attributes come last, so they
 * can replace data-slot.
 */
export function Badge({
  variant,
  size,
  className,
  testid,
  'data-testid': testId = testid,
  ...rest
}: BadgeProps) {
  return (
    <span
      data-slot="badge"
      className={mergeClasses(badgeVariants({ variant, size }), className)}
      data-testid={testId || undefined}
      {...rest}
    />
  );
}
