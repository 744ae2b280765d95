/*
 * Shows a question with a cancel and a destructive button. The caller owns the state: a
 * Confirmation opens the dialog, null closes it, and onClose has to set it back to null. The texts
 * and the deed travel in one object, so they can't get out of step.
 */
import { Button } from '../design/button';
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '../design/dialog';
import { useMessages } from '../texts/message_formatter';

export interface Confirmation {
  /** Also what the button says. */
  action: string;
  question: string;
  confirm(): void;
}

/** Asks before something that can't be undone. */
export function ConfirmDialog({ asked, onClose }: { asked: Confirmation | null; onClose(): void }) {
  const t = useMessages();
  return (
    <Dialog open={asked !== null} onOpenChange={onClose}>
      {asked && (
        <DialogContent role="alertdialog" showCloseButton={false} testid="confirm-dialog">
          <DialogHeader>
            <DialogTitle>{asked.action}</DialogTitle>
            <DialogDescription>{asked.question}</DialogDescription>
          </DialogHeader>
          <DialogFooter>
            <Button variant="outline" type="button" onClick={onClose}>
              {t('common.cancel')}
            </Button>
            <Button
              variant="destructive"
              type="button"
              testid="confirm-button"
              onClick={() => {
                // Nothing is awaited: the dialog closes right after the call, so confirm must
                // report a later failure itself.
                asked.confirm();
                onClose();
              }}
            >
              {asked.action}
            </Button>
          </DialogFooter>
        </DialogContent>
      )}
    </Dialog>
  );
}
