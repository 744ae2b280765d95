import { request } from './table_entry';

export const fileBridge = {
  chooseAndUploadAttachments: request<unknown, unknown>('desktop:choose-and-upload-attachments'),
  uploadAttachments: request<unknown, unknown>('desktop:upload-attachments'),
  uploadClipboardImages: request<unknown, unknown>('desktop:upload-clipboard-images'),
  uploadAttachmentBytes: request<unknown, unknown>('desktop:upload-attachment-bytes'),
  deleteAttachment: request<unknown, unknown>('desktop:delete-attachment'),
  listProjectFiles: request<unknown, unknown>('desktop:list-project-files'),
  readAttachment: request<unknown, unknown>('desktop:attachment-read'),
};
