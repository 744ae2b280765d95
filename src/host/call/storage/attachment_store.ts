/*
 * Finds an attachment by its id in a fixed list of folders and answers its bytes together with the
 * media type noted in a JSON file beside it. `read` checks the id before it becomes part of a
 * path, takes the first folder that has the file, and checks the size before loading the content.
 * The helpers throw on disk trouble and bad metadata; `read` turns that into a refusal with the
 * code READ_FAILED.
 */
import { lstat, readFile, realpath, stat } from 'node:fs/promises';
import { join } from 'node:path';
import type { AttachmentReadErrorCode, AttachmentReadResult } from '../../../shared/api/attachment_records';
import { messageOf } from '../../../shared/api/failure';
import { recordOf } from '../../../shared/api/json_record';
import { trimmed } from '../../../shared/api/json_value';
import { UNKNOWN_MEDIA_TYPE } from '../../../shared/unknown_media_type';
import { isWrittenInside } from '../../common/contained_path';
import { isMissing } from '../../common/replace_file';

interface AttachmentStorePlaces {
  dataDirectory: string;
  homeDirectory: string;
  maximumBytes: number;
}

/**
 * Without separators or two dots in a row, a name can't lead to a parent folder: `a.b` passes,
 * `a/b` and `a..b` don't. Empty text fails too.
 */
const isValidId = (text: string) => /^[A-Za-z0-9_.-]+$/.test(text) && !text.includes('..');

function refusal(errorCode: AttachmentReadErrorCode, message: string): AttachmentReadResult {
  return { ok: false, errorCode, message };
}

async function exists(path: string, probe: (path: string) => Promise<unknown>): Promise<boolean> {
  try {
    await probe(path);
    return true;
  } catch (error) {
    // Only a missing file means no. Other failures, such as a denied permission, go on to the
    // caller and aren't mistaken for absence.
    if (isMissing(error)) return false;
    throw error;
  }
}

async function firstExisting(
  paths: string[],
  probe: (path: string) => Promise<unknown>,
): Promise<string | undefined> {
  // Probes one path after another, since their order is their rank.
  for (const path of paths) {
    if (await exists(path, probe)) return path;
  }
  return undefined;
}

async function readMetadataText(folder: string, attachmentId: string): Promise<string | undefined> {
  const candidates = [join(folder, `.${attachmentId}.json`), join(folder, `${attachmentId}.json`)];
  // `lstat` also finds a link whose target is gone. `realpath` then fails, and the metadata is
  // reported as unreadable instead of absent.
  const path = await firstExisting(candidates, lstat);
  if (!path) return undefined;
  // Both sides are resolved, because the store's folder may itself lie behind a link and would
  // then not match the file's real path.
  const [realFolder, realFile] = await Promise.all([realpath(folder), realpath(path)]);
  if (!isWrittenInside(realFile, realFolder)) throw new Error('Attachment metadata escapes its store');
  return readFile(realFile, 'utf8');
}

/** The media type that the store notes beside an attachment; null when it notes nothing. */
async function readAttachmentMime(folder: string, attachmentId: string): Promise<string | null> {
  let metadata: unknown;
  try {
    const text = await readMetadataText(folder, attachmentId);
    if (text === undefined) return null;
    metadata = JSON.parse(text);
  } catch (error) {
    const message = messageOf(error);
    // Recognised by its text, which must stay the same as where it is thrown, or the message would
    // get the prefix below.
    if (message === 'Attachment metadata escapes its store') throw error;
    throw new Error(`Attachment metadata is unreadable: ${message}`);
  }
  const record = recordOf(metadata);
  const nested = recordOf(record.Metadata);
  // Metadata without an id is accepted; only a differing text is refused.
  const id = record.id ?? nested.Id;
  if (typeof id === 'string' && id !== attachmentId) throw new Error('Attachment metadata id mismatch');
  // Falls through on null or undefined only, so an empty `mime_type` ends in the error below even
  // if another field has a value.
  const mime = record.mime_type ?? record.mimeType ?? nested.MimeType;
  if (typeof mime !== 'string' || mime.trim() === '') throw new Error('Attachment metadata has no MIME type');
  return mime.trim();
}

/** Reads attachments back from where the daemon keeps them on this disk. */
export class AttachmentStore {
  constructor(private readonly places: AttachmentStorePlaces) {}

  /** Never fails: the answer says what is wrong. */
  async read(requestedId: unknown, requestedSession: unknown): Promise<AttachmentReadResult> {
    const id = trimmed(requestedId);
    if (id === '') return refusal('INVALID_ARGUMENT', 'attachmentId is required');
    if (!isValidId(id)) return refusal('FORBIDDEN', 'Invalid or unauthorized attachment ID.');
    try {
      for (const folder of this.candidateFolders(requestedSession)) {
        const path = await firstExisting([join(folder, id), join(folder, `${id}.bin`)], stat);
        // The `await` keeps a failure inside this `try`. The first file found decides, and later
        // folders aren't tried even when it is refused.
        if (path) return await this.readFile(folder, path, id);
      }
    } catch (error) {
      return refusal('READ_FAILED', messageOf(error));
    }
    return refusal('NOT_FOUND', `Attachment ${id} not found`);
  }

  private candidateFolders(requestedSession: unknown): string[] {
    const { dataDirectory, homeDirectory } = this.places;
    const folders = [
      join(dataDirectory, 'attachments'),
      join(homeDirectory, '.local/share/tessarin/attachments'),
      join(homeDirectory, 'Library/Application Support/tessarin/attachments'),
    ];
    const session = trimmed(requestedSession);
    // A session puts its three subfolders ahead of the three shared folders. An empty or invalid
    // one isn't refused, it just adds none.
    return isValidId(session) ? [...folders.map((folder) => join(folder, session)), ...folders] : folders;
  }

  private async readFile(folder: string, path: string, id: string): Promise<AttachmentReadResult> {
    const { size } = await stat(path);
    // A file of exactly the maximum size still passes.
    if (size > this.places.maximumBytes)
      return refusal(
        'PAYLOAD_TOO_LARGE',
        `Attachment exceeds ${this.places.maximumBytes} byte limit (size: ${size})`,
      );
    const content = await readFile(path);
    const mime = (await readAttachmentMime(folder, id)) ?? UNKNOWN_MEDIA_TYPE;
    return { ok: true, mime, bytes: new Uint8Array(content) };
  }
}
