import { type FormEvent, type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import { Dialog } from './dialog';
import { FormEdits } from './form_edits';
import { useLeaveQuestion } from './leave_question';
import { useSlowSaveNotice } from './saving';

interface FormDialogProps {
  open?: boolean;
  /** While it is being saved the dialog stays, to tell how that went; another one might be closed in its place. */
  isSaving?: boolean;
  /** For texts that outlive the page: whether there is any, perhaps from before. Only closing takes it away. */
  hasKeptText?: boolean;
  onClose(): void;
  children: ReactNode;
}

/** A dialog to write in: whatever would close it asks before that takes away what was typed or chosen. */
export function FormDialog({
  open = true,
  isSaving = false,
  hasKeptText,
  onClose,
  children,
}: FormDialogProps) {
  useSlowSaveNotice(isSaving);
  const title = useRef<HTMLHeadingElement>(null);
  // The form keeps its name while it is out of sight with its page.
  const [noteTitle] = useState(() => (heading: HTMLHeadingElement | null) => {
    if (heading) title.current = heading;
  });
  const isEdited = useRef(false);
  const [noteEdit] = useState(() => () => {
    isEdited.current = true;
  });
  useLayoutEffect(() => {
    if (!open) isEdited.current = false;
  }, [open]);
  const { requestLeave, question } = useLeaveQuestion({
    getName: () => title.current?.textContent ?? '',
    hasChanges: () => hasKeptText ?? isEdited.current,
    isKept: hasKeptText !== undefined,
    isSaving: () => isSaving,
    leave: onClose,
  });
  return (
    <Dialog
      open={open}
      onOpenChange={() => isSaving || requestLeave()}
      titleRef={noteTitle}
      onInput={({ target }: FormEvent) => {
        if (target instanceof Element && target.matches('textarea, input:not([type="search"])')) noteEdit();
      }}
    >
      <FormEdits value={noteEdit}>{children}</FormEdits>
      {question}
    </Dialog>
  );
}
