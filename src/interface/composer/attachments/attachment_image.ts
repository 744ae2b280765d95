import { type RefObject, useEffect, useState } from 'react';
import { type ImagePreviewEntry, useImagePreviewContext } from '../../conversation/resources/view_contexts';
import { acquireAttachment, type CachedResource, releaseResource } from '../../stores/resource_blob_cache';
import type { DraftAttachmentPart } from '../draft/draft_parts';

export interface AttachmentImage {
  src: string | null;
  isLoading: boolean;
  /** The page could not show the source. */
  onError(): void;
}

/** Where the picture of an attachment is: in the page already, or else read from the daemon. */
export function useAttachmentImage(
  { attachmentId, previewUrl }: Pick<DraftAttachmentPart, 'attachmentId' | 'previewUrl'>,
  isImage = true,
): AttachmentImage {
  // A preview is released when its attachment leaves the draft, and undo can bring the attachment back.
  const [brokenUrl, setBrokenUrl] = useState<string | null>(null);
  const [read, setRead] = useState<{ attachmentId: string; src: string | null } | null>(null);
  const preview = previewUrl && previewUrl !== brokenUrl ? previewUrl : null;
  const isRead = isImage && !preview;

  useEffect(() => {
    if (!isRead) return;
    let isGone = false;
    let resource: CachedResource | null = null;
    acquireAttachment(attachmentId)
      .catch(() => null)
      .then((acquired) => {
        if (isGone) {
          releaseResource(acquired);
          return;
        }
        resource = acquired;
        setRead({ attachmentId, src: acquired?.blobUrl ?? null });
      });
    return () => {
      isGone = true;
      releaseResource(resource);
    };
  }, [attachmentId, isRead]);

  const known = read?.attachmentId === attachmentId ? read : null;
  return {
    src: isImage ? (preview ?? known?.src ?? null) : null,
    isLoading: isRead && !known,
    onError: () => (preview ? setBrokenUrl(preview) : setRead({ attachmentId, src: null })),
  };
}

/** Puts an image into the gallery around it. Answers what opens it there, or nothing where it can't be opened. */
export function useGalleryImage(
  { id, src, alt, attachmentId }: Omit<ImagePreviewEntry, 'src'> & { src: string | null },
  trigger: RefObject<HTMLElement | null>,
): (() => void) | null {
  const gallery = useImagePreviewContext();
  useEffect(() => {
    if (!gallery || !src) return;
    gallery.register({ id, src, alt, caption: alt, fileName: alt, attachmentId });
    return () => gallery.unregister(id);
  }, [gallery, id, src, alt, attachmentId]);
  return gallery && src ? () => gallery.open(id, trigger.current) : null;
}
