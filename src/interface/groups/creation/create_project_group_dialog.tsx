import { useStore } from '@nanostores/react';
import { FolderOpen } from 'lucide-react';
import { useLayoutEffect, useRef, useState } from 'react';
import type { TeamCreateInput } from '../../../shared/api/team_records';
import { LongTextarea } from '../../composer/draft/long_textarea';
import { chooseProjectDirectory, isDirectory } from '../../data/project_operations';
import { Button } from '../../design/button';
import {
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '../../design/dialog';
import { handFocusTo } from '../../design/focus_handover';
import { FormDialog } from '../../design/form_dialog';
import { FormField, FormStack } from '../../design/form_field';
import { Input } from '../../design/input';
import { fieldKeys } from '../field_keys';
import { useCreationTexts } from './creation_texts';
import { createGroupForm, MAX_GROUP_TITLE_LENGTH } from './group_form';

interface CreateGroupDialogProps {
  open: boolean;
  onOpenChange(isOpen: boolean): void;
  /** Rejects with what the dialog then shows. */
  onCreate(input: Pick<TeamCreateInput, 'title' | 'description' | 'assetFolder'>): Promise<void>;
}

interface GroupFormProps extends Pick<CreateGroupDialogProps, 'onCreate'> {
  form: ReturnType<typeof createGroupForm>;
  onClose(): void;
}

function GroupForm({ form, onCreate, onClose }: GroupFormProps) {
  const texts = useCreationTexts();
  const { title, description, assetFolder, error, isFolderWrong, isSubmitting } = useStore(form.state);
  const submit = async () => {
    if (await form.submit(onCreate)) onClose();
  };
  return (
    <>
      <DialogHeader>
        <DialogTitle>{texts.title}</DialogTitle>
        <DialogDescription>{texts.hint}</DialogDescription>
      </DialogHeader>
      <FormStack>
        <FormField isRequired label={texts.name}>
          <Input
            required
            testid="workflow-title-input"
            autoComplete="off"
            maxLength={MAX_GROUP_TITLE_LENGTH}
            placeholder={texts.namePlaceholder}
            disabled={isSubmitting}
            value={title}
            onValueChange={form.setTitle}
            onKeyDown={fieldKeys({ onEnter: submit })}
          />
        </FormField>
        <FormField isRequired label={texts.folder}>
          <span className="flex gap-item-gap">
            <Input
              required
              testid="workflow-asset-folder-input"
              aria-label={texts.folder}
              aria-invalid={isFolderWrong}
              autoComplete="off"
              spellCheck={false}
              placeholder={texts.folderPlaceholder}
              disabled={isSubmitting}
              value={assetFolder}
              onValueChange={form.setAssetFolder}
              onKeyDown={fieldKeys({ onEnter: submit })}
            />
            <Button
              variant="outline"
              testid="workflow-asset-folder-pick"
              aria-label={texts.pickFolderLabel}
              disabled={isSubmitting}
              onClick={form.pickFolder}
            >
              <FolderOpen aria-hidden />
              {texts.pickFolder}
            </Button>
          </span>
        </FormField>
        <FormField label={texts.duties}>
          <LongTextarea
            aria-label={texts.dutiesLabel}
            rows={3}
            placeholder={texts.dutiesPlaceholder}
            disabled={isSubmitting}
            value={description}
            onValueChange={form.setDescription}
          />
        </FormField>
      </FormStack>
      <DialogFooter error={error && <span data-testid="workflow-create-error">{error}</span>}>
        <Button variant="outline" disabled={isSubmitting} onClick={onClose}>
          {texts.cancel}
        </Button>
        <Button
          testid="workflow-create-submit"
          disabled={isSubmitting || !form.isComplete()}
          onClick={submit}
        >
          {isSubmitting ? texts.creating : texts.create}
        </Button>
      </DialogFooter>
    </>
  );
}

/** Asks for a new project group; each opening starts with an empty form. */
export function CreateProjectGroupDialog({ open, onOpenChange, onCreate }: CreateGroupDialogProps) {
  const [form] = useState(() => createGroupForm({ chooseProjectDirectory, isDirectory }));
  const { isSubmitting } = useStore(form.state);
  const isCreated = useRef(false);
  useLayoutEffect(() => {
    if (!open) return;
    form.reset();
    isCreated.current = false;
  }, [open, form]);
  const close = () => {
    if (!form.state.get().isSubmitting) onOpenChange(false);
  };
  return (
    <FormDialog open={open} isSaving={isSubmitting} onClose={close}>
      <DialogContent
        onCloseAutoFocus={(event) => {
          if (!isCreated.current) return;
          event.preventDefault();
          handFocusTo('group-manage-members');
        }}
      >
        <GroupForm
          form={form}
          onCreate={async (input) => {
            const team = await onCreate(input);
            isCreated.current = true;
            return team;
          }}
          onClose={close}
        />
      </DialogContent>
    </FormDialog>
  );
}
