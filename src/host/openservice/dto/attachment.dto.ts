import { extname } from 'node:path';
import type { AttachmentMetadata } from '../../../shared/api/attachment_records';
import { parseRecord, recordOf } from '../../../shared/api/json_record';
import { UNKNOWN_MEDIA_TYPE } from '../../../shared/unknown_media_type';
import type { DaemonAnswer } from '../../call/daemon_http/daemon_request';

const MIME_TYPES: ReadonlyMap<string, string> = new Map([
  ['png', 'image/png'],
  ['jpg', 'image/jpeg'],
  ['jpeg', 'image/jpeg'],
  ['jfif', 'image/jpeg'],
  ['webp', 'image/webp'],
  ['gif', 'image/gif'],
  ['svg', 'image/svg+xml'],
  ['bmp', 'image/bmp'],
  ['ico', 'image/x-icon'],
  ['avif', 'image/avif'],
  ['pdf', 'application/pdf'],
  ['zip', 'application/zip'],
  ['txt', 'text/plain'],
  ['log', 'text/plain'],
  ['md', 'text/markdown'],
  ['csv', 'text/csv'],
  ['json', 'application/json'],
  ['yaml', 'application/yaml'],
  ['yml', 'application/yaml'],
  ['docx', 'application/vnd.openxmlformats-officedocument.wordprocessingml.document'],
  ['xlsx', 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet'],
  ['pptx', 'application/vnd.openxmlformats-officedocument.presentationml.presentation'],
]);

const COMMON_MIME_EXTENSIONS: ReadonlyMap<string, string> = new Map([
  ['image/png', '.png'],
  ['image/jpeg', '.jpg'],
  ['image/jpg', '.jpg'],
  ['image/webp', '.webp'],
  ['image/gif', '.gif'],
  ['image/bmp', '.bmp'],
  ['application/pdf', '.pdf'],
  ['application/zip', '.zip'],
  ['application/x-zip-compressed', '.zip'],
  ['text/plain', '.txt'],
]);

const extensionOf = (path: string) => extname(path).slice(1).toLowerCase();

function inferMimeTypeFromExtension(path: string): string {
  return MIME_TYPES.get(extensionOf(path)) ?? UNKNOWN_MEDIA_TYPE;
}

/** A name for bytes that come without one. */
export function attachmentNameForMimeType(mimeType: string): string {
  return `attachment${COMMON_MIME_EXTENSIONS.get(mimeType) ?? '.bin'}`;
}

/** The media type to send: a given one, unless it says nothing. */
export function attachmentMimeType(name: string, given: string | undefined): string {
  return given && given !== UNKNOWN_MEDIA_TYPE ? given : inferMimeTypeFromExtension(name);
}

export function normalizeAttachmentMetadata(answer: unknown): AttachmentMetadata {
  const record = recordOf(answer);
  const member = (name: string) => record[name] ?? record[`${name[0]?.toUpperCase()}${name.slice(1)}`];
  const text = (name: string) => String(member(name) ?? '');
  const number = (name: string) => Number(member(name) ?? 0);
  const name = text('name');
  const metadata = {
    attachmentId: text('attachmentId'),
    name,
    mimeType: text('mimeType'),
    sizeBytes: number('sizeBytes'),
    contentHash: text('contentHash'),
    createdAtUnixMs: number('createdAtUnixMs'),
  };
  if (!metadata.attachmentId || !name || !metadata.contentHash)
    throw new Error('Invalid attachment metadata from daemon.');
  if (metadata.mimeType === '' || metadata.mimeType === UNKNOWN_MEDIA_TYPE) {
    const inferred = inferMimeTypeFromExtension(name);
    if (inferred !== UNKNOWN_MEDIA_TYPE) metadata.mimeType = inferred;
  }
  return metadata;
}

/** The words of a daemon's refusal, for the user to read. */
export function readDaemonHttpError({ status, statusText, text }: DaemonAnswer): string {
  if (text === '') return statusText || `HTTP ${status}`;
  const record = parseRecord(text) ?? {};
  const message = ['message', 'error', 'detail', 'title']
    .map((name) => record[name])
    .find((value) => typeof value === 'string' && value !== '');
  return typeof message === 'string' ? message : text;
}
