/*
 * Puts a label over a small select and passes the picked id to the parent, which owns the value.
 */
import { FormField } from '../design/form_field';
import { Select, SelectContent, SelectItem, SelectTrigger } from '../design/select';

interface ChoiceProps {
  label: string;
  testid?: string;
  value: string;
  /**
   * Ids must be distinct, as they are both React keys and select values. An empty list disables
   * the select, whatever `disabled` says.
   */
  options: readonly { id: string; label: string }[];
  disabled?: boolean;
  onChange: (id: string) => void;
}

/** A choice among a few options, with its label above. */
export function Choice({ label, testid, value, options, disabled = false, onChange }: ChoiceProps) {
  // The label is also given to the trigger as its accessible name.
  return (
    <FormField label={label} className="flex-1 gap-item-gap-xs">
      <Select value={value} onValueChange={onChange} disabled={disabled || options.length === 0}>
        <SelectTrigger size="sm" aria-label={label} testid={testid} className="w-full" placeholder="—" />
        <SelectContent>
          {options.map((option) => (
            <SelectItem key={option.id} value={option.id}>
              {option.label}
            </SelectItem>
          ))}
        </SelectContent>
      </Select>
    </FormField>
  );
}
