/*
 * Asks the user to confirm before the conversation's context is cleared. Whether it is open is
 * read from the shared context state, so whoever sets that flag opens it. Confirming runs the
 * clear action, which lowers the flag itself, and closing lowers it without clearing.
 */
import { useStore } from '@nanostores/react';
import { ConfirmDialog } from '../../design/confirm_dialog';
import { useMessages } from '../../texts/message_formatter';
import type { ContextActions } from './context_actions';

interface ClearContextDialogProps {
  actions: ContextActions;
  /**
   * Replaces the general confirmation question. That one is shown when this is left out.
   */
  question?: string;
  /** Names what else is lost. */
  warning?: string;
  /** Has the user write on. */
  writeOn(): void;
}

export function ClearContextDialog({ actions, question, warning, writeOn }: ClearContextDialogProps) {
  const t = useMessages();
  const { isConfirmingClear } = useStore(actions.state);
  return (
    <ConfirmDialog
      open={isConfirmingClear}
      title={t('chat.contextClear')}
      question={question ?? t('chat.contextClearConfirm')}
      action={t('chat.contextClear')}
      testids={{ dialog: 'context-clear-confirm-dialog', confirm: 'context-clear-confirm-button' }}
      onConfirm={actions.clear}
      onClose={() => actions.change({ isConfirmingClear: false })}
      onCloseAutoFocus={(event) => {
        // Stops the default focus move on closing, which would otherwise compete with the focus
        // that writeOn sets.
        event.preventDefault();
        writeOn();
      }}
    >
      {warning && <p className="text-sm leading-relaxed">{warning}</p>}
    </ConfirmDialog>
  );
}
