import { type FormEvent, type ReactNode, useRef } from 'react';
import { Dialog } from './dialog';
import { useLeaveQuestion } from './leave_question';

interface FormDialogProps {
  open?: boolean;
  /** While it is being saved the dialog stays, to tell how that went; another one might be closed in its place. */
  isSaving?: boolean;
  onClose(): void;
  children: ReactNode;
}

/** A dialog to write in: Escape and a click beside it ask before they take away what was typed. */
export function FormDialog({ open = true, isSaving = false, onClose, children }: FormDialogProps) {
  const typedFields = useRef(new Set<Element>());
  // Fields that are gone, such as those of an earlier step, have nothing left to lose.
  const hasTyped = () => [...typedFields.current].some(({ isConnected }) => isConnected);
  const { requestLeave, question } = useLeaveQuestion(hasTyped, onClose);
  return (
    <Dialog
      open={open}
      onOpenChange={() => isSaving || requestLeave()}
      onInput={({ target }: FormEvent) => {
        if (target instanceof Element && target.matches('textarea, input:not([type="search"])'))
          typedFields.current.add(target);
      }}
    >
      {children}
      {question}
    </Dialog>
  );
}
