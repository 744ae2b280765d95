import { Tooltip as Kit } from 'radix-ui';
import { type ComponentProps, type ReactNode, useState } from 'react';
import { mergeClasses } from './merge_classes';
import { type RenderTrigger, TriggerSlot } from './trigger_slot';

const boxless = { display: 'contents' };

interface TooltipProps {
  open?: boolean;
  onOpenChange?: (open: boolean) => void;
  /** How long the pointer rests before the tooltip opens, in ms. */
  delayDuration?: number;
  disabled?: boolean;
  children?: ReactNode;
}

/** Brings its own timing. */
export function Tooltip({
  open,
  onOpenChange,
  delayDuration = 200,
  disabled = false,
  children,
}: TooltipProps) {
  const [ownOpen, setOwnOpen] = useState(false);
  // Later it comes only to whoever points at its place anew.
  if (disabled && ownOpen) setOwnOpen(false);
  const changeOpen = (next: boolean) => {
    setOwnOpen(next);
    onOpenChange?.(next);
  };
  return (
    <span data-slot="tooltip" style={boxless}>
      <Kit.Provider delayDuration={delayDuration}>
        <Kit.Root open={!disabled && (open ?? ownOpen)} onOpenChange={changeOpen}>
          {children}
        </Kit.Root>
      </Kit.Provider>
    </span>
  );
}

interface TooltipTriggerProps extends Omit<ComponentProps<typeof Kit.Trigger>, 'asChild' | 'disabled'> {
  disabled?: boolean | null;
  /**
   * What the tooltip says beyond the trigger's name. Without it the trigger is described by the tooltip while that is open, and
   * screen readers, which have just read the trigger, read it again.
   */
  description?: string;
  child?: RenderTrigger;
}

export function TooltipTrigger({ disabled, description, child, children, ...rest }: TooltipTriggerProps) {
  const draw: RenderTrigger =
    child ??
    (({ props }) => (
      <button {...props} type="button">
        {children}
      </button>
    ));
  const ownDescription = description !== undefined && {
    'aria-describedby': rest['aria-describedby'],
    'aria-description': description || undefined,
  };
  return (
    <Kit.Trigger
      data-slot="tooltip-trigger"
      tabIndex={0}
      disabled={disabled ?? undefined}
      {...rest}
      type="button"
      asChild
    >
      <TriggerSlot child={({ props }) => draw({ props: { ...props, ...ownDescription } })} />
    </Kit.Trigger>
  );
}

export function TooltipContent({
  side = 'top',
  align = 'center',
  sideOffset = 0,
  className,
  ...rest
}: ComponentProps<typeof Kit.Content>) {
  return (
    <span data-slot="tooltip-portal" style={boxless}>
      <Kit.Portal>
        <Kit.Content
          side={side}
          align={align}
          sideOffset={sideOffset}
          data-slot="tooltip-content"
          // One that fades away would still take Escape from the layer below.
          className={mergeClasses(
            `layer-motion z-tooltip w-fit text-balance rounded-md bg-foreground px-card-compact py-control-tight
             text-background text-xs data-[state=closed]:animate-none`,
            className,
          )}
          {...rest}
        />
      </Kit.Portal>
    </span>
  );
}
