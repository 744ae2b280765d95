/*
 * A small inline form for editing a name, with a field and buttons to confirm or cancel. It is
 * controlled: the owner holds the text and gets each change through onValueChange, and the form
 * itself remembers just the value it started with. That is how it reports unsaved work.
 */
import { type FormEvent, useState } from 'react';
import { Button } from '../design/button';
import { Input } from '../design/input';
import { useUnsavedWork } from '../design/use_unsaved_work';
import { useBoardTexts } from './board/board_texts';
import { fieldKeys } from './field_keys';

interface NameFormProps {
  label: string;
  placeholder?: string;
  value: string;
  maxLength?: number;
  isSaving?: boolean;
  className?: string;
  onValueChange(value: string): void;
  onConfirm(): void;
  onCancel(): void;
  testIds?: { field: string; confirm: string };
}

/** A name that is edited where it stands. */
export function NameForm({
  label,
  placeholder,
  value,
  maxLength,
  isSaving = false,
  className,
  onValueChange,
  onConfirm,
  onCancel,
  testIds,
}: NameFormProps) {
  const texts = useBoardTexts();
  // State keeps the value of the first render while the prop changes with typing. To edit another
  // name, the form has to be mounted anew.
  const [first] = useState(value);
  useUnsavedWork({
    getName: () => label,
    // Trimmed on both sides, so "Ann " against "Ann" counts as unchanged.
    hasChanges: () => value.trim() !== first.trim(),
    isSaving: () => isSaving,
  });
  return (
    <form
      data-desktop-no-drag
      className="relative flex items-center gap-stack"
      onSubmit={(event: FormEvent) => {
        // Without this the browser would submit the form itself and load the page again.
        event.preventDefault();
        onConfirm();
      }}
    >
      <Input
        size="xs"
        autoFocus
        returnsFocus
        className={className}
        aria-label={label}
        placeholder={placeholder}
        testid={testIds?.field}
        maxLength={maxLength}
        disabled={isSaving}
        value={value}
        onValueChange={onValueChange}
        onFocus={(event) => event.currentTarget.select()}
        onKeyDown={fieldKeys({ onEscape: onCancel })}
      />
      <Button type="submit" size="xs" testid={testIds?.confirm} disabled={isSaving}>
        {texts.confirm}
      </Button>
      <Button variant="ghost" size="xs" disabled={isSaving} onClick={onCancel}>
        {texts.cancel}
      </Button>
    </form>
  );
}
