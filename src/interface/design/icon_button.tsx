import type { ReactNode } from 'react';
import { Button, type ButtonProps } from './button';
import { mergeClasses } from './merge_classes';
import { Tooltip, TooltipContent, TooltipTrigger } from './tooltip';

export interface IconButtonProps extends ButtonProps {
  /** What the tooltip says. */
  tip: ReactNode;
  /** The accessible name. */
  label?: string;
}

export function IconButton({
  tip,
  label,
  size = 'icon',
  radius,
  variant,
  asChild,
  child,
  className,
  testid,
  'data-testid': testId = testid,
  children,
  ...rest
}: IconButtonProps) {
  return (
    <Tooltip>
      {/* The caller's handlers go through the trigger, which calls them beside its own. */}
      <TooltipTrigger
        aria-label={label}
        {...rest}
        child={({ props }) => (
          <Button
            variant={variant}
            size={size}
            radius={radius}
            asChild={asChild}
            child={child}
            className={mergeClasses('min-h-control-sm min-w-control-sm', className)}
            testid={testId}
            {...props}
          >
            {children}
          </Button>
        )}
      />
      <TooltipContent>{tip}</TooltipContent>
    </Tooltip>
  );
}
