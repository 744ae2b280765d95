import { createHash } from 'node:crypto';
import { existsSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { isRecord } from '../../shared/api/json_record';
import { notFound, Refusal } from '../common/refusal';
import { newId } from '../state/new_id';
import { replaceFile } from '../state/replace_file';

/** Stands beside an attachment; the client reads `id` and `mime_type` from the file. */
interface AttachmentRecord {
  id: string;
  name: string;
  mime_type: string;
  size_bytes: number;
  content_hash: string;
  created_at_unix_ms: number;
  /** A project's file as it was when a message named it. By now it may say something else, or be gone. */
  is_copy?: true;
  /** The file is a group's: whoever reads it may write it back, and needs all of it. */
  is_shared?: true;
}

interface NewAttachment {
  name: string;
  mimeType: string;
  bytes: Uint8Array;
  isCopy?: true;
  isShared?: boolean;
}

/** The readable part of a document whose own form isn't text. */
export interface DocumentText {
  /** Empty for a file that can't be opened, and for one that holds nothing but pictures. */
  text: string;
  /** None in a file that can't be opened. */
  pages: number;
  /** Those of them that are pictures, and whose text can't be read. */
  picturePages?: number;
  /** The rest is left out, as it would be more than a text file may have. */
  isCut?: true;
  /** It would be too large to be unpacked. */
  isTooLarge?: true;
  /** Whoever reads such files had nothing to say: the next question tries again. */
  isUnread?: true;
}

export const isDocumentText = (value: unknown): value is DocumentText =>
  isRecord(value) && typeof value.text === 'string' && typeof value.pages === 'number';

const isAttachment = (value: unknown): value is AttachmentRecord =>
  isRecord(value) && typeof value.id === 'string' && typeof value.mime_type === 'string';

/** Files that came with messages, one folder per session. */
export class AttachmentStore {
  constructor(private readonly folder: string) {}

  add(sessionId: string, file: NewAttachment): AttachmentRecord {
    const record: AttachmentRecord = {
      id: newId('att'),
      name: file.name,
      mime_type: file.mimeType,
      size_bytes: file.bytes.length,
      content_hash: createHash('sha256').update(file.bytes).digest('hex'),
      created_at_unix_ms: Date.now(),
      ...(file.isCopy && { is_copy: true }),
      ...(file.isShared && { is_shared: true }),
    };
    replaceFile(this.dataPath(sessionId, record.id), file.bytes);
    replaceFile(this.recordPath(sessionId, record.id), JSON.stringify(record));
    return record;
  }

  require(sessionId: string, id: string): AttachmentRecord {
    // An id becomes a file name, so only the form that this store gives out is looked for.
    const path = this.recordPath(sessionId, id);
    if (!/^att_[0-9a-f]{32}$/.test(id) || !existsSync(path)) {
      throw notFound({ zh: '附件', en: 'Attachment' }, id);
    }
    const record: unknown = JSON.parse(readFileSync(path, 'utf8'));
    if (!isAttachment(record))
      throw new Refusal('internal', {
        zh: `附件 ${id} 的记录已损坏。`,
        en: `The record of attachment ${id} is damaged.`,
      });
    return record;
  }

  /** None when it has been deleted or damaged. */
  find(sessionId: string, id: string): AttachmentRecord | null {
    try {
      return this.require(sessionId, id);
    } catch {
      return null;
    }
  }

  /** All of a session, the latest first. */
  list(sessionId: string): AttachmentRecord[] {
    const folder = join(this.folder, sessionId);
    if (!existsSync(folder)) return [];
    return readdirSync(folder)
      .flatMap((name) => this.find(sessionId, /^\.(att_[0-9a-f]{32})\.json$/.exec(name)?.[1] ?? '') ?? [])
      .sort((left, right) => right.created_at_unix_ms - left.created_at_unix_ms);
  }

  read(sessionId: string, id: string): Buffer {
    this.require(sessionId, id);
    return readFileSync(this.dataPath(sessionId, id));
  }

  /** The copy of a photo that stands upright; none where it does so itself, or nobody has turned it yet. */
  uprightOf(sessionId: string, id: string): Buffer | null {
    const path = this.uprightPath(sessionId, id);
    return existsSync(path) ? readFileSync(path) : null;
  }

  keepUpright(sessionId: string, id: string, picture: Uint8Array): void {
    replaceFile(this.uprightPath(sessionId, id), picture);
  }

  /** The text that was drawn out of a document; none as long as nobody has done so. */
  textOf(sessionId: string, id: string): DocumentText | null {
    const path = this.textPath(sessionId, id);
    const text: unknown = existsSync(path) ? JSON.parse(readFileSync(path, 'utf8')) : null;
    return isDocumentText(text) ? text : null;
  }

  keepText(sessionId: string, id: string, text: DocumentText): void {
    replaceFile(this.textPath(sessionId, id), JSON.stringify(text));
  }

  remove(sessionId: string, id: string): void {
    this.require(sessionId, id);
    rmSync(this.textPath(sessionId, id), { force: true });
    rmSync(this.uprightPath(sessionId, id), { force: true });
    rmSync(this.dataPath(sessionId, id), { force: true });
    rmSync(this.recordPath(sessionId, id), { force: true });
  }

  removeSession(sessionId: string): void {
    rmSync(join(this.folder, sessionId), { recursive: true, force: true });
  }

  private dataPath(sessionId: string, id: string): string {
    return join(this.folder, sessionId, `${id}.bin`);
  }

  private textPath(sessionId: string, id: string): string {
    return join(this.folder, sessionId, `.${id}.text.json`);
  }

  private uprightPath(sessionId: string, id: string): string {
    return join(this.folder, sessionId, `.${id}.upright.jpg`);
  }

  private recordPath(sessionId: string, id: string): string {
    return join(this.folder, sessionId, `.${id}.json`);
  }
}
