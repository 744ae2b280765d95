/*
 * Provides a bordered panel and the parts to build it from: a header row with title and heading,
 * and a content area. The panel is a flex column, and the content fills the height that the header
 * leaves and scrolls by itself.
 */
import { cva, type VariantProps } from 'class-variance-authority';
import type { ComponentProps } from 'react';
import { mergeClasses } from './merge_classes';
import type { TestIdProps } from './test_id';

/**
 * overflow-clip cuts the children at the round corners without making the card itself a scroll
 * container.
 */
export const cardVariants = cva('flex min-h-0 flex-col overflow-clip rounded-xl border', {
  variants: {
    variant: {
      default: 'border-border-subtle bg-card text-card-foreground shadow-sm',
      line: 'border-border/shade bg-card text-card-foreground',
      'muted-line': 'border-border-subtle bg-card text-card-foreground shadow-sm',
      warning: 'border-warning/dim bg-warning/wash text-foreground',
      destructive: 'border-destructive-text/dim bg-destructive/wash text-destructive-text',
    },
  },
  defaultVariants: { variant: 'default' },
});

export interface CardProps
  extends ComponentProps<'section'>,
    VariantProps<typeof cardVariants>,
    TestIdProps {}

export function Card({ variant, className, testid, 'data-testid': testId = testid, ...rest }: CardProps) {
  return (
    <section
      data-slot="card"
      className={mergeClasses(cardVariants({ variant }), className)}
      data-testid={testId || undefined}
      {...rest}
    />
  );
}

export function CardHeader({ className, ...rest }: ComponentProps<'div'>) {
  return (
    <div
      data-slot="card-header"
      className={mergeClasses(
        'flex items-center justify-between gap-card-gap px-card-compact py-card-pad-sm',
        className,
      )}
      {...rest}
    />
  );
}

/**
 * min-w-0 lets the title shrink below its text's width, which the heading needs to be cut with an
 * ellipsis.
 */
export function CardTitle({ className, ...rest }: ComponentProps<'div'>) {
  return (
    <div
      data-slot="card-title"
      className={mergeClasses('flex min-w-0 items-center gap-control-tight', className)}
      {...rest}
    />
  );
}

/**
 * truncate hides what overflows, and leading-none leaves little room for letters like g. The
 * padding gives that room, and the equal negative margin keeps the row's height.
 */
export function CardHeading({ className, children, ...rest }: ComponentProps<'h3'>) {
  return (
    <h3
      data-slot="card-heading"
      className={mergeClasses('-my-micro truncate py-micro font-semibold text-xs leading-none', className)}
      {...rest}
    >
      {children}
    </h3>
  );
}

/**
 * Without min-h-0 a long content would push the card taller instead of scrolling.
 */
export function CardContent({ className, ...rest }: ComponentProps<'div'>) {
  return (
    <div
      data-slot="card-content"
      className={mergeClasses('min-h-0 flex-1 overflow-auto px-card-pad-sm pb-card-pad-sm', className)}
      {...rest}
    />
  );
}
