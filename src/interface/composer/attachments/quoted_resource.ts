import { uploadAttachmentBytes } from '../../data/attachment_operations';
import { readResourceBlob } from '../../data/resource_operations';
import { notify, toastError } from '../../design/notify';
import { createObjectUrlSafe, imageMimeTypeFor } from '../../resources/image_files';
import {
  resourceToDraftParts as placeQuote,
  type QuoteContext,
  type ResourceQuote,
} from '../../resources/resource_quote';
import { getComposerTexts } from '../composer_texts';
import type { DraftAttachmentPart, DraftPart } from '../draft/draft_parts';
import { explainRefusal } from './refused_files';

const DEFAULT_NAME = 'image.png';
/** Attachments of a conversation that has no session yet. */
const DEFAULT_SESSION = 'principal';

interface LoadedBytes {
  blob: Blob;
  mimeType?: string;
}

/** Tries every place that may have the bytes; one that fails or has none leaves it to the next. */
async function loadBytes(resource: ResourceQuote, context: QuoteContext): Promise<LoadedBytes | null> {
  const { blob, blobUrl, attachmentId, path, mimeType } = resource;
  const projectId = context.projectId?.trim();
  const sessionId = context.sessionId?.trim() || DEFAULT_SESSION;
  const fetchShown = async (address: string) => {
    const answer = await fetch(address);
    return answer.ok ? { blob: await answer.blob(), mimeType } : null;
  };
  const read = async (source: Parameters<typeof readResourceBlob>[0]) => {
    const bytes = await readResourceBlob({ ...source, sessionId });
    return { blob: bytes, mimeType: bytes.type || mimeType };
  };
  const sources: (() => Promise<LoadedBytes | null | undefined>)[] = [
    async () => blob && { blob, mimeType },
    async () => resource.loadBlob?.(),
    async () => (blobUrl ? fetchShown(blobUrl) : null),
    async () => {
      if (attachmentId) return read({ attachmentId });
      const fileProjectId = context.fileProjectId ?? projectId;
      return path && fileProjectId ? read({ projectId: fileProjectId, path }) : null;
    },
  ];
  for (const source of sources) {
    const loaded = await source().catch(() => null);
    if (loaded?.blob) return loaded;
  }
  return null;
}

/** A quoted image as an attachment of the draft: its own, or its bytes uploaded. Null when neither can be had. */
async function imageDraftPartFromResource(
  resource: ResourceQuote,
  context: QuoteContext,
): Promise<DraftAttachmentPart | null> {
  const name = resource.name.trim() || DEFAULT_NAME;
  const loaded = await loadBytes(resource, context);
  const mimeType = imageMimeTypeFor(name, loaded?.mimeType ?? resource.mimeType);
  const makePart = (attachment: Pick<DraftAttachmentPart, 'attachmentId'> & Partial<DraftAttachmentPart>) => {
    const previewUrl = loaded && createObjectUrlSafe(loaded.blob);
    const { sessionId } = context;
    return {
      type: 'image' as const,
      name,
      mimeType,
      ...attachment,
      ...(sessionId && { sessionId }),
      ...(previewUrl && { previewUrl }),
    };
  };
  if (resource.attachmentId) return makePart({ attachmentId: resource.attachmentId });

  const projectId = context.projectId?.trim();
  if (!loaded || !projectId) return null;
  try {
    const { attachments, errors = [] } = await uploadAttachmentBytes({
      projectId,
      sessionId: context.sessionId,
      fileName: name,
      mimeType,
      bytes: await loaded.blob.arrayBuffer(),
    });
    for (const refused of errors) notify.error(explainRefusal(refused, getComposerTexts()));
    const [uploaded] = attachments;
    if (!uploaded?.attachmentId) return null;
    const { attachmentId, sizeBytes } = uploaded;
    return makePart({
      attachmentId,
      name: uploaded.name || name,
      mimeType: uploaded.mimeType || mimeType,
      ...(Number.isFinite(sizeBytes) && sizeBytes >= 0 && { sizeBytes }),
    });
  } catch (error) {
    toastError(error);
    return null;
  }
}

/** The parts that a quoted resource adds to the draft. The caller releases the previews once they have left it. */
export const resourceToDraftParts = (resource: ResourceQuote, context: QuoteContext): Promise<DraftPart[]> =>
  placeQuote(resource, context, imageDraftPartFromResource);
