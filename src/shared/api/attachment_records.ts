export interface AttachmentMetadata {
  attachmentId: string;
  name: string;
  mimeType: string;
  sizeBytes: number;
  contentHash: string;
  createdAtUnixMs: number;
}

export interface CreatedSessionSummary {
  sessionId: string;
  projectId: string;
  title: string | null;
  updatedAtUnixMs: number;
}

export interface AttachmentUploadResult {
  /** The user closed the open dialog without a choice. */
  canceled: boolean;
  /** The session that this upload had to create; absent after a cancelled dialog. */
  createdSession?: CreatedSessionSummary | null;
  attachments: AttachmentMetadata[];
  /** One record for each file that was not stored; absent when all were. */
  errors?: RefusedAttachment[];
}

export interface RefusedAttachment {
  name: string;
  message: string;
  /** `PAYLOAD_TOO_LARGE`, or the name that the system or the daemon has for the failure. */
  code?: string;
}

export type AttachmentReadErrorCode =
  'INVALID_ARGUMENT' | 'FORBIDDEN' | 'PAYLOAD_TOO_LARGE' | 'READ_FAILED' | 'NOT_FOUND';

export type AttachmentReadResult =
  | { ok: true; mime: string; bytes: Uint8Array<ArrayBuffer> }
  | { ok: false; errorCode: AttachmentReadErrorCode; message: string };

interface UploadTarget {
  projectId: string;
  /** Without one, a session of the project is created first. */
  sessionId?: string | null;
}

export type ChooseAttachmentsInput = UploadTarget;
export type UploadAttachmentsInput = UploadTarget & { filePaths: string[] };
export type UploadAttachmentBytesInput = UploadTarget & {
  fileName?: string | null;
  mimeType?: string | null;
  bytes: ArrayBuffer | ArrayBufferView;
};

export interface DeleteAttachmentInput {
  projectId: string;
  sessionId: string;
  attachmentId: string;
}

export interface ListProjectFilesInput {
  projectId: string;
  subpath?: string | null;
  query?: string | null;
}

export interface ReadAttachmentInput {
  attachmentId: string;
  sessionId?: string | null;
}
