import type { LucideIcon } from 'lucide-react';
import { type FormEvent, type ReactNode, useState } from 'react';
import { Button } from '../design/button';
import { DialogContent, DialogDescription, DialogFooter, DialogHeader, DialogTitle } from '../design/dialog';
import { FormStack } from '../design/form_field';
import { ErrorLine } from '../design/message_lines';
import { useMessages } from '../texts/message_formatter';

interface DialogFormProps {
  title: string;
  icon: LucideIcon;
  isComplete: boolean;
  /** Answers why it failed, null when it went well; until then the dialog stays with everything entered. */
  onSave(): Promise<string | null>;
  onClose(): void;
  /** The beginning of the buttons' test ids. */
  name: string;
  testid: string;
  children: ReactNode;
}

/** A form between a heading and the buttons that end it; only the form scrolls. */
export function DialogForm({
  title,
  icon: Icon,
  isComplete,
  onSave,
  onClose,
  name,
  testid,
  children,
}: DialogFormProps) {
  const t = useMessages();
  const [isSaving, setSaving] = useState(false);
  const [failure, setFailure] = useState<string | null>(null);

  async function save(event: FormEvent) {
    event.preventDefault();
    if (isSaving || !isComplete) return;
    setSaving(true);
    setFailure(null);
    const reason = await onSave();
    setSaving(false);
    setFailure(reason);
    if (reason === null) onClose();
  }
  return (
    <DialogContent testid={testid} className="overflow-hidden p-none">
      <form onSubmit={save} className="flex max-h-dialog-viewport min-h-none flex-col">
        <DialogHeader className="border-border-subtle border-b px-section py-panel">
          <DialogTitle className="flex items-center gap-item-gap text-base">
            <Icon aria-hidden className="size-icon-sm text-muted-foreground" />
            {title}
          </DialogTitle>
          <DialogDescription className="sr-only">{title}</DialogDescription>
        </DialogHeader>
        {/* Each key would lay a long text out twice, with a scrollbar beside the form and without. */}
        <div className="has-[[role=textbox]]:scrollbar-gutter-stable min-h-none flex-1 overflow-y-auto px-section py-form">
          <FormStack>{children}</FormStack>
        </div>
        {failure && <ErrorLine className="mx-section mb-card-gap">{failure}</ErrorLine>}
        <DialogFooter className="static m-none border-border-subtle border-t py-card-gap">
          <Button variant="outline" testid={`${name}-cancel-button`} disabled={isSaving} onClick={onClose}>
            {t('common.cancel')}
          </Button>
          <Button type="submit" testid={`${name}-submit-button`} disabled={isSaving || !isComplete}>
            {t('common.save')}
          </Button>
        </DialogFooter>
      </form>
    </DialogContent>
  );
}
