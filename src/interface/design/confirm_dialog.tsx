import type { ComponentProps, ReactNode } from 'react';
import { useMessages } from '../texts/message_formatter';
import { Button } from './button';
import { Dialog, DialogContent, DialogDescription, DialogFooter, DialogHeader, DialogTitle } from './dialog';
import { ErrorLine } from './message_lines';
import { isRepeatedClick } from './repeated_click';

interface ConfirmDialogProps extends Pick<ComponentProps<typeof DialogContent>, 'onCloseAutoFocus'> {
  open?: boolean;
  title: string;
  question: string;
  /** What the button says that does it. */
  action: string;
  /** What the other button says, where "Cancel" could mean either. */
  dismissal?: string;
  /** Whether it can't be undone. */
  isDestructive?: boolean;
  /** While it is being done the dialog can't be left. */
  isBusy?: boolean;
  error?: string;
  testids: { dialog: string; confirm: string; cancel?: string; error?: string };
  /** More about what will happen. */
  children?: ReactNode;
  onConfirm(): void;
  onClose(): void;
}

/** Asks before something that matters. */
export function ConfirmDialog({
  open = true,
  title,
  question,
  action,
  dismissal,
  isDestructive = true,
  isBusy = false,
  error,
  testids,
  children,
  onConfirm,
  onClose,
  onCloseAutoFocus,
}: ConfirmDialogProps) {
  const t = useMessages();
  return (
    <Dialog open={open} onOpenChange={() => isBusy || onClose()}>
      <DialogContent
        role="alertdialog"
        showCloseButton={false}
        testid={testids.dialog}
        onCloseAutoFocus={onCloseAutoFocus}
      >
        <DialogHeader>
          <DialogTitle className="break-words leading-snug">{title}</DialogTitle>
          <DialogDescription className="leading-relaxed">{question}</DialogDescription>
        </DialogHeader>
        {children}
        {error && <ErrorLine testid={testids.error}>{error}</ErrorLine>}
        <DialogFooter>
          <Button variant="outline" testid={testids.cancel} disabled={isBusy} onClick={onClose}>
            {dismissal ?? t('common.cancel')}
          </Button>
          <Button
            variant={isDestructive ? 'destructive' : 'default'}
            testid={testids.confirm}
            disabled={isBusy}
            aria-busy={isBusy}
            onClick={(event) => isRepeatedClick(event) || onConfirm()}
          >
            {action}
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  );
}
