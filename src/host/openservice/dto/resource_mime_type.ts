import { extname } from 'node:path';
import { UNKNOWN_MEDIA_TYPE } from '../../../shared/unknown_media_type';

const RESOURCE_MIME_TYPES: ReadonlyMap<string, string> = new Map([
  ['md', 'text/markdown; charset=utf-8'],
  ['json', 'application/json; charset=utf-8'],
  ['html', 'text/html; charset=utf-8'],
  ['htm', 'text/html; charset=utf-8'],
  ['txt', 'text/plain; charset=utf-8'],
  ['py', 'text/plain; charset=utf-8'],
  ['rs', 'text/plain; charset=utf-8'],
  ['ts', 'text/plain; charset=utf-8'],
  ['js', 'text/plain; charset=utf-8'],
  ['svg', 'image/svg+xml'],
  ['png', 'image/png'],
  ['jpg', 'image/jpeg'],
  ['jpeg', 'image/jpeg'],
  ['jfif', 'image/jpeg'],
  ['webp', 'image/webp'],
  ['gif', 'image/gif'],
  ['pdf', 'application/pdf'],
  ['mp4', 'video/mp4'],
  ['webm', 'video/webm'],
  ['mp3', 'audio/mpeg'],
  ['wav', 'audio/wav'],
]);

export function inferResourceMimeType(path: string): string {
  return RESOURCE_MIME_TYPES.get(extname(path).slice(1).toLowerCase()) ?? UNKNOWN_MEDIA_TYPE;
}
