import { UNKNOWN_MEDIA_TYPE } from '../../../shared/unknown_media_type';
import type { FilePart } from '../../messages/records/chat_message';
import { imageMimeTypeFor } from '../../resources/image_files';
import type { ResourceQuote } from '../../resources/resource_quote';

const IMAGE_NAME = /\.(?:png|jpe?g|gif|webp|svg|bmp|ico|avif)$/i;

/** The type that a part declares, unless it says nothing. */
export const declaredTypeOf = ({ mimeType }: FilePart): string | undefined =>
  mimeType && mimeType !== UNKNOWN_MEDIA_TYPE ? mimeType : undefined;

/** Whether a file of a message is shown as a picture. */
export function isImageLikePart(part: FilePart): boolean {
  if (part.type === 'image') return true;
  const type = declaredTypeOf(part)?.split(';')[0]?.trim().toLowerCase();
  return type ? type.startsWith('image/') : IMAGE_NAME.test(part.name?.trim() ?? '');
}

/** The address of a picture that came with the message itself. */
export function inlineImageOf(part: FilePart): string | undefined {
  const data = part.imageData?.trim();
  if (!data || /^(?:data|blob|https?):/.test(data)) return data || undefined;
  return `data:${imageMimeTypeFor(part.name?.trim() ?? '', declaredTypeOf(part))};base64,${data}`;
}

/** A file, as the composer takes it up. */
export function quoteAttachment(part: FilePart, name: string): ResourceQuote {
  const mimeType = declaredTypeOf(part);
  const { attachmentId } = part;
  const kind = (['video', 'audio'] as const).find((media) => mimeType?.startsWith(`${media}/`)) ?? 'file';
  return { kind, name, ...(mimeType && { mimeType }), ...(attachmentId && { attachmentId }) };
}
