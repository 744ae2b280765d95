import { type RefObject, useLayoutEffect, useRef } from 'react';
import type { BrowserViewPicker } from '../../../shared/api/browser_view';

interface PickerFieldProps {
  picker: BrowserViewPicker;
  /** Has the focus while the user writes into the page. */
  pageField: RefObject<HTMLElement | null>;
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
export function PickerField({ picker, pageField, onPick, onKey }: PickerFieldProps) {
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
  useLayoutEffect(() => {
    const control = field.current;
    const page = pageField.current;
    if (!control) return undefined;
    if (document.activeElement !== page) {
      onPick(null); // A slow page opens it only now, and the user writes elsewhere.
      return undefined;
    }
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
    // On some desktops the press that closes an open list tells nobody where it was, but its release does.
    const followPress = ({ clientX, clientY }: PointerEvent) => {
      const pressed = document.elementFromPoint(clientX, clientY);
      if (!pressed || control.parentElement?.contains(pressed)) return;
      const written = pressed.closest<HTMLElement>('input, textarea, [contenteditable]');
      if (written) written.focus({ preventScroll: true });
      else control.blur();
    };
    window.addEventListener('pointerup', followPress, true);
    return () => {
      window.removeEventListener('pointerup', followPress, true);
      control.removeEventListener('change', finish);
      control.removeEventListener('keydown', onKey);
      if (document.activeElement === control) page?.focus({ preventScroll: true });
    };
  }, [pageField, onPick, onKey]);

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
