/*
 * Edits a number while keeping the raw text for as long as the field has focus. Each change
 * reports the parsed number at once, and leaving the field drops the text, so the caller's value
 * is shown again.
 */
import { useId, useState } from 'react';
import { Input } from '../design/input';

interface NumberFieldProps {
  label: string;
  value: number;
  step?: number;
  min?: number;
  disabled?: boolean;
  onChange: (value: number) => void;
}

export function NumberField({ label, value, step, min = 0, disabled, onChange }: NumberFieldProps) {
  const id = useId();
  // A half-typed number, such as "0.", would be gone if the field showed its value.
  const [typed, setTyped] = useState<string | null>(null);
  return (
    <div className="flex min-w-none flex-col justify-end gap-item-gap-xs">
      <label htmlFor={id} className="text-muted-foreground text-xs">
        {label}
      </label>
      <Input
        id={id}
        type="number"
        size="xs"
        className="tabular-nums"
        step={step}
        min={min}
        disabled={disabled}
        value={typed ?? String(value)}
        onValueChange={(text) => {
          setTyped(text);
          // Number('') is 0, so emptying the field reports 0 while it still looks empty. The min
          // is only passed to the input: a typed -5 is reported as -5, and callers must check the
          // range.
          const number = Number(text);
          if (Number.isFinite(number)) onChange(number);
        }}
        onBlur={() => setTyped(null)}
      />
    </div>
  );
}
