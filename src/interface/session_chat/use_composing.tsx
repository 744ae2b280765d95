/*
 * Links the screen's draft and uploads to React: one hook turns them into composer properties, and
 * one component lists the files that were left out. Both read live stores, so a change in the
 * uploads renders them again.
 */
import { useStore } from '@nanostores/react';
import { AttachmentRemoveButton } from '../composer/attachments/attachment_chip_parts';
import { explainRefusal } from '../composer/attachments/refused_files';
import type { ChatComposerProps } from '../composer/chat_composer_props';
import { useComposerTexts } from '../composer/composer_texts';
import { useMessages } from '../texts/message_formatter';
import type { Composing } from './composing';

/** The composer's properties that come from the screen's draft and uploads, and whether there is anything to send. */
export function useComposing({ draft, uploads, canSend }: Composing) {
  // `satisfies` checks the names and types against the composer's properties, yet lets the caller
  // see exactly these five fields as present.
  const fields = {
    draft: draft.editor,
    onAttachFiles: uploads.choose,
    onPasteImages: uploads.paste,
    onFilesDrop: uploads.drop,
    attachDisabled: useStore(uploads.isUploading),
  } satisfies Partial<ChatComposerProps>;
  return { fields, canSend: useStore(canSend) };
}

/** Says above the composer which files did not come into the draft, and why. */
export function UploadError({ uploads, testId }: Pick<Composing, 'uploads'> & { testId: string }) {
  // All three hooks have to stay above the early return for an empty list, as React needs the same
  // hooks in the same order in each render.
  const missing = useStore(uploads.missing);
  const texts = useComposerTexts();
  const t = useMessages();
  if (missing.length === 0) return null;
  return (
    <ul role="alert" data-testid={testId} className="px-card-compact text-destructive-text text-xs">
      {missing.map((file, index) => (
        <li key={index} className="flex items-center gap-1">
          <span className="wrap-anywhere">{explainRefusal(file, texts)}</span>
          <AttachmentRemoveButton
            attachmentId={file.name}
            label={[t('common.delete'), file.name].join(' ').trim()}
            onRemove={() => uploads.forgetMissing(file.place, file)}
          />
        </li>
      ))}
    </ul>
  );
}
