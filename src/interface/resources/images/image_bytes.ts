/*
 * Copies or downloads the image of a preview. Both ways read its bytes through readResourceBlob;
 * copying turns them into PNG first, a download keeps their format.
 */
import { readResourceBlob } from '../../data/resource_operations';
import { saveBlob } from '../save_blob';
import type { ImagePreviewEntry } from '../view_contexts';

const readBytes = ({
  src,
  projectId,
  path,
  attachmentId,
  sessionId,
  turnId,
  spaceId,
}: ImagePreviewEntry): Promise<Blob> =>
  readResourceBlob({ src, projectId, path, attachmentId, sessionId, turnId, spaceId });

/**
 * A drawing becomes pixels at its natural size; a PNG is passed on untouched.
 */
async function toPng(picture: Blob): Promise<Blob> {
  if (picture.type === 'image/png') return picture;
  const image = new Image();
  image.src = URL.createObjectURL(picture);
  try {
    await image.decode();
    const canvas = new OffscreenCanvas(image.naturalWidth, image.naturalHeight);
    canvas.getContext('2d')?.drawImage(image, 0, 0);
    // Without options, convertToBlob writes PNG.
    return await canvas.convertToBlob();
  } finally {
    URL.revokeObjectURL(image.src);
  }
}

/** The clipboard takes pictures as PNG alone. */
export const copyImage = (entry: ImagePreviewEntry): Promise<void> =>
  navigator.clipboard.write([new ClipboardItem({ 'image/png': readBytes(entry).then(toPng) })]);

export async function downloadImage(entry: ImagePreviewEntry): Promise<void> {
  // An empty name gives way to 'image' too.
  saveBlob(await readBytes(entry), entry.fileName || 'image');
}
