import { recordOf } from '../../../shared/api/json_record';
import { trimmed } from '../../../shared/api/json_value';
import { MAX_TEAM_UPLOAD_FILE_BYTES } from '../../../shared/api/team_file_records';
import { UNKNOWN_MEDIA_TYPE } from '../../../shared/unknown_media_type';
import { bytesOf } from '../../common/byte_array';
import { requestTexts } from '../../common/texts/request_texts';
import { requiredId, trimmedText } from './request_checks';

const MAX_TEAM_UPLOAD_TOTAL_BYTES = 200 * 1024 * 1024;

/** Forward slashes, none of them at the ends. */
const joinedBySlashes = (path: string) =>
  path
    .trim()
    .replaceAll('\\', '/')
    .replace(/^\/+|\/+$/g, '');

/** A path inside the shared folder, and never out of it. */
export function teamWorkspacePath(value: unknown, label: string): string {
  const path = typeof value === 'string' ? joinedBySlashes(value) : '';
  if (path === '') throw new Error(`${label} is required`);
  if (path.split('/').some((segment) => ['', '.', '..'].includes(segment))) {
    throw new Error(`Invalid ${label}: ${value}`);
  }
  return path;
}

export function teamWorkspaceFileName(value: unknown): string {
  const name = trimmed(value);
  if (['', '.', '..'].includes(name) || /[/\\\0]/.test(name)) throw new Error(`Invalid file name: ${value}`);
  return name;
}

interface UploadFile {
  name: string;
  bytes: Uint8Array<ArrayBuffer>;
  type: string;
}

function checkedFiles(files: readonly unknown[]): UploadFile[] {
  let totalBytes = 0;
  return files.map((file) => {
    const name = teamWorkspaceFileName(recordOf(file).name);
    const bytes = bytesOf(recordOf(file).bytes);
    if (!bytes) throw new Error('Invalid upload payload.');
    if (bytes.byteLength > MAX_TEAM_UPLOAD_FILE_BYTES) throw new Error(requestTexts().fileTooLarge(name));
    totalBytes += bytes.byteLength;
    if (totalBytes > MAX_TEAM_UPLOAD_TOTAL_BYTES) throw new Error(requestTexts().filesTooLarge);
    return { name, bytes, type: trimmedText(file, 'mimeType') || UNKNOWN_MEDIA_TYPE };
  });
}

/** The form in which files reach the daemon; checks all of them first. */
export function teamUploadForm(input: unknown): FormData {
  const teamId = requiredId(input, 'teamId');
  const { dirPath, overwrite, files } = recordOf(input);
  if (!Array.isArray(files) || files.length === 0) throw new Error(requestTexts().noFiles);
  const folder = typeof dirPath === 'string' ? joinedBySlashes(dirPath) : '';

  const form = new FormData();
  form.append('teamId', teamId);
  form.append('dirPath', folder && teamWorkspacePath(folder, 'dirPath'));
  form.append('overwrite', String(overwrite === true));
  for (const { name, bytes, type } of checkedFiles(files)) {
    form.append('file', new Blob([bytes], { type }), name);
  }
  return form;
}
