import { useStore } from '@nanostores/react';
import { Button } from '../../design/button';
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '../../design/dialog';
import { useMessages } from '../../texts/message_formatter';
import type { ContextActions } from './context_actions';

export function ClearContextDialog({ actions }: { actions: ContextActions }) {
  const t = useMessages();
  const { isConfirmingClear } = useStore(actions.state);
  const setOpen = (isOpen: boolean) => actions.change({ isConfirmingClear: isOpen });
  return (
    <Dialog open={isConfirmingClear} onOpenChange={setOpen}>
      <DialogContent role="alertdialog" showCloseButton={false} testid="context-clear-confirm-dialog">
        <DialogHeader>
          <DialogTitle>{t('chat.contextClear')}</DialogTitle>
          <DialogDescription>{t('chat.contextClearConfirm')}</DialogDescription>
        </DialogHeader>
        <DialogFooter>
          <Button variant="outline" type="button" onClick={() => setOpen(false)}>
            {t('common.cancel')}
          </Button>
          <Button
            variant="destructive"
            type="button"
            testid="context-clear-confirm-button"
            onClick={actions.clear}
          >
            {t('chat.contextClear')}
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  );
}
