import type { ReactNode } from 'react';
import { mergeClasses } from './merge_classes';

interface FormFieldProps {
  label: ReactNode;
  /** Shown as a star; the control says it itself to those who hear it. */
  isRequired?: boolean;
  hint?: ReactNode;
  error?: string | null;
  className?: string;
  /** The control. */
  children: ReactNode;
}

export const RequiredStar = () => (
  <span aria-hidden className="text-destructive-text">
    {' *'}
  </span>
);

export function FormField({ label, isRequired = false, hint, error, className, children }: FormFieldProps) {
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the caller gives it
    <label className={mergeClasses('flex min-w-none flex-col gap-item-gap', className)}>
      <span className="font-medium text-foreground text-sm leading-tight">
        {label}
        {isRequired && <RequiredStar />}
      </span>
      {children}
      {hint && <span className="text-muted-foreground text-xs leading-relaxed">{hint}</span>}
      {error && (
        <span role="alert" className="text-destructive-text text-xs leading-relaxed">
          {error}
        </span>
      )}
    </label>
  );
}

export function FormStack({ className, children }: Pick<FormFieldProps, 'className' | 'children'>) {
  return (
    <div data-slot="form-stack" className={mergeClasses('grid gap-form', className)}>
      {children}
    </div>
  );
}
