/*
 * Shows a picture of a message as a figure that opens in the gallery and can be quoted. The source
 * is either an attachment, known by its id, or data that came with the message; one hook turns
 * both into `src`, which the image, the gallery and the quote share. A part with neither renders
 * nothing.
 */
import { Image, ImageOff } from 'lucide-react';
import { useMemo, useRef } from 'react';
import { readResourceBlob } from '../../data/resource_operations';
import type { FilePart } from '../../messages/records/chat_message';
import { useAttachmentImage } from '../../resources/attachment_image';
import { imageMimeTypeFor } from '../../resources/image_files';
import { sizeDrawing } from '../../resources/images/drawing_size';
import { useGalleryImage } from '../../resources/images/use_gallery_image';
import type { ResourceQuote } from '../../resources/resource_quote';
import { formatBytes } from '../../texts/formats';
import { useMessages } from '../../texts/message_formatter';
import { declaredTypeOf, inlineImageOf } from './attachment_part';
import { QuoteButton } from './quote_button';
import '../../rich_content/resources/resources.css';
import './attachment_image.css';

interface AttachmentImageProps {
  part: FilePart;
  sessionId?: string | null;
}

/** A picture that the user attached or the model made. */
export function AttachmentImage({ part, sessionId }: AttachmentImageProps) {
  const translate = useMessages();
  const trigger = useRef<HTMLButtonElement>(null);
  const { attachmentId = '' } = part;
  // Remembered per part, as building a data address copies the whole encoded picture.
  const inlineSrc = useMemo(() => inlineImageOf(part), [part]);
  // Handed to the hook as a flag, because hooks must run on every render, even when there is no
  // picture.
  const hasPicture = Boolean(attachmentId || inlineSrc);
  const { src, isLoading, onError } = useAttachmentImage(
    { attachmentId, previewUrl: inlineSrc, sessionId },
    hasPicture,
  );
  const name = part.name?.trim() ?? '';
  const untitled = part.type === 'image' ? 'chat.modelOutputImage' : 'chat.attachmentUntitled';
  // Without a name, `alt` falls back on a translated label, while the caption prefers the declared
  // type, such as 'image/png', and then the word 'image'.
  const alt = name || translate(untitled);
  const caption = name || declaredTypeOf(part) || 'image';
  const openPreview = useGalleryImage(
    {
      id: `user-att:${attachmentId || part.id}`,
      src,
      alt,
      caption,
      fileName: name || undefined,
      attachmentId: attachmentId || undefined,
      sessionId: sessionId ?? undefined,
    },
    trigger,
  );
  // May not move up: all hooks have to be called before this return.
  if (!hasPicture) return null;

  const size = formatBytes(part.size);
  const mimeType = imageMimeTypeFor(name, declaredTypeOf(part));
  // Each source is added only if it exists: the address once there is a `src`, the id and the
  // loader only for an attachment.
  const makeQuote = (): ResourceQuote => ({
    kind: 'image',
    name: name || caption,
    mimeType,
    ...(src && { blobUrl: src }),
    ...(attachmentId && {
      attachmentId,
      // Reads the file only when it is called, so making the quote costs no request.
      loadBlob: async () => {
        const blob = await readResourceBlob({ attachmentId, sessionId: sessionId ?? undefined });
        // A blob of unknown type has an empty `type`; the type worked out from the name and the
        // declaration then takes over.
        return { blob, mimeType: blob.type || mimeType };
      },
    }),
  });
  // A picture still loading pulses; one that ended without a source gets the crossed-out icon.
  const Placeholder = isLoading ? Image : ImageOff;
  return (
    <figure className="resource-figure">
      <button
        ref={trigger}
        type="button"
        data-testid="resource-image-trigger"
        aria-label={`${translate('chat.resourceEnlarge')} ${alt}`}
        onClick={openPreview}
      >
        {src ? (
          <img src={src} alt={alt} loading="lazy" onLoad={sizeDrawing} onError={onError} />
        ) : (
          <span className="message-image-missing">
            <Placeholder
              aria-hidden
              className={isLoading ? 'animate-pulse motion-reduce:animate-none' : ''}
            />
            {caption}
          </span>
        )}
      </button>
      <figcaption className="resource-bar">
        <Image aria-hidden />
        <span>{caption}</span>
        {size && <small>{size}</small>}
        <QuoteButton testId="attachment-image-quote-btn" name={alt} makeQuote={makeQuote} />
      </figcaption>
    </figure>
  );
}
