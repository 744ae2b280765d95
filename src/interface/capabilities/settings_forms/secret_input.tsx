/*
 * Draws a text field for a secret with a button that switches between dots and plain text. The
 * typed value belongs to the parent, which gets it through value and onValueChange; only the
 * visibility is kept here.
 */
import { Eye, EyeOff } from 'lucide-react';
import { useState } from 'react';
import { IconButton } from '../../design/icon_button';
import { Input } from '../../design/input';
import { useSettingsFormTexts } from './settings_form_texts';

interface SecretInputProps {
  id: string;
  label: string;
  toggleTestid: string;
  placeholder: string;
  value: string;
  onValueChange(value: string): void;
}

/** A secret to be stored. What is stored already never shows here. */
export function SecretInput({ id, label, toggleTestid, ...rest }: SecretInputProps) {
  const texts = useSettingsFormTexts();
  // Hidden again after each new mount, as nothing outside remembers the choice.
  const [isShown, setShown] = useState(false);
  // Names what a click will do, not how the field looks now.
  const toggleLabel = isShown ? texts.hide(label) : texts.show(label);
  const Icon = isShown ? EyeOff : Eye;
  return (
    <span className="relative block">
      <Input
        id={id}
        type={isShown ? 'text' : 'password'}
        autoComplete="new-password"
        spellCheck={false}
        className="pr-hero font-mono"
        {...rest}
      />
      <IconButton
        variant="ghost"
        size="icon-xs"
        testid={toggleTestid}
        tip={toggleLabel}
        className="absolute inset-y-0 right-stack my-auto min-h-none min-w-none text-muted-foreground"
        onClick={() => setShown(!isShown)}
      >
        <Icon aria-hidden />
      </IconButton>
    </span>
  );
}
