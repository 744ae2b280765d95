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

export const fileBridge = {
  chooseAndUploadAttachments: request<ChooseAttachmentsInput, AttachmentUploadResult>(
    'desktop:choose-and-upload-attachments',
  ),
  uploadAttachments: request<UploadAttachmentsInput, AttachmentUploadResult>('desktop:upload-attachments'),
  uploadClipboardImages: request<ChooseAttachmentsInput, AttachmentUploadResult>(
    'desktop:upload-clipboard-images',
  ),
  uploadAttachmentBytes: request<UploadAttachmentBytesInput, AttachmentUploadResult>(
    'desktop:upload-attachment-bytes',
  ),
  deleteAttachment: byDaemon(request<DeleteAttachmentInput, boolean>('desktop:delete-attachment')),
  listProjectFiles: byDaemon(request<ListProjectFilesInput, string[]>('desktop:list-project-files')),
  readAttachment: request<ReadAttachmentInput, AttachmentReadResult>('desktop:attachment-read'),
};
