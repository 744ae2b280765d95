import { useState } from 'react';
import { HelpTooltip } from '../design/help_tooltip';
import { Input } from '../design/input';
import { MAX_NAME_LENGTH } from '../stores/assistant_name_store';

interface NameFieldProps {
  id: string;
  label: string;
  help?: string;
  placeholder: string;
  /** As stored. */
  value: string;
  onChange: (text: string) => void;
  testid: string;
}

/** A name that is saved as it is typed. */
export function NameField({ id, label, help, placeholder, value, onChange, testid }: NameFieldProps) {
  // The stored name has no blanks at its ends, but somebody who types a second word begins with one.
  const [typed, setTyped] = useState<string | null>(null);
  return (
    <div className="flex flex-col gap-item-gap">
      <div className="flex items-center gap-control-tight">
        <label htmlFor={id} className="font-medium text-sm">
          {label}
        </label>
        <HelpTooltip about={label} content={help} />
        <span className="ml-auto text-muted-foreground text-xs tabular-nums">
          {value.length}/{MAX_NAME_LENGTH}
        </span>
      </div>
      <Input
        id={id}
        testid={testid}
        maxLength={MAX_NAME_LENGTH}
        placeholder={placeholder}
        autoComplete="off"
        value={typed ?? value}
        onValueChange={(text) => {
          setTyped(text);
          onChange(text);
        }}
        onBlur={() => setTyped(null)}
      />
    </div>
  );
}
