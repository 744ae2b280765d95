/*
 * Edits the name and duty of one expert, or makes a new one, in a form dialog. Both texts live in
 * the store of unsaved texts under keys made from the expert's id, while the state of saving and
 * the error live here. A save passes the resulting experts to `onSaved` and then closes; a failure
 * keeps the dialog and its texts for another attempt.
 */
import { type FormEvent, useState } from 'react';
import type { Expert } from '../../../shared/api/space_settings';
import { LongTextarea } from '../../composer/draft/long_textarea';
import { saveExpert } from '../../data/space_settings_operations';
import { Button } from '../../design/button';
import {
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '../../design/dialog';
import { FormDialog } from '../../design/form_dialog';
import { FormField, FormStack } from '../../design/form_field';
import { Input } from '../../design/input';
import { formatErrorMessage } from '../../design/notify';
import { useUnsavedText } from '../../stores/unsaved_texts';
import { useMessages } from '../../texts/message_formatter';
import { useCapabilityTexts } from '../capability_texts';

interface ExpertDialogProps {
  /** None makes a new one. */
  expertId: string | null;
  /**
   * Left out for a new expert, whose fields then start empty.
   */
  expert?: Expert;
  /**
   * Gets the whole record of experts that the save resolves to, not only the one that was changed.
   */
  onSaved(experts: Record<string, Expert>): void;
  onClose(): void;
}

export function ExpertDialog({ expertId, expert, onSaved, onClose }: ExpertDialogProps) {
  const t = useMessages();
  const texts = useCapabilityTexts();
  // A second attempt writes the same expert, not another one.
  const [id] = useState(() => expertId ?? crypto.randomUUID());
  // The expert as it was when the dialog opened. The prop may change underneath, but the check for
  // unsaved text and the save both need the state that the user started from.
  const [opened] = useState(expert);
  // Built from `expertId` and not from `id`: a new expert gets another random id at each opening,
  // and a text kept under it would never be found again. All new experts share "expert:new".
  const draftName = `expert:${expertId ?? 'new'}`;
  const [name, setName] = useUnsavedText(`${draftName}:name`, expert?.name ?? '');
  const [duty, setDuty] = useUnsavedText(`${draftName}:duty`, expert?.duty ?? '');
  /** The daemon may have it already. */
  const [isKnown, setKnown] = useState(expertId !== null);
  const [isSaving, setSaving] = useState(false);
  const [error, setError] = useState<string | null>(null);

  // Sets both texts back before leaving, to the opened ones or to empty ones for a new expert, so
  // that discarded typing doesn't remain under the draft keys.
  function close() {
    setName(opened?.name ?? '');
    setDuty(opened?.duty ?? '');
    onClose();
  }
  async function save(event: FormEvent) {
    event.preventDefault();
    // Drops a second submit while the first is still under way.
    if (isSaving) return;
    setSaving(true);
    setError(null);
    try {
      // The experts are handed over before the dialog closes. `opened` goes along so that the save
      // knows which state the changes were made on.
      onSaved(await saveExpert(id, { name, duty }, opened));
      close();
    } catch (failure) {
      setError(formatErrorMessage(failure));
      // A failed call may still have reached its goal, so from here on the title speaks of
      // editing, even for an expert that began as new.
      setKnown(true);
      // Reset only after a failure. After a success the dialog goes away, and until then the
      // buttons stay disabled.
      setSaving(false);
    }
  }
  return (
    <FormDialog
      hasKeptText={name !== (opened?.name ?? '') || duty !== (opened?.duty ?? '')}
      isSaving={isSaving}
      onClose={close}
    >
      <DialogContent>
        <form onSubmit={save} className="flex flex-col gap-panel">
          <DialogHeader>
            <DialogTitle>{isKnown ? texts.editExpert : texts.createExpert}</DialogTitle>
            <DialogDescription>{texts.expertDialogHint}</DialogDescription>
          </DialogHeader>
          <FormStack>
            <FormField label={texts.expertName} isRequired>
              <Input
                required
                id="expert-name"
                testid="expert-name"
                disabled={isSaving}
                value={name}
                onValueChange={setName}
              />
            </FormField>
            <FormField label={texts.expertDuty}>
              <LongTextarea
                aria-label={texts.expertDuty}
                id="expert-duty"
                testid="expert-duty"
                rows={5}
                className="min-h-editor-sm"
                disabled={isSaving}
                value={duty}
                onValueChange={setDuty}
              />
            </FormField>
          </FormStack>
          {error && (
            <p role="alert" className="select-text text-destructive-text text-sm">
              {error}
            </p>
          )}
          <DialogFooter>
            <Button variant="outline" disabled={isSaving} onClick={close}>
              {t('common.cancel')}
            </Button>
            <Button type="submit" testid="expert-save" disabled={isSaving || name.trim() === ''}>
              {isSaving ? texts.saving : t('common.save')}
            </Button>
          </DialogFooter>
        </form>
      </DialogContent>
    </FormDialog>
  );
}
