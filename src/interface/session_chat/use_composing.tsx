import { useStore } from '@nanostores/react';
import type { ChatComposerProps } from '../composer/chat_composer_props';
import { composerDraftText, isAttachmentDraftPart } from '../composer/draft/draft_parts';
import type { Composing } from './composing';

/** The draft for the composer that edits it, and whether there is anything to send. */
export function useComposing({ draft, uploads, isBusy, focusCount }: Composing) {
  const draftParts = useStore(draft.parts);
  const value = composerDraftText(draftParts);
  const canSend =
    !useStore(isBusy) && (value.trim() !== '' || draftParts.some((part) => isAttachmentDraftPart(part)));
  const fields = {
    draftParts,
    value,
    focusCount: useStore(focusCount),
    onDraftPartsChange(parts) {
      uploads.clearError();
      draft.setParts(parts);
    },
    onAttachFiles: uploads.choose,
    onPasteImages: uploads.paste,
    onFilesDrop: uploads.drop,
    attachDisabled: useStore(uploads.state).isUploading,
  } satisfies Partial<ChatComposerProps>;
  return { fields, canSend };
}

/** Says above the composer why a file did not come into the draft. */
export function UploadError({ uploads, testId }: Pick<Composing, 'uploads'> & { testId: string }) {
  const { error } = useStore(uploads.state);
  if (!error) return null;
  return (
    <p role="alert" data-testid={testId} className="px-card-compact text-destructive-text text-xs">
      {error}
    </p>
  );
}
