import { useStore } from '@nanostores/react';
import { cva, type VariantProps } from 'class-variance-authority';
import type { ComponentProps } from 'react';
import { appLocale } from '../texts/active_locale';
import { useFieldProblem } from './field_problem';
import { mergeClasses } from './merge_classes';
import type { TestIdProps } from './test_id';
import { useFocusReturn } from './use_focus_return';

const inputVariants = cva(
  `flex w-full min-w-0 border border-border/shade bg-card text-foreground shadow-sm outline-none transition-colors
   placeholder:text-muted-foreground hover:border-accent-border focus-visible:border-ring focus-visible:ring-2
   focus-visible:ring-ring/veil disabled:cursor-not-allowed disabled:border-border disabled:bg-disabled
   disabled:text-disabled-foreground aria-invalid:border-destructive-text aria-invalid:ring-0`,
  {
    variants: {
      size: {
        default: 'h-control-md px-card-compact text-sm',
        xs: 'h-control-sm px-badge-inset text-xs',
        '2xs': 'h-control-xs px-card-pad-sm text-2xs',
      },
      radius: { default: 'rounded-md', sm: 'rounded-sm', lg: 'rounded-lg' },
    },
    defaultVariants: { size: 'default', radius: 'default' },
  },
);

interface InputProps
  extends Omit<ComponentProps<'input'>, 'value' | 'size'>,
    VariantProps<typeof inputVariants>,
    TestIdProps {
  value?: string;
  onValueChange?: (value: string) => void;
  /** For a field that opens where something stood: when it goes, what opened it gets the focus back. */
  returnsFocus?: boolean;
}

export function Input({
  onValueChange,
  returnsFocus = false,
  onChange,
  size,
  radius,
  className,
  testid,
  'data-testid': testId = testid,
  ...rest
}: InputProps) {
  useFocusReturn(returnsFocus);
  const isWrong = useFieldProblem();
  const locale = useStore(appLocale);
  return (
    <input
      // Where a value is missing or wrong the browser would add a tooltip of its own.
      title=""
      // Dates and times are written as this language has them, whichever one the browser speaks.
      lang={locale}
      aria-invalid={isWrong}
      data-slot="input"
      data-testid={testId || undefined}
      onChange={(event) => {
        onValueChange?.(event.target.value);
        onChange?.(event);
      }}
      className={mergeClasses(inputVariants({ size, radius }), className)}
      {...rest}
    />
  );
}
