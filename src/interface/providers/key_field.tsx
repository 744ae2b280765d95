/*
 * An input for a secret key, with a button that reveals or hides it and another that empties it.
 * The text belongs to the parent: typing and clearing both report through onChange, and nothing
 * but the visibility is kept here. A stored key is known merely as a flag, which changes the
 * placeholder.
 */
import { Eye, EyeOff, X } from 'lucide-react';
import { useState } from 'react';
import { IconButton } from '../design/icon_button';
import { Input } from '../design/input';
import { useProvidersTexts } from './providers_texts';

interface KeyFieldProps {
  value: string;
  /**
   * Also gets the empty string, from the clear button.
   */
  onChange: (key: string) => void;
  /** A key is stored already, which nobody gets to see. */
  hasExistingCredential: boolean;
}

/** A new key. It is hidden unless the user looks at it. */
export function KeyField({ value, onChange, hasExistingCredential }: KeyFieldProps) {
  const texts = useProvidersTexts();
  // Clearing the text doesn't reset this, so a key typed after that is still readable if the
  // former one was.
  const [isShown, setShown] = useState(false);
  // Label and icon tell what a click will do, not how things are: a hidden key has the open eye.
  const toggleLabel = isShown ? texts.hideKey : texts.showKey;
  const Icon = isShown ? EyeOff : Eye;
  return (
    <div data-testid="detail-apikey-card" className="relative">
      <Input
        type={isShown ? 'text' : 'password'}
        autoComplete="new-password"
        spellCheck={false}
        testid="detail-credential-input"
        aria-label={texts.enterKey}
        placeholder={hasExistingCredential ? texts.keyKept : texts.keyPlaceholder}
        className="pr-[calc(var(--spacing-icon-lg)*2+var(--spacing-card-pad-sm))] font-mono"
        value={value}
        onValueChange={onChange}
      />
      <span className="absolute inset-y-0 right-stack flex items-center">
        {value !== '' && (
          <IconButton
            variant="ghost"
            size="icon-xs"
            testid="detail-credential-clear"
            tip={texts.clearKey}
            className="min-h-none min-w-none text-muted-foreground"
            onClick={() => onChange('')}
          >
            <X aria-hidden />
          </IconButton>
        )}
        <IconButton
          variant="ghost"
          size="icon-xs"
          testid="detail-credential-toggle-visibility"
          tip={toggleLabel}
          className="min-h-none min-w-none text-muted-foreground"
          onClick={() => setShown(!isShown)}
        >
          <Icon aria-hidden />
        </IconButton>
      </span>
    </div>
  );
}
