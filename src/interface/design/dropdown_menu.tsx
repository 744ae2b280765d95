/*
 * Builds dropdown menus on the radix-ui parts, with shared styling and special care for where the
 * focus goes on closing. DropdownMenu holds the open state, the trigger opens it, and
 * DropdownMenuContent draws the list in a portal around the entries. While that list is mounted,
 * FieldWatch reports a field outside the menus that was given the focus; the content keeps it in a
 * ref and focuses it once the menu closes, in place of the trigger.
 */
import {
  Check as CheckIcon,
  ChevronDown as ChevronDownIcon,
  ChevronRight as ChevronRightIcon,
} from 'lucide-react';
import { DropdownMenu as Kit } from 'radix-ui';
import { type ComponentProps, type ReactNode, useEffect, useRef } from 'react';
import { isEditableTarget } from './editable_target';
import { useLeavingLayer } from './leaving_layer';
import { mergeClasses } from './merge_classes';
import { keepMovedFocus } from './returned_focus';
import type { TestIdProps } from './test_id';
import { type RenderTrigger, TriggerSlot } from './trigger_slot';

export { CheckIcon, ChevronDownIcon };

/**
 * Keeps the wrapper spans out of the layout while their data-slot stays in the tree.
 */
const boxless = { display: 'contents' };

interface DropdownMenuProps {
  /**
   * Left undefined, the kit keeps the open state itself; when given, the owner has to follow
   * onOpenChange or the menu won't change.
   */
  open?: boolean;
  onOpenChange?: (open: boolean) => void;
  children?: ReactNode;
}

export function DropdownMenu({ open, onOpenChange, children }: DropdownMenuProps) {
  return (
    <span data-slot="dropdown-menu" style={boxless}>
      <Kit.Root open={open} onOpenChange={onOpenChange}>
        {children}
      </Kit.Root>
    </span>
  );
}

/**
 * With child, the kit renders no button of its own and hands the trigger's props to TriggerSlot;
 * without it, children become the content of the kit's button.
 */
export function DropdownMenuTrigger({ child, children }: { child?: RenderTrigger; children?: ReactNode }) {
  return (
    <Kit.Trigger data-slot="dropdown-menu-trigger" asChild={child !== undefined}>
      {child ? <TriggerSlot child={child} /> : children}
    </Kit.Trigger>
  );
}

/**
 * The span stays where the menu is written, while the children are moved to the end of the body,
 * where no scrolling or clipping ancestor cuts them off.
 */
function DropdownMenuPortal({ children }: { children?: ReactNode }) {
  return (
    <span data-slot="dropdown-menu-portal" style={boxless}>
      <Kit.Portal>{children}</Kit.Portal>
    </span>
  );
}

/** Tells of a field that takes the focus while the menu is still there: it is what an entry has opened. */
function FieldWatch({ onField }: { onField(field: HTMLElement): void }) {
  const latest = useRef(onField);
  // The caller passes a new function on each render. Reading it through the ref lets the effect
  // below run once and still call the newest one.
  latest.current = onField;
  useEffect(() => {
    // The open menu takes the focus back before the field could tell that it has it.
    const watch = ({ relatedTarget: field }: FocusEvent) => {
      // On focusout, relatedTarget is the element about to get the focus; it is null when the
      // focus goes nowhere, as when the window loses it.
      if (!(field instanceof HTMLElement) || !isEditableTarget(field)) return;
      // A field inside a menu belongs to the menu itself and mustn't take the focus after closing.
      if (!field.closest('[role="menu"]')) latest.current(field);
    };
    // Listening in the capture phase on the document hears the event before handlers further down,
    // even if one of them stops it. Removal needs the same capture flag, or the listener would
    // stay.
    document.addEventListener('focusout', watch, true);
    return () => document.removeEventListener('focusout', watch, true);
  }, []);
  return null;
}

export function DropdownMenuContent({
  sideOffset = 6,
  collisionPadding = 8,
  className,
  testid,
  'data-testid': testId = testid,
  children,
  onCloseAutoFocus,
  ref,
  ...rest
}: ComponentProps<typeof Kit.Content> & TestIdProps) {
  // The latest field reported by FieldWatch while the menu was open, or null if there was none.
  const openedField = useRef<HTMLElement>(null);
  // Closing asks in turn the caller, keepMovedFocus and the remembered field; the first to prevent
  // the event settles where the focus goes.
  const leaving = useLeavingLayer({
    ref,
    onCloseAutoFocus(event) {
      onCloseAutoFocus?.(event);
      keepMovedFocus(event);
      const field = openedField.current;
      // Cleared before the early return, so that a field from this opening can't take the focus
      // after a later one.
      openedField.current = null;
      // With no field, or one that has left the document since, the event goes on and the kit
      // returns the focus to the trigger.
      if (!field?.isConnected || event.defaultPrevented) return;
      // Without this the kit would focus the trigger after the field and take the focus away
      // again.
      event.preventDefault();
      field.focus();
    },
  });
  return (
    <DropdownMenuPortal>
      <Kit.Content
        data-slot="dropdown-menu-content"
        sideOffset={sideOffset}
        collisionPadding={collisionPadding}
        data-testid={testId || undefined}
        className={mergeClasses(
          `layer-motion z-modal max-h-(--radix-dropdown-menu-content-available-height) min-w-menu overflow-y-auto
           overflow-x-hidden rounded-xl border border-border/half bg-popover p-stack text-popover-foreground shadow-lg
           outline-none`,
          className,
        )}
        {...leaving}
        {...rest}
      >
        <FieldWatch
          onField={(field) => {
            // A later field replaces an earlier one, so the last one to be given the focus gets
            // it.
            openedField.current = field;
          }}
        />
        {children}
      </Kit.Content>
    </DropdownMenuPortal>
  );
}

interface DropdownMenuItemProps extends ComponentProps<typeof Kit.Item>, TestIdProps {
  variant?: 'default' | 'destructive';
  /** Leaves the room of a check mark before the text. */
  inset?: boolean;
}

export function DropdownMenuItem({
  variant = 'default',
  inset,
  className,
  testid,
  'data-testid': testId = testid,
  ...rest
}: DropdownMenuItemProps) {
  // False is turned into undefined because React would write data-inset="false", and the
  // data-inset: classes match the mere presence of the attribute.
  return (
    <Kit.Item
      data-slot="dropdown-menu-item"
      data-inset={inset || undefined}
      data-variant={variant}
      data-testid={testId || undefined}
      className={mergeClasses(
        `relative flex cursor-default select-none items-center gap-item-gap rounded-lg px-badge-inset py-card-pad-sm
         text-sm outline-none transition-colors data-disabled:pointer-events-none data-highlighted:bg-accent
         data-inset:pl-hero data-disabled:text-disabled-foreground data-highlighted:text-accent-foreground
         data-disabled:opacity-half [&_svg]:shrink-0 [&_svg:not([class*='size-'])]:size-icon-sm`,
        variant === 'destructive' &&
          `text-destructive-text data-highlighted:bg-destructive data-highlighted:text-destructive-foreground`,
        className,
      )}
      {...rest}
    />
  );
}

/**
 * Just these props are accepted; checked and onCheckedChange reach the kit through rest.
 */
interface DropdownMenuCheckboxItemProps {
  checked?: boolean;
  onCheckedChange?: (checked: boolean) => void;
  className?: string;
  children?: ReactNode;
}

export function DropdownMenuCheckboxItem({ className, children, ...rest }: DropdownMenuCheckboxItemProps) {
  // The mark is positioned absolutely within the left padding and drawn by the indicator when
  // checked, so the text doesn't move as the entry is switched.
  return (
    <Kit.CheckboxItem
      data-slot="dropdown-menu-checkbox-item"
      className={mergeClasses(
        `relative flex cursor-default select-none items-center gap-item-gap rounded-lg py-card-pad-sm pr-card-pad-sm
         pl-hero text-sm outline-none transition-colors data-disabled:pointer-events-none data-highlighted:bg-accent
         data-highlighted:text-accent-foreground data-disabled:opacity-half`,
        className,
      )}
      {...rest}
    >
      <span className="pointer-events-none absolute left-item-gap flex size-icon-xs items-center justify-center">
        <Kit.ItemIndicator>
          <CheckIcon aria-hidden className="size-icon-sm" />
        </Kit.ItemIndicator>
      </span>
      {children}
    </Kit.CheckboxItem>
  );
}

interface DropdownMenuLabelProps extends ComponentProps<'div'>, TestIdProps {
  inset?: boolean;
}

export function DropdownMenuLabel({
  inset,
  className,
  testid,
  'data-testid': testId = testid,
  ...rest
}: DropdownMenuLabelProps) {
  // A plain element and not an entry, so the arrow keys pass over it. As with the entries, inset
  // false has to become undefined.
  return (
    <div
      data-slot="dropdown-menu-label"
      data-inset={inset || undefined}
      data-testid={testId || undefined}
      className={mergeClasses(
        'px-badge-inset py-control-tight font-medium text-muted-foreground text-xs data-inset:pl-hero',
        className,
      )}
      {...rest}
    />
  );
}

/** An entry that leads to a menu of its own beside it. */
export function DropdownMenuSub({ label, children }: { label: ReactNode; children: ReactNode }) {
  // The kit holds the open state of the inner menu. Offset and padding repeat the defaults of
  // DropdownMenuContent, so both levels are placed alike. The data-[state=open] classes keep the
  // entry marked while the highlight is inside the inner menu. A field focused from there is
  // noticed too, since the outer menu's FieldWatch listens on the whole document.
  return (
    <Kit.Sub>
      <Kit.SubTrigger
        data-slot="dropdown-menu-sub-trigger"
        className="flex cursor-default select-none items-center gap-panel rounded-lg px-badge-inset py-card-pad-sm text-sm outline-none data-highlighted:bg-accent data-[state=open]:bg-accent data-highlighted:text-accent-foreground data-[state=open]:text-accent-foreground"
      >
        <span className="flex-1">{label}</span>
        <ChevronRightIcon aria-hidden className="size-icon-xs text-muted-foreground" />
      </Kit.SubTrigger>
      <DropdownMenuPortal>
        <Kit.SubContent
          data-slot="dropdown-menu-sub-content"
          sideOffset={6}
          collisionPadding={8}
          className="layer-motion z-modal max-h-(--radix-dropdown-menu-content-available-height) min-w-menu overflow-y-auto overflow-x-hidden rounded-xl border border-border/half bg-popover p-stack text-popover-foreground shadow-lg outline-none"
        >
          {children}
        </Kit.SubContent>
      </DropdownMenuPortal>
    </Kit.Sub>
  );
}

export function DropdownMenuSeparator({ className }: { className?: string }) {
  // The negative side margins cancel the menu's p-stack padding, so the line runs from edge to
  // edge.
  return (
    <Kit.Separator
      data-slot="dropdown-menu-separator"
      className={mergeClasses('-mx-stack my-stack h-hairline bg-border/half', className)}
    />
  );
}
