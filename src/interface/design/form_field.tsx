/*
 * Wraps a control in its label and shows one problem below it: the caller's error, or else the
 * browser's refusal in the user's language. The refusal is set when the control fires `invalid`
 * and cleared by the next change inside the label. `FieldProblem` tells the control of either.
 */
import { type FormEvent, type ReactNode, useState } from 'react';
import { type BilingualText, useInLocale } from '../texts/bilingual_text';
import { describeRefusal, FieldProblem, isControl } from './field_problem';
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

/** Says itself what its control lacks: the browser's own words would lie on what stands around it. */
export function FormField({ label, isRequired = false, hint, error, className, children }: FormFieldProps) {
  const inLocale = useInLocale();
  // Kept in both languages, so that a shown refusal follows a change of locale.
  const [refusal, setRefusal] = useState<BilingualText | null>(null);
  const refuse = (event: FormEvent) => {
    const { target } = event;
    if (!isControl(target)) return;
    // This holds back the browser's own message, and with it the focus it would set, which is why
    // the focus is set below.
    event.preventDefault();
    setRefusal(describeRefusal(target));
    // Each refused control fires its own event: if the second and fourth are invalid, both show a
    // text, but only the second gets the focus. A `fieldset` counts as invalid through its
    // controls and would otherwise be found first.
    if (target.form?.querySelector(':invalid:not(fieldset)') === target) target.focus();
  };
  // An empty `error` counts as none and lets the refusal through.
  const problem = error || (refusal && inLocale(refusal));
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the caller gives it
    <label
      onInvalid={refuse}
      onChange={() => setRefusal(null)}
      className={mergeClasses('flex min-w-none flex-col gap-item-gap', className)}
    >
      <span className="font-medium text-foreground text-sm leading-tight">
        {label}
        {isRequired && <RequiredStar />}
      </span>
      <FieldProblem value={Boolean(problem)}>{children}</FieldProblem>
      {hint && <span className="text-muted-foreground text-xs leading-relaxed">{hint}</span>}
      {problem && (
        <span role="alert" className="text-destructive-text text-xs leading-relaxed">
          {problem}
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
