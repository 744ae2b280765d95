/*
 * Draws a multiline field that takes its classes from `textareaClass`, its error state from
 * `useFieldProblem` and the way back of the focus from `useFocusReturn`. Props that aren't named
 * here are spread last, so a caller's own `title` or `aria-invalid` replaces the one set here.
 */
import type { ComponentProps } from 'react';
import { useFieldProblem } from './field_problem';
import { mergeClasses } from './merge_classes';
import type { TestIdProps } from './test_id';
import { useFocusReturn } from './use_focus_return';

interface TextareaLook {
  variant?: 'default' | 'plain';
  size?: 'default' | 'xs' | '2xs';
  radius?: 'default' | 'lg' | 'xl';
  className?: string;
}

export interface TextareaProps
  extends Omit<ComponentProps<'textarea'>, 'value' | 'className'>,
    TextareaLook,
    TestIdProps {
  /**
   * Narrower than React's type, which also takes numbers and lists. When it is left out, the
   * browser keeps the text itself.
   */
  value?: string;
  onValueChange?: (value: string) => void;
  /** For a field that opens where something stood: when it goes, what opened it gets the focus back. */
  returnsFocus?: boolean;
}

/**
 * `radius` counts only for the bordered look, where `default` and `lg` give the same corners;
 * `plain` ignores it.
 */
export const textareaClass = ({
  variant = 'default',
  size = 'default',
  radius = 'default',
  className,
}: TextareaLook) =>
  mergeClasses(
    `field-sizing-content flex min-h-textarea-compact w-full py-card-pad-sm outline-none transition-colors
     placeholder:text-muted-foreground disabled:cursor-not-allowed disabled:bg-disabled
     disabled:text-disabled-foreground`,
    variant === 'plain'
      ? 'border-0 bg-transparent px-0 text-foreground'
      : `border border-border/shade bg-card px-card-compact text-foreground shadow-sm hover:border-accent-border
         focus-visible:border-ring focus-visible:ring-2 focus-visible:ring-ring/veil disabled:border-border
         aria-invalid:border-destructive-text aria-invalid:ring-0`,
    { default: 'text-sm', xs: 'text-xs', '2xs': 'text-2xs' }[size],
    variant !== 'plain' && (radius === 'xl' ? 'rounded-xl' : 'rounded-lg'),
    className,
  );

export function Textarea({
  onValueChange,
  onChange,
  variant,
  size,
  radius,
  returnsFocus = false,
  className,
  testid,
  'data-testid': testId = testid,
  ...rest
}: TextareaProps) {
  // The flag is read on the first render alone, when the opener is looked up; changing it later
  // does nothing.
  useFocusReturn(returnsFocus);
  const isWrong = useFieldProblem();
  return (
    <textarea
      // Where a value is missing the browser would add a tooltip of its own.
      title=""
      aria-invalid={isWrong}
      data-slot="textarea"
      data-testid={testId || undefined}
      onChange={(event) => {
        // The text goes out before the event, so `onChange` runs after the caller has been told
        // the new value.
        onValueChange?.(event.target.value);
        onChange?.(event);
      }}
      className={textareaClass({ variant, size, radius, className })}
      {...rest}
    />
  );
}
