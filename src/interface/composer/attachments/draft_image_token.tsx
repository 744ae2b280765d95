import { Image as ImageIcon } from 'lucide-react';
import { useRef } from 'react';
import { useAttachmentImage } from '../../resources/attachment_image';
import { useGalleryImage } from '../../resources/images/use_gallery_image';
import { useComposerTexts } from '../composer_texts';
import type { DraftAttachmentPart } from '../draft/draft_parts';
import { AttachmentRemoveButton, attachmentChipClass } from './attachment_chip_parts';

interface DraftImageTokenProps {
  part: DraftAttachmentPart;
  index?: number;
  sessionId?: string | null;
  onRemove?(): void;
}

/** An image among the text of a draft. */
export function DraftImageToken({ part, index = 0, sessionId, onRemove }: DraftImageTokenProps) {
  const texts = useComposerTexts();
  const button = useRef<HTMLButtonElement>(null);
  const { attachmentId, name } = part;
  const { src, onError } = useAttachmentImage({ ...part, sessionId });
  const openPreview = useGalleryImage(
    { id: `composer-image-${attachmentId}`, src, alt: name, caption: name, fileName: name, attachmentId },
    button,
  );
  return (
    <span
      data-testid={`composer-image-token-${attachmentId}`}
      data-attachment-id={attachmentId}
      data-part-index={index}
      className={attachmentChipClass}
    >
      <button
        ref={button}
        type="button"
        aria-label={`${texts.previewImage} ${name}`}
        data-testid={`composer-image-preview-${attachmentId}`}
        // The caret stays where it is.
        onMouseDown={(event) => event.preventDefault()}
        onClick={() => openPreview?.()}
        className="flex min-w-none items-center gap-stack rounded-sm outline-none focus-visible:ring-2 focus-visible:ring-ring"
      >
        {src ? (
          <img
            src={src}
            alt=""
            draggable={false}
            onError={onError}
            className="size-icon-md shrink-0 rounded-xs object-cover"
          />
        ) : (
          <ImageIcon aria-hidden className="mx-micro size-icon-sm shrink-0 text-muted-foreground" />
        )}
        <span className="max-w-preset truncate">{name}</span>
      </button>
      {onRemove && (
        <AttachmentRemoveButton
          attachmentId={attachmentId}
          label={`${texts.removeImage} ${name}`}
          onRemove={onRemove}
        />
      )}
    </span>
  );
}
