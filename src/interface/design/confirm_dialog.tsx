import { type ComponentProps, type ReactNode, useState } from 'react';
import { useMessages } from '../texts/message_formatter';
import { Button } from './button';
import { Dialog, DialogContent, DialogDescription, DialogFooter, DialogHeader, DialogTitle } from './dialog';
import { ErrorLine } from './message_lines';
import { useReadingTime } from './reading_time';

interface ConfirmDialogProps extends Pick<ComponentProps<typeof DialogContent>, 'onCloseAutoFocus'> {
  open?: boolean;
  title: string;
  question: string;
  /** The name of the button that does it. */
  action: string;
  /** The name of the other button, where "Cancel" could mean either. */
  dismissal?: string;
  /** Whether it comes up by itself, maybe in the middle of something else. */
  isUncalled?: boolean;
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
  isUncalled = false,
  isDestructive = true,
  isBusy = false,
  error,
  testids,
  children,
  onConfirm,
  onClose,
  onCloseAutoFocus,
}: ConfirmDialogProps) {
  // The next question may come while the last one still fades.
  const [last, setLast] = useState({ open, questions: 0 });
  if (last.open !== open) setLast({ open, questions: last.questions + (open ? 1 : 0) });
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
        <Answers
          key={last.questions}
          {...{ action, dismissal, isUncalled, isDestructive, isBusy, testids, onConfirm, onClose }}
        />
      </DialogContent>
    </Dialog>
  );
}

type AnswersProps = Pick<
  ConfirmDialogProps,
  'action' | 'dismissal' | 'isUncalled' | 'isDestructive' | 'isBusy' | 'testids' | 'onConfirm' | 'onClose'
>;

/** Comes and goes with each question. */
function Answers({
  action,
  dismissal,
  isUncalled,
  isDestructive,
  isBusy,
  testids,
  onConfirm,
  onClose,
}: AnswersProps) {
  const t = useMessages();
  const { isReadable, isHasty, area } = useReadingTime(!isUncalled);
  const isDisabled = isBusy || !isReadable;
  return (
    <DialogFooter {...(isUncalled && area)}>
      <Button variant="outline" testid={testids.cancel} disabled={isDisabled} onClick={onClose}>
        {dismissal ?? t('common.cancel')}
      </Button>
      <Button
        variant={isDestructive ? 'destructive' : 'default'}
        testid={testids.confirm}
        disabled={isDisabled}
        aria-busy={isBusy}
        onClick={(event) => isHasty(event) || onConfirm()}
      >
        {action}
      </Button>
    </DialogFooter>
  );
}
