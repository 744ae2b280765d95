/*
 * Draws an attachment of a draft as a small chip with a thumbnail or icon, name, size and type. A
 * click opens the picture in the surrounding gallery if there is one to open, and otherwise a
 * dialog with the details and what can be previewed. The chip loads the picture once and hands it
 * to the dialog, while the dialog reads the text of text files itself. Whatever is acquired for
 * reading text is released right after, and a failed read ends as an empty preview.
 */
import { FileText, Image as ImageIcon, ImageOff } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { Badge } from '../../design/badge';
import { Dialog, DialogContent, DialogDescription, DialogHeader, DialogTitle } from '../../design/dialog';
import { type AttachmentImage, useAttachmentImage } from '../../resources/attachment_image';
import { isImageAttachment, isTextAttachment } from '../../resources/attachment_kind';
import { readFileText } from '../../resources/file_text';
import { useGalleryImage } from '../../resources/images/use_gallery_image';
import { acquireAttachment, releaseResource } from '../../resources/resource_blob_cache';
import { AsWritten } from '../../rich_content/as_written';
import { formatBytes } from '../../texts/formats';
import { useMessages } from '../../texts/message_formatter';
import { useComposerTexts } from '../composer_texts';
import type { DraftAttachmentPart } from '../draft/draft_parts';
import { AttachmentRemoveButton, attachmentChipClass } from './attachment_chip_parts';

/**
 * The text is read in full before the resource is released, so callers get a plain string and have
 * nothing to give back.
 */
async function readAttachmentText(attachmentId: string, sessionId?: string | null): Promise<string> {
  // This stands before the try because a failed acquisition leaves nothing to release.
  const resource = await acquireAttachment(attachmentId, sessionId);
  try {
    // The await matters: without it the resource would be released while its blob is still being
    // read.
    return resource.blob ? await readFileText(resource.blob) : '';
  } finally {
    releaseResource(resource);
  }
}

interface PreviewProps {
  attachment: DraftAttachmentPart;
  /**
   * Comes from the chip, so thumbnail and dialog share one source. An error reported by either
   * picture reaches the same handler.
   */
  image: AttachmentImage;
  sessionId?: string | null;
}

function AttachmentPreview({ attachment, image, sessionId }: PreviewProps) {
  const texts = useComposerTexts();
  const { attachmentId, name, mimeType } = attachment;
  // Null means still to be read, and an empty string means there is nothing to show. Files that
  // aren't text start as empty, so they skip both the read and the loading line.
  const [text, setText] = useState<string | null>(isTextAttachment(attachment) ? null : '');
  // For the part "kind" and the attachment "7" this gives "draft-attachment-preview-kind-7".
  const testId = (part: string) => `draft-attachment-preview-${part}-${attachmentId}`;

  // The effect depends on this flag and not on the text, as all it needs to know is whether a read
  // is still due.
  const isRead = text !== null;
  useEffect(() => {
    if (isRead) return;
    let isGone = false;
    // A failure becomes an empty text. That ends the loading line and, if there is no picture
    // either, shows the note that there is no preview.
    readAttachmentText(attachmentId, sessionId)
      .catch(() => '')
      .then((content) => {
        // An answer that comes after the dialog has gone, or after another attachment or session
        // was asked for, must not be taken for the current text.
        if (!isGone) setText(content);
      });
    return () => {
      isGone = true;
    };
  }, [attachmentId, sessionId, isRead]);

  return (
    <DialogContent data-testid={`draft-attachment-preview-${attachmentId}`} className="max-w-settings">
      <DialogHeader>
        <DialogTitle className="flex items-center gap-item-gap pr-section">
          <Badge data-testid={testId('kind')}>{texts.file}</Badge>
          <span className="truncate">{name}</span>
        </DialogTitle>
        <DialogDescription className="sr-only">{texts.attachmentDetails}</DialogDescription>
        <p data-testid={testId('metadata')} className="text-muted-foreground text-xs">
          {[mimeType, formatBytes(attachment.sizeBytes)].filter(Boolean).join(' · ')}
        </p>
      </DialogHeader>
      {image.src && (
        <img
          data-testid={testId('image')}
          src={image.src}
          alt={name}
          onError={image.onError}
          className="mx-auto max-h-media-preview-max rounded-md object-contain"
        />
      )}
      {text === null && (
        <p role="status" data-testid={testId('loading')} className="text-muted-foreground text-sm">
          {texts.readingPreview}
        </p>
      )}
      {text?.trim() && (
        <pre
          data-testid={testId('text')}
          // biome-ignore lint/a11y/noNoninteractiveTabindex: a long text is scrolled by keyboard
          tabIndex={0}
          className="max-h-media-preview-max overflow-auto whitespace-pre-wrap break-words rounded-md bg-code-background p-card-compact font-mono text-xs"
        >
          <AsWritten text={text} />
        </pre>
      )}
      {text !== null && !text.trim() && !image.src && (
        <p data-testid={testId('empty')} className="text-muted-foreground text-sm">
          {texts.noPreview}
        </p>
      )}
    </DialogContent>
  );
}

interface DraftAttachmentChipProps {
  attachment: DraftAttachmentPart;
  /**
   * Passed on to both the picture and the text, so that they are looked up for the same session.
   */
  sessionId?: string | null;
  /**
   * Without it the chip has no remove button.
   */
  onRemove?(attachmentId: string): void;
}

/** A file among the text of a draft. */
export function DraftAttachmentChip({ attachment, sessionId, onRemove }: DraftAttachmentChipProps) {
  const t = useMessages();
  const texts = useComposerTexts();
  // Used only when the gallery has nothing to open. A picture that the gallery can open leaves the
  // dialog closed.
  const [isOpen, setIsOpen] = useState(false);
  // Handed to the gallery as the element that its picture is opened from.
  const button = useRef<HTMLButtonElement>(null);
  const { attachmentId, name, mimeType, sizeBytes } = attachment;
  const isImage = isImageAttachment(attachment);
  // Called for other files too, because hooks must run in the same order on each drawing. The flag
  // tells it whether there is a picture to look for.
  const image = useAttachmentImage({ ...attachment, sessionId }, isImage);
  // Gives a function while the picture can be opened in the gallery. Otherwise the click falls
  // back to the dialog, as with a text file or a picture that failed to load.
  const openInGallery = useGalleryImage(
    {
      id: `draft-att:${attachmentId}`,
      src: image.src,
      alt: name,
      caption: name,
      fileName: name,
      attachmentId,
    },
    button,
  );
  // An empty result leaves the size out of the chip.
  const size = formatBytes(sizeBytes);
  // Stands in while there is no source. A text file gets the file icon, a picture on its way the
  // pulsing image icon, and a picture that couldn't be had the crossed-out one.
  const Placeholder = !isImage ? FileText : image.isLoading ? ImageIcon : ImageOff;
  return (
    <span
      data-testid={`draft-attachment-${attachmentId}`}
      data-attachment-id={attachmentId}
      className={attachmentChipClass}
    >
      <button
        ref={button}
        type="button"
        aria-label={`${texts.file}: ${name}`}
        data-testid={`draft-attachment-preview-trigger-${attachmentId}`}
        onMouseDown={(event) => event.preventDefault()}
        onClick={() => (openInGallery ? openInGallery() : setIsOpen(true))}
        className="flex min-w-none items-center gap-stack rounded-sm pl-micro outline-none focus-visible:ring-2 focus-visible:ring-ring"
      >
        {image.src ? (
          <img
            data-testid={`draft-attachment-thumb-${attachmentId}`}
            src={image.src}
            alt=""
            draggable={false}
            onError={image.onError}
            className="size-icon-md shrink-0 rounded-xs object-cover"
          />
        ) : (
          <Placeholder
            aria-hidden
            data-testid={`draft-attachment-thumb-placeholder-${attachmentId}`}
            className={`size-icon-xs shrink-0 text-muted-foreground ${image.isLoading ? 'animate-pulse' : ''}`}
          />
        )}
        <span
          data-testid={`draft-attachment-kind-${attachmentId}`}
          data-kind="file"
          className="text-2xs text-muted-foreground"
        >
          {texts.file}
        </span>
        <span className="max-w-preset truncate">{name}</span>
      </button>
      {size && (
        <span
          data-testid={`draft-attachment-size-${attachmentId}`}
          className="whitespace-nowrap text-2xs text-muted-foreground tabular-nums"
        >
          {size}
        </span>
      )}
      <span
        data-testid={`draft-attachment-mime-${attachmentId}`}
        className="max-w-preset truncate text-2xs text-muted-foreground"
      >
        {mimeType}
      </span>
      {onRemove && (
        <AttachmentRemoveButton
          attachmentId={attachmentId}
          label={`${t('common.delete')} ${name}`}
          onRemove={() => onRemove(attachmentId)}
        />
      )}
      <Dialog open={isOpen} onOpenChange={setIsOpen}>
        <AttachmentPreview attachment={attachment} image={image} sessionId={sessionId} />
      </Dialog>
    </span>
  );
}
