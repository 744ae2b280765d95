/*
 * Wraps the Radix select so that an empty string can be the value of an entry. `SelectItem`
 * registers such an entry under `EMPTY_ENTRY`, and `Select` turns that back into an empty string
 * before the change goes on. The root itself still gets the empty string, which the kit takes for
 * nothing chosen, so `NothingChosen` tells the items to mark the empty entry themselves.
 */
import { Select as Kit } from 'radix-ui';
import { type ComponentProps, createContext, type ReactNode, useContext } from 'react';
import { CheckIcon, ChevronDownIcon } from './dropdown_menu';
import { useFormEdit } from './form_edits';
import { mergeClasses } from './merge_classes';
import { keepMovedFocus } from './returned_focus';
import type { TestIdProps } from './test_id';

// The kit keeps the empty value for "nothing chosen" and refuses it on an entry; screens use it for "none".
const EMPTY_ENTRY = '\u0000';
/**
 * True only for a value of exactly `''`; a select without a `value` leaves it false.
 */
const NothingChosen = createContext(false);

interface SelectProps {
  value?: string;
  onValueChange?: (value: string) => void;
  disabled?: boolean;
  required?: boolean;
  name?: string;
  children?: ReactNode;
}

export function Select({ onValueChange, ...rest }: SelectProps) {
  const change = useFormEdit(onValueChange);
  return (
    <NothingChosen value={rest.value === ''}>
      <Kit.Root onValueChange={(value) => change(value === EMPTY_ENTRY ? '' : value)} {...rest} />
    </NothingChosen>
  );
}

interface SelectTriggerProps extends Omit<ComponentProps<typeof Kit.Trigger>, 'asChild'>, TestIdProps {
  size?: 'default' | 'sm';
  /** Shown while nothing is chosen. */
  placeholder?: ReactNode;
}

/** Shows the chosen entry's text, or its own children where given. */
export function SelectTrigger({
  size = 'default',
  placeholder,
  className,
  children,
  testid,
  'data-testid': testId = testid,
  ...rest
}: SelectTriggerProps) {
  // While the value is `''` the kit shows `placeholder`, even where children are given, so the
  // wording for a chosen empty entry has to come from there.
  return (
    <Kit.Trigger
      data-slot="select-trigger"
      data-testid={testId || undefined}
      className={mergeClasses(
        `inline-flex min-w-0 items-center justify-between gap-item-gap whitespace-nowrap rounded-md border
         border-border/shade bg-card px-badge-inset text-foreground text-sm shadow-sm outline-none transition-colors
         hover:border-accent-border focus-visible:border-ring focus-visible:ring-2 focus-visible:ring-ring
         disabled:cursor-not-allowed disabled:border-border-subtle disabled:bg-disabled
         disabled:text-disabled-foreground data-placeholder:text-muted-foreground`,
        size === 'sm' ? 'h-control-sm' : 'h-control-md',
        className,
      )}
      {...rest}
    >
      <span className="truncate">
        <Kit.Value placeholder={placeholder}>{children}</Kit.Value>
      </span>
      <ChevronDownIcon aria-hidden className="size-icon-xs shrink-0 text-muted-foreground" />
    </Kit.Trigger>
  );
}

export function SelectContent({
  className,
  children,
  testid,
  'data-testid': testId = testid,
  ...rest
}: ComponentProps<typeof Kit.Content> & TestIdProps) {
  // The height and width variables in the classes are set by the kit only with the `popper`
  // position. `rest` comes last, so a caller's own `onCloseAutoFocus` replaces `keepMovedFocus`
  // instead of running beside it.
  return (
    <Kit.Portal>
      <Kit.Content
        data-slot="select-content"
        position="popper"
        sideOffset={6}
        collisionPadding={8}
        data-testid={testId || undefined}
        className={mergeClasses(
          `layer-motion z-modal max-h-(--radix-select-content-available-height) min-w-(--radix-select-trigger-width)
           overflow-hidden rounded-xl border border-border/half bg-popover text-popover-foreground shadow-lg`,
          className,
        )}
        onCloseAutoFocus={keepMovedFocus}
        {...rest}
      >
        <Kit.Viewport className="p-stack">{children}</Kit.Viewport>
      </Kit.Content>
    </Kit.Portal>
  );
}

export function SelectItem({
  value,
  className,
  children,
  testid,
  'data-testid': testId = testid,
  ...rest
}: ComponentProps<typeof Kit.Item> & TestIdProps) {
  const isChosenNone = useContext(NothingChosen) && value === '';
  return (
    <Kit.Item
      data-slot="select-item"
      value={value || EMPTY_ENTRY}
      data-testid={testId || undefined}
      className={mergeClasses(
        `relative flex cursor-default select-none items-center gap-item-gap rounded-lg py-control-tight pr-hero
         pl-badge-inset text-sm outline-none data-disabled:pointer-events-none data-highlighted:bg-accent
         data-disabled:text-disabled-foreground data-highlighted:text-accent-foreground`,
        className,
      )}
      {...rest}
    >
      <Kit.ItemText>{children}</Kit.ItemText>
      {isChosenNone ? (
        <CheckIcon aria-hidden className="absolute right-item-gap size-icon-xs" />
      ) : (
        <Kit.ItemIndicator className="absolute right-item-gap">
          <CheckIcon aria-hidden className="size-icon-xs" />
        </Kit.ItemIndicator>
      )}
    </Kit.Item>
  );
}
