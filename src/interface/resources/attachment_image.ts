import { useEffect, useState } from 'react';
import { holdResource } from './hold_resource';
import { acquireAttachment } from './resource_blob_cache';

interface AttachmentSource {
  attachmentId: string;
  /** A picture that the page holds itself. */
  previewUrl?: string;
  sessionId?: string | null;
}

export interface AttachmentImage {
  src: string | null;
  isLoading: boolean;
  /** The page could not show the source. */
  onError(): void;
}

/** The picture of an attachment: in the page already, or else read from the daemon. */
export function useAttachmentImage(
  { attachmentId, previewUrl, sessionId }: AttachmentSource,
  isImage = true,
): AttachmentImage {
  // A preview is released when its attachment leaves the draft, and undo can bring the attachment back.
  const [brokenUrl, setBrokenUrl] = useState<string | null>(null);
  const [read, setRead] = useState<{ attachmentId: string; src: string | null } | null>(null);
  const preview = previewUrl && previewUrl !== brokenUrl ? previewUrl : null;
  const isRead = isImage && !preview;

  useEffect(() => {
    if (!isRead) return;
    return holdResource(
      acquireAttachment(attachmentId, sessionId),
      ({ blobUrl }) => setRead({ attachmentId, src: blobUrl }),
      () => setRead({ attachmentId, src: null }),
    );
  }, [attachmentId, sessionId, isRead]);

  const known = read?.attachmentId === attachmentId ? read : null;
  return {
    src: isImage ? (preview ?? known?.src ?? null) : null,
    isLoading: isRead && !known,
    onError: () => (preview ? setBrokenUrl(preview) : setRead({ attachmentId, src: null })),
  };
}
