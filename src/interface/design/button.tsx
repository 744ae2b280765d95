/*
 * Draws a button in the shared looks, or puts the same attributes on an element of the caller's.
 */
import type { VariantProps } from 'class-variance-authority';
import { Slot } from 'radix-ui';
import type { ComponentProps } from 'react';
import { buttonVariants } from './button_variants';
import { mergeClasses } from './merge_classes';
import type { TestIdProps } from './test_id';
import { type RenderTrigger, TriggerSlot } from './trigger_slot';

export interface ButtonProps
  extends ComponentProps<'button'>,
    VariantProps<typeof buttonVariants>,
    TestIdProps {
  /** With `child`: draw the caller's element instead of a button. */
  asChild?: boolean;
  child?: RenderTrigger;
}

export function Button({
  variant = 'default',
  size = 'default',
  radius = 'md',
  asChild = false,
  child,
  children,
  className,
  testid,
  type = 'button',
  ...rest
}: ButtonProps) {
  // type stays out of these, since the caller's element need not be a button. Its default is
  // 'button' because HTML's own default would submit a surrounding form.
  const attributes = {
    'data-slot': 'button',
    'data-variant': variant,
    'data-size': size,
    className: mergeClasses(buttonVariants({ variant, size, radius }), className),
    'data-testid': testid,
    ...rest,
  };
  // Needs both: asChild without child still draws a button, and with both, children are not drawn.
  if (asChild && child) {
    return (
      <Slot.Root {...attributes}>
        <TriggerSlot child={child} />
      </Slot.Root>
    );
  }
  return (
    <button type={type} {...attributes}>
      {children}
    </button>
  );
}
