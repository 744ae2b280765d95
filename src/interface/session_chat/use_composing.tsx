import { useStore } from '@nanostores/react';
import { explainRefusal } from '../composer/attachments/refused_files';
import type { ChatComposerProps } from '../composer/chat_composer_props';
import { useComposerTexts } from '../composer/composer_texts';
import type { Composing } from './composing';

/** What a composer takes of its screen's, and whether there is anything to send. */
export function useComposing({ draft, uploads, canSend }: Composing) {
  const fields = {
    draft: draft.editor,
    onAttachFiles: uploads.choose,
    onPasteImages: uploads.paste,
    onFilesDrop: uploads.drop,
    attachDisabled: useStore(uploads.state).isUploading,
  } satisfies Partial<ChatComposerProps>;
  return { fields, canSend: useStore(canSend) };
}

/** Says above the composer which files did not come into the draft, and why. */
export function UploadError({ uploads, testId }: Pick<Composing, 'uploads'> & { testId: string }) {
  const { refused } = useStore(uploads.state);
  const texts = useComposerTexts();
  if (refused.length === 0) return null;
  return (
    <ul role="alert" data-testid={testId} className="px-card-compact text-destructive-text text-xs">
      {refused.map((file, index) => (
        <li key={index}>{explainRefusal(file, texts)}</li>
      ))}
    </ul>
  );
}
