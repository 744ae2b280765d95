import { useState } from 'react';
import type { BrowserViewDialog } from '../../../shared/api/browser_view';
import { Button } from '../../design/button';
import { Input } from '../../design/input';
import { keepToastsBelow } from '../../design/toasts_place';
import { useViewTexts } from './view_texts';

interface PageDialogProps {
  dialog: BrowserViewDialog;
  onAnswer(isAccepted: boolean, text: string): void;
}

/** What is said and what can be answered; a page's own questions bring their text. */
function useWording({ type, message }: BrowserViewDialog) {
  const texts = useViewTexts();
  switch (type) {
    case 'beforeunload':
      return { message: texts.leaveQuestion, accept: texts.leave, refuse: texts.stay };
    case 'download':
      return { message: `${texts.filesQuestion}\n${message}`, accept: texts.allow, refuse: texts.refuse };
    default:
      return { message, accept: texts.confirm, refuse: texts.cancel };
  }
}

/** What a page says or asks before it goes on. The rest of the window stays usable. */
export function PageDialog({ dialog, onAnswer }: PageDialogProps) {
  const texts = useViewTexts();
  const wording = useWording(dialog);
  const [text, setText] = useState(dialog.defaultText);
  // A page may ask while the user writes: no key that is on its way may allow or lose anything.
  const isRefusalSafer = dialog.type === 'download' || dialog.type === 'beforeunload';
  return (
    <form
      ref={keepToastsBelow}
      aria-label={texts.pageAsks}
      className="absolute inset-x-0 top-0 mx-auto flex w-fit max-w-md flex-col gap-panel rounded-b-lg border border-border bg-card p-section shadow-lg"
      onKeyDown={(event) => {
        if (event.key !== 'Escape' || event.nativeEvent.isComposing) return;
        event.preventDefault();
        event.stopPropagation();
        onAnswer(false, '');
      }}
      onSubmit={(event) => {
        event.preventDefault();
        onAnswer(true, text);
      }}
    >
      {dialog.site && <p className="break-all text-muted-foreground text-xs">{dialog.site}</p>}
      <p className="max-h-48 overflow-auto whitespace-pre-wrap break-words text-sm">{wording.message}</p>
      {dialog.type === 'prompt' && (
        <Input
          autoFocus
          aria-label={dialog.message}
          value={text}
          onValueChange={setText}
          onFocus={(event) => event.currentTarget.select()}
        />
      )}
      <div className="flex justify-end gap-item-gap">
        {dialog.type !== 'alert' && (
          <Button variant="outline" size="sm" autoFocus={isRefusalSafer} onClick={() => onAnswer(false, '')}>
            {wording.refuse}
          </Button>
        )}
        <Button type="submit" size="sm" autoFocus={!isRefusalSafer && dialog.type !== 'prompt'}>
          {wording.accept}
        </Button>
      </div>
    </form>
  );
}
