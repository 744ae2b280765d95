/*
 * Declares the calls that bring files into a session, from a dialog, the clipboard, known paths or
 * raw bytes, and those that list, read and delete them.
 */
import type {
  AttachmentReadResult,
  AttachmentUploadResult,
  ChooseAttachmentsInput,
  DeleteAttachmentInput,
  ListProjectFilesInput,
  ReadAttachmentInput,
  UploadAttachmentBytesInput,
  UploadAttachmentsInput,
} from '../attachment_records';
import { byDaemon, request } from './table_entry';

/**
 * Each upload answers an `AttachmentUploadResult`, which can hold stored files and `errors` side
 * by side, so callers have to look at both. Without a `sessionId` the result may also name a
 * session created on the way, which later calls need. A clipboard upload sends no image data, only
 * its target. `readAttachment` tells of a failure with `ok: false` and a code.
 */
export const fileBridge = {
  chooseAndUploadAttachments: request<ChooseAttachmentsInput, AttachmentUploadResult>(
    'desktop:choose-and-upload-attachments',
    'own',
  ),
  /** The paths of the files that the user chooses, for `uploadAttachments`. */
  chooseAttachments: request<void, string[]>('desktop:choose-attachments', 'own'),
  uploadAttachments: request<UploadAttachmentsInput, AttachmentUploadResult>(
    'desktop:upload-attachments',
    'own',
  ),
  uploadClipboardImages: request<ChooseAttachmentsInput, AttachmentUploadResult>(
    'desktop:upload-clipboard-images',
    'own',
  ),
  uploadAttachmentBytes: request<UploadAttachmentBytesInput, AttachmentUploadResult>(
    'desktop:upload-attachment-bytes',
    'own',
  ),
  deleteAttachment: byDaemon(request<DeleteAttachmentInput, boolean>('desktop:delete-attachment', 'own')),
  listProjectFiles: byDaemon(request<ListProjectFilesInput, string[]>('desktop:list-project-files', 'reads')),
  readAttachment: request<ReadAttachmentInput, AttachmentReadResult>('desktop:attachment-read', 'reads'),
};
