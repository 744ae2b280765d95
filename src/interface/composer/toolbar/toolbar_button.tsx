/*
 * Gives Button the toolbar's look and uses one label as both title and accessible name; further
 * props are spread last, so a caller's value wins, even title={undefined}.
 */
import type { ReactNode } from 'react';
import { Button, type ButtonProps } from '../../design/button';
import { mergeClasses } from '../../design/merge_classes';

interface ToolbarButtonProps extends ButtonProps {
  label: string;
  children: ReactNode;
}

export function ToolbarButton({ label, className, ...rest }: ToolbarButtonProps) {
  return (
    <Button
      size="icon-xs"
      variant="ghost"
      title={label}
      aria-label={label}
      className={mergeClasses(
        'text-muted-foreground aria-pressed:bg-accent aria-pressed:text-accent-foreground',
        className,
      )}
      {...rest}
    />
  );
}
