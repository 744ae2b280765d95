import { Button, type ButtonProps } from './button';
import { mergeClasses } from './merge_classes';
import { Tooltip, TooltipContent, TooltipTrigger } from './tooltip';

export interface IconButtonProps extends ButtonProps {
  /** The tooltip's text, and the button's name unless it has a `label`. */
  tip: string;
  label?: string;
}

export function IconButton({
  tip,
  label = tip,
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
  // The tooltip would lie over the menu that the button has opened.
  const isMenuOpen = rest['aria-haspopup'] !== undefined && rest['aria-expanded'] === true;
  return (
    <Tooltip disabled={isMenuOpen}>
      {/* The caller's handlers go through the trigger, which calls them beside its own. */}
      <TooltipTrigger
        aria-label={label}
        description={label.includes(tip) ? '' : tip}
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
