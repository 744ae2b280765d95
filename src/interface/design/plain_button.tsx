import type { VariantProps } from 'class-variance-authority';
import type { ComponentProps } from 'react';
import { buttonVariants } from './button_variants';
import { joinClasses } from './join_classes';
import type { TestIdProps } from './test_id';

export interface PlainButtonProps
  extends ComponentProps<'button'>,
    Pick<VariantProps<typeof buttonVariants>, 'variant' | 'size'>,
    TestIdProps {}

/** Looks like `Button`, for what a window shows before the kit is there; `className` only adds to its looks. */
export function PlainButton({ variant, size, className, testid, ...rest }: PlainButtonProps) {
  return (
    <button
      type="button"
      data-testid={testid}
      className={joinClasses(buttonVariants({ variant, size }), className)}
      {...rest}
    />
  );
}
