/**
 * Shows a labelled row of buttons of which the one whose value equals the current value is
 * pressed. The choice belongs to the caller: a click only reports the option's value through
 * onChange, and the pressed button moves when the new value comes back as a prop. Option values
 * must be unique, as they also serve as React keys. A value that matches no option leaves every
 * button unpressed, and clicking the pressed one reports it again.
 */
interface ModeButtonsProps<Value extends string> {
  label: string;
  options: readonly { value: Value; label: string; testid: string }[];
  value: Value;
  onChange: (value: Value) => void;
  testid?: string;
}

/** Two ways that exclude each other. */
export function ModeButtons<Value extends string>({
  label,
  options,
  value,
  onChange,
  testid,
}: ModeButtonsProps<Value>) {
  return (
    <fieldset className="flex flex-wrap items-center justify-between gap-item-gap">
      <legend className="float-left font-medium text-sm">{label}</legend>
      <div
        data-testid={testid}
        className="flex gap-micro rounded-lg border border-border-subtle bg-muted/half p-micro"
      >
        {options.map((option) => (
          <button
            key={option.value}
            type="button"
            data-testid={option.testid}
            data-active={option.value === value}
            aria-pressed={option.value === value}
            onClick={() => onChange(option.value)}
            className="h-icon-container-sm rounded-md px-badge-inset text-muted-foreground text-xs outline-none transition-colors hover:text-foreground focus-visible:ring-2 focus-visible:ring-ring aria-pressed:bg-raised aria-pressed:font-medium aria-pressed:text-foreground aria-pressed:shadow-sm"
          >
            {option.label}
          </button>
        ))}
      </div>
    </fieldset>
  );
}
