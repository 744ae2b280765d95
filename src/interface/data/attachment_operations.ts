import { getBridge } from './bridge_access';
import { bridgeUnavailable, requestOperation } from './bridge_operation';

export const chooseAndUploadAttachments = requestOperation('chooseAndUploadAttachments', bridgeUnavailable);
export const chooseAttachments = requestOperation('chooseAttachments', bridgeUnavailable);
export const uploadAttachments = requestOperation('uploadAttachments', bridgeUnavailable);
export const uploadClipboardImages = requestOperation('uploadClipboardImages', bridgeUnavailable);
export const uploadAttachmentBytes = requestOperation('uploadAttachmentBytes', bridgeUnavailable);
export const deleteAttachment = requestOperation('deleteAttachment', bridgeUnavailable);

/** The path on disk of a file that was dropped on the window, if anybody knows it. */
export function getPathForDroppedFile(file: File): string | null {
  const isPath = (value: unknown): value is string => typeof value === 'string' && value.trim() !== '';
  try {
    const path = getBridge()?.getPathForFile?.(file);
    if (isPath(path)) return path;
  } catch {
    // The file may still know its path itself.
  }
  return 'path' in file && isPath(file.path) ? file.path : null;
}
