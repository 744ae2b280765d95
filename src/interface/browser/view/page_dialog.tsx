import { useState } from 'react';
import type { BrowserViewDialog } from '../../../shared/api/browser_view';
import { Button } from '../../design/button';
import { Input } from '../../design/input';
import { useViewTexts } from './view_texts';

interface PageDialogProps {
  dialog: BrowserViewDialog;
  onAnswer(isAccepted: boolean, text: string): void;
}

/** What a page says or asks before it goes on. The rest of the window stays usable. */
export function PageDialog({ dialog, onAnswer }: PageDialogProps) {
  const texts = useViewTexts();
  const [text, setText] = useState(dialog.defaultText);
  return (
    <form
      aria-label={texts.pageAsks}
      className="absolute inset-x-0 top-0 mx-auto flex w-fit max-w-md flex-col gap-panel rounded-b-lg border border-border bg-card p-section shadow-lg"
      onSubmit={(event) => {
        event.preventDefault();
        onAnswer(true, text);
      }}
    >
      {dialog.site && <p className="break-all text-muted-foreground text-xs">{dialog.site}</p>}
      <p className="max-h-48 overflow-auto whitespace-pre-wrap break-words text-sm">{dialog.message}</p>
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
          <Button type="button" variant="outline" size="sm" onClick={() => onAnswer(false, '')}>
            {texts.cancel}
          </Button>
        )}
        <Button type="submit" size="sm" autoFocus={dialog.type !== 'prompt'}>
          {texts.confirm}
        </Button>
      </div>
    </form>
  );
}
