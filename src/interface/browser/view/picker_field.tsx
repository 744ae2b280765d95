import { useEffect, useRef } from 'react';
import type { BrowserViewPicker } from '../../../shared/api/browser_view';

interface PickerFieldProps {
  picker: BrowserViewPicker;
  /** Without a value the user has left it as it was. */
  onPick(value: string | null): void;
  /** The list or calendar was closed, or its keys would be its own: this one is meant for the page. */
  onKey(event: KeyboardEvent): void;
}

/** Options by their group, in the order of the list; the value of each is its index. */
function groupOptions({ options }: BrowserViewPicker) {
  const groups: { label: string; options: { index: number; label: string; isDisabled: boolean }[] }[] = [];
  options.forEach(({ label, group, isDisabled }, index) => {
    let last = groups.at(-1);
    if (last?.label !== group) {
      last = { label: group, options: [] };
      groups.push(last);
    }
    last.options.push({ index, label, isDisabled });
  });
  return groups;
}

/** Lies over a control of the page and opens the list or the calendar that the page itself can't show. */
export function PickerField({ picker, onPick, onKey }: PickerFieldProps) {
  const field = useRef<HTMLSelectElement & HTMLInputElement>(null);
  const { x, y, width, height } = picker.area;
  const shared = {
    ref: field,
    'aria-label': picker.type,
    defaultValue: picker.value,
    // The list itself is seen, and takes the colours of its control.
    className: 'absolute bg-popover text-popover-foreground opacity-0',
    style: { left: x, top: y, width, height },
    onBlur: () => onPick(null),
  };
  useEffect(() => {
    const control = field.current;
    if (!control) return undefined;
    control.focus({ preventScroll: true });
    try {
      control.showPicker();
    } catch {
      onPick(null); // The user did nothing for which it might open.
    }
    // An input tells every step of a choice; only its end counts.
    const finish = () => onPick(control.value);
    control.addEventListener('change', finish);
    control.addEventListener('keydown', onKey);
    return () => {
      control.removeEventListener('change', finish);
      control.removeEventListener('keydown', onKey);
    };
  }, [onPick, onKey]);

  if (picker.type !== 'select') return <input type={picker.type} {...picker.attributes} {...shared} />;
  return (
    <select {...shared}>
      {groupOptions(picker).map((group) => {
        const options = group.options.map(({ index, label, isDisabled }) => (
          <option key={index} value={index} disabled={isDisabled}>
            {label}
          </option>
        ));
        if (!group.label) return options;
        return (
          <optgroup key={`${group.label} ${group.options[0]?.index}`} label={group.label}>
            {options}
          </optgroup>
        );
      })}
    </select>
  );
}
