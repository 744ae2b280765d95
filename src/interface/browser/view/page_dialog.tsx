import { type RefObject, useLayoutEffect, useRef, useState } from 'react';
import type { BrowserViewDialog } from '../../../shared/api/browser_view';
import { Button } from '../../design/button';
import { isEditableTarget } from '../../design/editable_target';
import { Input } from '../../design/input';
import { useReadingTime } from '../../design/reading_time';
import { keepToastsBelow } from '../../design/toasts_place';
import { showName } from '../../texts/visible_controls';
import { useViewTexts } from './view_texts';

interface PageDialogProps {
  dialog: BrowserViewDialog;
  /** Has the focus while the user writes into the page. */
  pageField: RefObject<HTMLElement | null>;
  onAnswer(isAccepted: boolean, text: string): void;
}

/** The text of a dialog and the names of its buttons; a page's own questions bring their text. */
function useWording({ type, message }: BrowserViewDialog) {
  const texts = useViewTexts();
  switch (type) {
    case 'beforeunload':
      return { message: texts.leaveQuestion, accept: texts.leave, refuse: texts.stay };
    case 'download':
      return {
        message: `${texts.filesQuestion}\n${showName(message)}`,
        accept: texts.allow,
        refuse: texts.refuse,
      };
    case 'resend':
      return { message: texts.resendQuestion, accept: texts.resend, refuse: texts.cancel };
    default:
      return { message, accept: texts.confirm, refuse: texts.cancel };
  }
}

/**
 * Gives the question the focus where the page had it, and gives it back in the end. Whoever writes elsewhere goes on
 * there, also after an answer by mouse. A page that is being left may have lost the focus to the button that leads away.
 */
function useFocusOfPage(type: BrowserViewDialog['type'], pageField: PageDialogProps['pageField']) {
  const message = useRef<HTMLParagraphElement>(null);
  useLayoutEffect(() => {
    const page = pageField.current;
    const question = message.current?.closest('form');
    const focused = document.activeElement;
    let writtenIn: HTMLElement | null = null;
    const noteWriting = ({ relatedTarget }: FocusEvent) => {
      if (relatedTarget instanceof HTMLElement && !question?.contains(relatedTarget))
        writtenIn = isEditableTarget(relatedTarget) ? relatedTarget : null;
    };
    question?.addEventListener('focusin', noteWriting);
    if (focused === page || (/^(beforeunload|resend)$/.test(type) && !isEditableTarget(focused)))
      question?.querySelector<HTMLElement>('[data-first]')?.focus({ preventScroll: true });
    return () => {
      question?.removeEventListener('focusin', noteWriting);
      if (question?.contains(document.activeElement)) (writtenIn ?? page)?.focus({ preventScroll: true });
    };
  }, [type, pageField]);
  return message;
}

/** A message or question on which a page waits. The rest of the window stays usable. */
export function PageDialog({ dialog, pageField, onAnswer }: PageDialogProps) {
  const texts = useViewTexts();
  const wording = useWording(dialog);
  const [text, setText] = useState(dialog.defaultText);
  const message = useFocusOfPage(dialog.type, pageField);
  const { isReadable, isHasty, area } = useReadingTime();
  const answer = (isAccepted: boolean) => {
    if (isReadable) onAnswer(isAccepted, isAccepted ? text : '');
  };
  // A page may ask while the user writes: no key that is on its way may allow or lose anything.
  const isRefusalSafer = ['download', 'beforeunload', 'resend'].includes(dialog.type);
  const buttonProps = {
    size: 'sm',
    'aria-disabled': !isReadable,
    className: 'aria-disabled:opacity-half',
  } as const;
  return (
    <form
      ref={keepToastsBelow}
      aria-label={texts.pageAsks}
      className="absolute inset-x-0 top-0 mx-auto flex w-fit max-w-md flex-col gap-panel rounded-b-lg border border-border bg-card p-section shadow-lg"
      onKeyDown={(event) => {
        if (event.key !== 'Escape' || event.nativeEvent.isComposing) return;
        event.preventDefault();
        event.stopPropagation();
        answer(false);
      }}
      onSubmit={(event) => {
        event.preventDefault();
        answer(true);
      }}
    >
      <p className="break-all text-muted-foreground text-xs">{showName(dialog.site)}</p>
      <p ref={message} className="max-h-48 overflow-auto whitespace-pre-wrap break-words text-sm">
        {wording.message}
      </p>
      {dialog.type === 'prompt' && (
        <Input
          data-first
          aria-label={dialog.message}
          value={text}
          onValueChange={setText}
          onFocus={(event) => event.currentTarget.select()}
        />
      )}
      <div className="flex justify-end gap-item-gap" {...area}>
        {dialog.type !== 'alert' && (
          <Button
            {...buttonProps}
            variant="outline"
            data-first={isRefusalSafer || undefined}
            onClick={(event) => isHasty(event) || answer(false)}
          >
            {wording.refuse}
          </Button>
        )}
        <Button
          {...buttonProps}
          type="submit"
          data-first={!isRefusalSafer || undefined}
          onClick={(event) => isHasty(event) && event.preventDefault()}
        >
          {wording.accept}
        </Button>
      </div>
    </form>
  );
}
