/*
 * Draws a round frame and, to go inside it, a centred fallback for initials or an icon.
 */
import type { ComponentProps } from 'react';
import { mergeClasses } from './merge_classes';
import type { TestIdProps } from './test_id';

interface AvatarProps extends ComponentProps<'span'>, TestIdProps {
  variant?: 'default' | 'outlined';
}

/**
 * testid is only the default of data-testid, so data-testid wins when both are given; testid has
 * to be taken out first for that.
 */
export function Avatar({
  variant = 'default',
  className,
  testid,
  'data-testid': testId = testid,
  ...rest
}: AvatarProps) {
  return (
    <span
      data-slot="avatar"
      data-testid={testId || undefined}
      className={mergeClasses(
        'inline-flex size-control-xl shrink-0 overflow-hidden rounded-full',
        variant === 'outlined' && 'border border-border/shade',
        className,
      )}
      {...rest}
    />
  );
}

/**
 * Icons get the medium size unless their class already holds 'size-'.
 */
export function AvatarFallback({ className, ...rest }: ComponentProps<'span'>) {
  return (
    <span
      data-slot="avatar-fallback"
      className={mergeClasses(
        `flex size-full items-center justify-center bg-muted/half font-medium text-muted-foreground
         [&_svg:not([class*='size-'])]:size-icon-md`,
        className,
      )}
      {...rest}
    />
  );
}
