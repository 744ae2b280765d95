import { type ReactNode, useState } from 'react';
import { createScreenTexts } from '../texts/screen_texts';
import { Button, type ButtonProps } from './button';
import { keepFocusPlace } from './focus_place';
import { isRepeatedClick } from './repeated_click';
import { useEscape } from './use_escape';

const { useTexts } = createScreenTexts({ 'zh-CN': '再次点击确认删除', 'en-US': 'Click again to delete' });

interface ArmedButtonProps extends Omit<ButtonProps, 'onClick' | 'variant'> {
  label: string;
  /** The thing that goes, named where several such buttons stand side by side. */
  subject?: string;
  /** In place of the label, until the button asks. */
  children?: ReactNode;
  onConfirm(): void;
}

/** Acts at the second click; the first asks for it, until the focus goes elsewhere. */
export function ArmedButton({ label, subject, children, onConfirm, onBlur, ...rest }: ArmedButtonProps) {
  const question = useTexts();
  const [isArmed, setArmed] = useState(false);
  const text = isArmed ? question : label;
  useEscape(isArmed, () => setArmed(false));
  return (
    <Button
      aria-label={subject ? `${text}: ${subject}` : text}
      title={children && !isArmed ? label : undefined}
      variant={isArmed ? 'destructive' : children ? 'ghost' : 'destructive-ghost'}
      onBlur={(event) => {
        setArmed(false);
        onBlur?.(event);
      }}
      onClick={(event) => {
        if (isRepeatedClick(event)) return;
        setArmed(!isArmed);
        if (!isArmed) return;
        keepFocusPlace();
        onConfirm();
      }}
      {...rest}
      {...(isArmed && children && { size: 'xs' })}
    >
      {isArmed ? question : (children ?? label)}
    </Button>
  );
}
