/*
 * A delete button that has to be clicked twice, with the armed state kept in the button itself.
 */
import { useState } from 'react';
import { Button, type ButtonProps } from '../../design/button';
import { useCapabilityTexts } from '../capability_texts';

interface ArmedButtonProps extends Omit<ButtonProps, 'onClick' | 'children' | 'variant'> {
  label: string;
  onConfirm(): void;
}

/** Acts at the second click; the first asks for it, until the focus goes elsewhere. */
export function ArmedButton({ label, onConfirm, onBlur, ...rest }: ArmedButtonProps) {
  const texts = useCapabilityTexts();
  const [isArmed, setArmed] = useState(false);
  return (
    <Button
      type="button"
      variant={isArmed ? 'destructive' : 'destructive-ghost'}
      onBlur={(event) => {
        setArmed(false);
        // Taken out of `rest` and called by hand: `rest` is spread last, and an `onBlur` in it
        // would replace the disarming.
        onBlur?.(event);
      }}
      onClick={() => {
        setArmed(!isArmed);
        // Still the value from before this click, so the first click only arms.
        if (isArmed) onConfirm();
      }}
      {...rest}
    >
      {isArmed ? texts.confirmDelete : label}
    </Button>
  );
}
