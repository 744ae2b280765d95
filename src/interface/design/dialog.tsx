/*
 * Builds modal dialogs on the radix-ui parts and adds styling, focus handling and a guard against
 * closing by accident. Dialog decides whether it is open and hands a heading ref through context
 * to DialogTitle, while DialogContent draws the overlay and the panel in a portal, with the other
 * parts as its children. On opening, DialogContent keeps the time and a way back to the opener in
 * refs; clicks outside are checked against that time, and closing uses the way back.
 */
import { X } from 'lucide-react';
import { Dialog as Kit } from 'radix-ui';
import { type ComponentProps, createContext, type ReactNode, type Ref, use, useRef } from 'react';
import { useMessages } from '../texts/message_formatter';
import type { MessageKey } from '../texts/message_keys';
import { Button } from './button';
import { rememberFocusPlace } from './focus_place';
import { useLeavingLayer } from './leaving_layer';
import { mergeClasses } from './merge_classes';
import { ErrorLine, StayingMessages } from './message_lines';
import { PageShown } from './page_shown';
import { keepMovedFocus } from './returned_focus';
import type { TestIdProps } from './test_id';

/**
 * The wrapper spans stay in the tree for their data-slot and events but make no box, so they don't
 * disturb a surrounding flex or grid layout.
 */
const boxless = { display: 'contents' };
/** The second click of a double click comes within this time. */
const DOUBLE_CLICK_MS = 500;

/** Of the dialog around. */
const TitleRef = createContext<Ref<HTMLHeadingElement>>(null);

/**
 * React events bubble along the component tree, through portals too, so onInput on the wrapper
 * span hears every field in the dialog whose event isn't stopped on the way.
 */
interface DialogProps extends Pick<ComponentProps<'span'>, 'onInput'> {
  /**
   * Left undefined, the kit keeps the open state itself.
   */
  open?: boolean;
  onOpenChange?: (open: boolean) => void;
  titleRef?: Ref<HTMLHeadingElement>;
  children?: ReactNode;
}

/**
 * An open dialog closes while its page isn't shown, without a call to onOpenChange: the owner's
 * open stays true, and the dialog is back when the page is. An undefined open passes through the
 * && unchanged.
 */
export function Dialog({ open, onOpenChange, onInput, titleRef = null, children }: DialogProps) {
  const isPageShown = use(PageShown);
  return (
    <span data-slot="dialog" style={boxless} onInput={onInput}>
      <Kit.Root open={open && isPageShown} onOpenChange={onOpenChange}>
        <TitleRef value={titleRef}>{children}</TitleRef>
      </Kit.Root>
    </span>
  );
}

/** The element with the focus; for an entry of a menu, which will be gone, the menu's button. */
function findOpener(): HTMLElement | null {
  const focused = document.activeElement;
  // The kit labels a menu with the id of its button. With the focus on an entry of a menu labelled
  // m1, the result is the element with id m1; outside a menu it is the focused element itself.
  const menuButtonId = focused?.closest('[role="menu"]')?.getAttribute('aria-labelledby');
  const opener = menuButtonId ? document.getElementById(menuButtonId) : focused;
  return opener instanceof HTMLElement ? opener : null;
}

interface DialogContentProps extends ComponentProps<typeof Kit.Content>, TestIdProps {
  showCloseButton?: boolean;
  showOverlay?: boolean;
  /** Catalog key of the close button's name. */
  closeLabelKey?: MessageKey;
}

/**
 * A data-testid wins over testid, and an empty one leaves the attribute out. What remains in rest
 * is spread last and so replaces the props set here; the three event handlers are taken out first,
 * because they have to be combined with the ones below.
 */
export function DialogContent({
  showCloseButton = true,
  showOverlay = true,
  closeLabelKey = 'common.close',
  onInteractOutside,
  onOpenAutoFocus,
  onCloseAutoFocus,
  className,
  children,
  testid,
  'data-testid': testId = testid,
  ref,
  ...rest
}: DialogContentProps) {
  const formatMessage = useMessages();
  // Set on opening and called on closing; null when no opener was found.
  const giveFocusBack = useRef<() => void>(null);
  // Kept in a ref because a change needs no new render.
  const openedAt = useRef(0);
  const leaving = useLeavingLayer({
    ref,
    onCloseAutoFocus(event) {
      // The caller goes first, then keepMovedFocus. If either prevents the event, the focus stays
      // where they left it.
      onCloseAutoFocus?.(event);
      keepMovedFocus(event);
      if (event.defaultPrevented) return;
      // Stops the kit from placing the focus itself, which would compete with the return to the
      // opener. Without an opener nothing is focused here.
      event.preventDefault();
      giveFocusBack.current?.();
    },
  });
  return (
    <span data-slot="dialog-portal" style={boxless}>
      <Kit.Portal>
        {showOverlay && (
          <Kit.Overlay
            data-slot="dialog-overlay"
            // A click on it may be asked about, and then the focus is wanted where it was.
            onMouseDown={(event) => event.preventDefault()}
            // Only an open one takes clicks.
            style={{ pointerEvents: undefined }}
            className="overlay-motion fixed inset-0 z-modal bg-overlay/half"
          />
        )}
        <Kit.Content
          data-slot="dialog-content"
          data-testid={testId || undefined}
          onInteractOutside={(event) => {
            // Who opens a dialog with a double click doesn't mean to close it again.
            if (event.detail.originalEvent.timeStamp < openedAt.current + DOUBLE_CLICK_MS)
              return event.preventDefault();
            // A toast lies above the dialog: using it is no click beside the dialog.
            if (event.target instanceof Element && event.target.closest('[data-sonner-toaster]'))
              event.preventDefault();
            // Within the double-click time the caller isn't told at all. After a click on a toast
            // it still is, with the event already prevented.
            onInteractOutside?.(event);
          }}
          onOpenAutoFocus={(event) => {
            // The same clock as an event's timeStamp, so the two can be compared: opened at 1000,
            // an interaction at 1499 is ignored and one at 1500 counts.
            openedAt.current = performance.now();
            // The kit fires this event before it moves the focus, so the opener still has it. It
            // must be read before the caller's handler, which may focus something else.
            const opener = findOpener();
            giveFocusBack.current = opener && rememberFocusPlace(opener);
            onOpenAutoFocus?.(event);
          }}
          {...leaving}
          className={mergeClasses(
            `layer-motion fixed inset-0 z-modal m-auto grid h-fit max-h-dialog-viewport w-dialog-viewport max-w-dialog
             gap-panel overflow-y-auto rounded-lg border border-border-subtle bg-background p-section shadow-lg
             outline-none has-data-[slot=dialog-footer]:scroll-pb-dialog-footer`,
            className,
          )}
          {...rest}
        >
          {children}
          {showCloseButton && (
            <Kit.Close
              data-slot="dialog-close"
              aria-label={formatMessage(closeLabelKey)}
              className="absolute top-panel right-panel rounded-xs after:absolute after:-inset-stack text-muted-foreground opacity-emphasis outline-none transition-opacity hover:bg-accent hover:text-accent-foreground hover:opacity-opaque focus-visible:bg-accent focus-visible:text-accent-foreground focus-visible:opacity-opaque disabled:pointer-events-none"
            >
              <X aria-hidden className="size-icon-sm" />
            </Kit.Close>
          )}
        </Kit.Content>
      </Kit.Portal>
    </span>
  );
}

interface DialogPartProps {
  className?: string;
  children?: ReactNode;
}

export function DialogHeader({ className, children }: DialogPartProps) {
  return (
    <div
      data-slot="dialog-header"
      className={mergeClasses('flex flex-col gap-item-gap text-center sm:text-left', className)}
    >
      {children}
    </div>
  );
}

/**
 * The close button is off by default here, as DialogContent already shows one in the corner.
 */
interface DialogFooterProps extends ComponentProps<'div'> {
  showCloseButton?: boolean;
  /** Why it couldn't be saved: above the buttons, wherever the form is scrolled to. */
  error?: ReactNode;
}

/** Stays in sight at the dialog's end while what stands above it scrolls. */
export function DialogFooter({
  showCloseButton = false,
  error,
  className,
  children,
  ...rest
}: DialogFooterProps) {
  const formatMessage = useMessages();
  // The negative margins cancel the panel's section padding, and the footer's own padding restores
  // it, so its background covers the full width and scrolled text doesn't show beside it.
  // DialogContent looks for this data-slot to add scroll padding, which keeps a focused field from
  // ending up beneath the footer.
  return (
    <div
      data-slot="dialog-footer"
      className={mergeClasses(
        `-bottom-section -mx-section -mt-panel -mb-section sticky flex flex-wrap justify-end gap-item-gap bg-background
         px-section pt-panel pb-section`,
        className,
      )}
      {...rest}
    >
      {error && (
        <div className="w-full">
          <StayingMessages>
            <ErrorLine>{error}</ErrorLine>
          </StayingMessages>
        </div>
      )}
      {children}
      {showCloseButton && (
        <Kit.Close data-slot="dialog-close" asChild>
          <Button variant="outline">{formatMessage('common.close')}</Button>
        </Kit.Close>
      )}
    </div>
  );
}

interface DialogTitleProps extends ComponentProps<'h2'> {
  /** The heading level. */
  level?: 1 | 2 | 3 | 4 | 5 | 6;
}

export function DialogTitle({ level = 2, className, ...rest }: DialogTitleProps) {
  // Level 3 gives h3; the level changes the tag, not the text size.
  const Heading = `h${level}` as const;
  // With asChild the kit puts its id on this heading, by which the panel is labelled. A ref in
  // rest replaces the one from Dialog.
  return (
    <Kit.Title asChild>
      <Heading
        ref={use(TitleRef)}
        data-slot="dialog-title"
        className={mergeClasses('font-semibold text-lg leading-none', className)}
        {...rest}
      />
    </Kit.Title>
  );
}

/**
 * The kit links this text to the panel as its accessible description.
 */
export function DialogDescription({ className, children }: DialogPartProps) {
  return (
    <Kit.Description
      data-slot="dialog-description"
      className={mergeClasses('text-muted-foreground text-sm', className)}
    >
      {children}
    </Kit.Description>
  );
}
