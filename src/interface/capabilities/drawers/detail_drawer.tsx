/*
 * Frames the details of one entry as a dialog with a header, a scrolling body and an optional
 * footer, and supplies the error line and buttons that such a footer needs. DetailDrawer holds no
 * open state: it is open for as long as its owner renders it, and closing only calls onClose. The
 * owner can thus ask a question first and keep the drawer. SaveButtons likewise just shows the
 * saving state and error that it is given and reports the clicks.
 */
import { X } from 'lucide-react';
import type { ReactNode } from 'react';
import { Button } from '../../design/button';
import { Dialog, DialogContent, DialogDescription } from '../../design/dialog';
import { IconButton } from '../../design/icon_button';
import { useCapabilityTexts } from '../capability_texts';

interface DetailDrawerProps {
  /** Told to assistive technology. */
  name: string;
  header: ReactNode;
  /** Beside the closing button. */
  aside?: ReactNode;
  /**
   * Stays in view below the body, which alone scrolls; without it no bordered strip is drawn.
   */
  footer?: ReactNode;
  onClose(): void;
  children: ReactNode;
}

/** A sheet at the window's right edge, over the list that it belongs to. */
export function DetailDrawer({ name, header, aside, footer, onClose, children }: DetailDrawerProps) {
  const texts = useCapabilityTexts();
  return (
    <Dialog open onOpenChange={onClose}>
      <DialogContent
        showCloseButton={false}
        testid="capability-detail-drawer"
        // The first control would show its tooltip at once.
        onOpenAutoFocus={(event) => {
          event.preventDefault();
          // With the default focus stopped, the sheet itself takes it, so that keyboard and screen
          // reader still start inside the dialog.
          if (event.target instanceof HTMLElement) event.target.focus();
        }}
        onEscapeKeyDown={(event) => {
          // There it ends the editing of the name, not of the whole.
          if (event.target instanceof Element && event.target.closest('[data-keeps-escape]')) {
            // A prevented Escape doesn't close the dialog. The marked element counts as well as
            // anything within it, since closest starts at the target.
            event.preventDefault();
          }
        }}
        className="[--layer-from:32px_0] inset-y-item-gap right-item-gap left-auto m-0 flex h-auto max-h-none w-role-drawer max-w-dialog-viewport flex-col gap-none overflow-hidden rounded-xl p-none"
      >
        <DialogDescription className="sr-only">{name}</DialogDescription>
        <header className="flex items-start gap-card-gap border-border-subtle border-b px-panel py-card-compact">
          <div className="flex min-w-none flex-1 items-center gap-card-gap">{header}</div>
          <div className="flex shrink-0 items-center gap-item-gap">
            {aside}
            <IconButton
              variant="ghost"
              size="icon-sm"
              testid="btn-close-detail-header"
              tip={texts.close}
              onClick={onClose}
            >
              <X aria-hidden />
            </IconButton>
          </div>
        </header>
        <div className="flex min-h-none flex-1 flex-col gap-section-gap overflow-y-auto px-panel py-panel">
          {children}
        </div>
        {footer && (
          <footer className="flex flex-col gap-item-gap border-border-subtle border-t px-panel py-card-gap">
            {footer}
          </footer>
        )}
      </DialogContent>
    </Dialog>
  );
}

interface SaveButtonsProps {
  saveLabel: string;
  isSaving: boolean;
  /**
   * Null or an empty text leaves the alert out.
   */
  error: string | null;
  /** At the left. */
  aside?: ReactNode;
  cancelLabel: string;
  onSave(): void;
  onCancel(): void;
}

/**
 * Returns a fragment, so the alert and the row of buttons become items of the footer's column and
 * take its spacing. While isSaving is set, the save button is disabled against a second click and
 * shows the saving text; the cancel button stays usable.
 */
export function SaveButtons({
  saveLabel,
  isSaving,
  error,
  aside,
  cancelLabel,
  onSave,
  onCancel,
}: SaveButtonsProps) {
  const texts = useCapabilityTexts();
  return (
    <>
      {error && (
        <p
          role="alert"
          data-testid="provider-detail-save-error"
          className="select-text break-words text-destructive-text text-sm"
        >
          {error}
        </p>
      )}
      <div className="flex flex-wrap items-center justify-end gap-item-gap">
        {aside && <span className="mr-auto">{aside}</span>}
        <Button variant="outline" testid="btn-close-detail" onClick={onCancel}>
          <span data-testid="btn-cancel-detail-config">{cancelLabel}</span>
        </Button>
        <Button testid="btn-save-detail-config" disabled={isSaving} onClick={onSave}>
          {isSaving ? texts.saving : saveLabel}
        </Button>
      </div>
    </>
  );
}
