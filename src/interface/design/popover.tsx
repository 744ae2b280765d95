/*
 * Wraps the Radix popover, whose parts find each other through the kit's own context. The root
 * combines the caller's `open` with whether the page is on show, and the content is rendered in a
 * portal, with its ref and its closing handler passed through `useLeavingLayer`.
 */
import { Popover as Kit } from 'radix-ui';
import { type ComponentProps, type ReactNode, use } from 'react';
import { useLeavingLayer } from './leaving_layer';
import { mergeClasses } from './merge_classes';
import { PageShown } from './page_shown';
import { keepMovedFocus } from './returned_focus';
import type { TestIdProps } from './test_id';
import { type RenderTrigger, TriggerSlot } from './trigger_slot';

interface PopoverProps {
  open?: boolean;
  onOpenChange?: (open: boolean) => void;
  children?: ReactNode;
}

export function Popover({ open, ...rest }: PopoverProps) {
  // A hidden page forces `false` without telling the caller, whose `true` therefore counts again
  // once the page is back. On a shown page an `open` of undefined leaves the state to the kit.
  return <Kit.Root open={use(PageShown) ? open : false} {...rest} />;
}

export function PopoverTrigger({ child }: { child: RenderTrigger }) {
  return (
    <Kit.Trigger data-slot="popover-trigger" asChild>
      <TriggerSlot child={child} />
    </Kit.Trigger>
  );
}

/** Stands in for a trigger where something else opens the popover. */
export function PopoverAnchor({ children }: { children: ReactNode }) {
  return <Kit.Anchor asChild>{children}</Kit.Anchor>;
}

export function PopoverContent({
  align = 'center',
  sideOffset = 6,
  collisionPadding = 8,
  className,
  testid,
  'data-testid': testId = testid,
  onCloseAutoFocus,
  ref,
  ...rest
}: ComponentProps<typeof Kit.Content> & TestIdProps) {
  const leaving = useLeavingLayer({
    ref,
    // The caller's handler runs first; after it the kit's return of the focus is still prevented
    // if the focus has moved elsewhere.
    onCloseAutoFocus(event) {
      onCloseAutoFocus?.(event);
      keepMovedFocus(event);
    },
  });
  return (
    <Kit.Portal>
      <Kit.Content
        data-slot="popover-content"
        align={align}
        sideOffset={sideOffset}
        collisionPadding={collisionPadding}
        data-testid={testId || undefined}
        className={mergeClasses(
          `layer-motion z-modal max-h-(--radix-popover-content-available-height) overflow-auto rounded-xl border
           border-border/half bg-popover p-card-compact text-popover-foreground text-sm shadow-lg outline-none`,
          className,
        )}
        {...leaving}
        {...rest}
      />
    </Kit.Portal>
  );
}
