/*
 * Draws a checkbox as a working control or as a bare picture of its state, both with the same
 * classes. Changes go through useFormEdit before they reach the caller.
 */
import { Checkbox as Kit } from 'radix-ui';
import { CheckIcon } from './dropdown_menu';
import { useFormEdit } from './form_edits';
import { mergeClasses } from './merge_classes';
import type { TestIdProps } from './test_id';

interface CheckboxProps extends TestIdProps {
  checked?: boolean;
  onCheckedChange?: (checked: boolean) => void;
  disabled?: boolean;
  /** Only shows a state: takes neither clicks nor focus. */
  inert?: boolean;
  className?: string;
  'aria-label'?: string;
}

export function Checkbox({
  checked,
  onCheckedChange,
  disabled = false,
  inert = false,
  className,
  'aria-label': label,
  testid,
  'data-testid': testId = testid,
}: CheckboxProps) {
  // Called before the inert branch, because hooks must run in the same order at each render.
  const change = useFormEdit(onCheckedChange);
  // The checked colours hang on data-state, which Radix sets on its control and the inert span
  // sets by hand.
  const look = mergeClasses(
    `grid size-icon-sm shrink-0 place-content-center rounded-xs border border-input bg-background outline-none
     transition-colors hover:border-accent-border focus-visible:border-ring focus-visible:ring-2
     focus-visible:ring-ring disabled:opacity-half data-[state=checked]:border-primary
     data-[state=checked]:bg-primary data-[state=checked]:text-primary-foreground`,
    className,
  );
  const mark = <CheckIcon className="size-icon-2xs" strokeWidth={3} />;
  // A plain mark, so that it can stand in a button.
  if (inert) {
    // A span never matches disabled:, so the fading is added as a class.
    return (
      <span
        aria-hidden
        data-state={checked ? 'checked' : 'unchecked'}
        data-testid={testId || undefined}
        className={mergeClasses(look, disabled && 'opacity-half')}
      >
        {checked && mark}
      </span>
    );
  }
  // Radix may also report 'indeterminate'; comparing with true makes that false, so the caller
  // gets a plain boolean.
  return (
    <Kit.Root
      checked={checked}
      onCheckedChange={(next) => change(next === true)}
      disabled={disabled}
      aria-label={label}
      data-testid={testId || undefined}
      className={look}
    >
      <Kit.Indicator>{mark}</Kit.Indicator>
    </Kit.Root>
  );
}
