import { useState } from 'react';
import { FormField } from '../design/form_field';
import { Input } from '../design/input';

interface NumberFieldProps {
  label: string;
  min: number;
  value: number;
  onValueChange(value: number): void;
  testid?: string;
}

/** A whole number that never falls below its least value. */
export function NumberField({ label, min, value, onValueChange, testid }: NumberFieldProps) {
  // The typed number may be too small for a moment: 2048 begins with 2.
  const [typed, setTyped] = useState<string | null>(null);
  return (
    <FormField label={label}>
      <Input
        type="number"
        inputMode="numeric"
        step={1}
        testid={testid}
        value={typed ?? String(value)}
        onValueChange={(text) => {
          setTyped(text);
          onValueChange(Math.max(min, Math.round(Number(text))));
        }}
        onBlur={() => setTyped(null)}
      />
    </FormField>
  );
}
