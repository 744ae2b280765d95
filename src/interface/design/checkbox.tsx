import { Checkbox as Kit } from 'radix-ui';
import { CheckIcon } from './dropdown_menu';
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
  return (
    <Kit.Root
      checked={checked}
      onCheckedChange={(next) => onCheckedChange?.(next === true)}
      disabled={disabled}
      inert={inert}
      aria-label={label}
      data-testid={testId || undefined}
      className={mergeClasses(
        `grid size-icon-sm shrink-0 place-content-center rounded-xs border border-input bg-background outline-none
         transition-colors hover:border-accent-border focus-visible:border-ring focus-visible:ring-2
         focus-visible:ring-ring disabled:opacity-half data-[state=checked]:border-primary
         data-[state=checked]:bg-primary data-[state=checked]:text-primary-foreground`,
        className,
      )}
    >
      <Kit.Indicator>
        <CheckIcon className="size-icon-2xs" strokeWidth={3} />
      </Kit.Indicator>
    </Kit.Root>
  );
}
