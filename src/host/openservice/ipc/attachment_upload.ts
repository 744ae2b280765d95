/*
 * Uploads files to the daemon as attachments of a session, which is created first if none is
 * given. The owner is settled once; after that each source is read, checked against the size
 * budget for its name, and posted as a form before the next one is touched. A file that fails
 * becomes an entry in the result, whereas a failed session creation rejects the whole call.
 */
import { constants } from 'node:fs';
import { open, stat } from 'node:fs/promises';
import { basename, isAbsolute } from 'node:path';
import { buffer } from 'node:stream/consumers';
import { attachmentBudgetBytes } from '../../../shared/api/attachment_budget';
import type {
  AttachmentMetadata,
  AttachmentUploadResult,
  CreatedSessionSummary,
  RefusedAttachment,
} from '../../../shared/api/attachment_records';
import { Failure, failureDetails, messageOf } from '../../../shared/api/failure';
import { isRecord, recordOf } from '../../../shared/api/json_record';
import type { WindowBinding } from '../../bizservice/window/window_binding';
import { attachmentMimeType, normalizeAttachmentMetadata, readDaemonHttpError } from '../dto/attachment.dto';
import { daemonCall } from './daemon_call';
import type { DaemonRpc } from './handler_ports';
import { askLogged } from './request_json';

/**
 * Limits what goes to the log; the thrown message keeps its full length.
 */
const LOGGED_REFUSAL_LENGTH = 300;

interface AttachmentOwner {
  projectId: string;
  sessionId: string;
}

/** A file to upload. Its content is only fetched when its turn comes. */
export interface AttachmentSource {
  name: string;
  read(): Promise<Uint8Array>;
}

export function ownerRecord({ projectId, sessionId }: AttachmentOwner) {
  return { kind: 'project', projectId, sessionId };
}

/**
 * A size equal to the budget still passes.
 */
export function requireBudget(name: string, size: number): void {
  const budget = attachmentBudgetBytes(name);
  if (size > budget) throw new Failure(`${name} exceeds ${budget} byte limit`, { code: 'PAYLOAD_TOO_LARGE' });
}

export function fileOnDisk(path: string): AttachmentSource {
  const name = basename(path);
  return {
    name,
    async read() {
      // Checked on reading and not when the source is made, so that a relative path is reported as
      // this one file's error and the others go on.
      if (!isAbsolute(path)) throw new Error('invalid file path');
      const entry = await stat(path);
      // Devices and pipes have no end.
      if (!entry.isFile())
        throw new Failure(`${name} is no file`, { code: entry.isDirectory() ? 'EISDIR' : 'EACCES' });
      // Refuses a file that is known to be too large before it is opened.
      requireBudget(name, entry.size);
      // Should the path have become a pipe since the check above, a plain open would wait for a
      // writer. Windows has no such flag, hence the 0.
      const file = await open(path, constants.O_RDONLY | (constants.O_NONBLOCK ?? 0));
      try {
        // Some files grow, or don't say how long they are.
        const content = await buffer(file.createReadStream({ end: attachmentBudgetBytes(name) }));
        requireBudget(name, content.length);
        return content;
      } finally {
        await file.close();
      }
    },
  };
}

async function uploadAttachment(
  binding: WindowBinding,
  owner: AttachmentOwner,
  { name, read }: AttachmentSource,
  mimeType: string | undefined,
): Promise<AttachmentMetadata> {
  const form = new FormData();
  // Read before anything is sent, so a file that can't be read causes no request.
  const content = new Uint8Array(await read());
  form.append('file', new Blob([content], { type: attachmentMimeType(name, mimeType) }), name);
  form.append('owner', JSON.stringify(ownerRecord(owner)));
  const answer = await askLogged(
    binding,
    { scope: 'resource', method: 'POST', path: '/api/attachments/upload', body: form },
    (refusal) => {
      const message = readDaemonHttpError(refusal);
      return { logged: message.slice(0, LOGGED_REFUSAL_LENGTH), thrown: message };
    },
  );
  return normalizeAttachmentMetadata(answer);
}

async function createSession(
  binding: WindowBinding,
  rpc: DaemonRpc,
  projectId: string,
): Promise<CreatedSessionSummary> {
  const answer = recordOf(await daemonCall(rpc)(binding, 'CreateSessionAsync', { projectId }));
  // The daemon's answer may hold the session under a member or be the session itself.
  const record = isRecord(answer.session) ? answer.session : answer;
  // A missing project is taken to be the one asked for, and a missing, zero or unreadable time
  // becomes the present.
  const created = {
    sessionId: String(record.sessionId ?? record.id ?? record._id ?? '').trim(),
    projectId: String(record.projectId ?? projectId).trim(),
    title: typeof record.title === 'string' ? record.title : null,
    updatedAtUnixMs: Number(record.updatedAtUnixMs) || Date.now(),
  };
  // Stops before any file is uploaded to a session of another project or to one without an id.
  if (created.projectId !== projectId || created.sessionId === '')
    throw new Error('Created session does not belong to the current project.');
  return created;
}

/** Uploads files one after another. One file's failure is reported and never stops the others. */
export async function uploadAttachments(
  binding: WindowBinding,
  rpc: DaemonRpc,
  { projectId, sessionId }: { projectId: string; sessionId: string | null },
  sources: readonly AttachmentSource[],
  mimeType?: string,
): Promise<AttachmentUploadResult> {
  // Happens outside the try below. The new session is reported in the result even if every upload
  // then fails, so the caller learns that it exists.
  const createdSession = sessionId === null ? await createSession(binding, rpc, projectId) : null;
  const owner = { projectId, sessionId: sessionId ?? createdSession?.sessionId ?? '' };
  const attachments: AttachmentMetadata[] = [];
  const errors: RefusedAttachment[] = [];
  for (const source of sources) {
    try {
      attachments.push(await uploadAttachment(binding, owner, source, mimeType));
    } catch (error) {
      const { code } = failureDetails(error);
      errors.push({ name: source.name, message: messageOf(error), ...(code && { code }) });
    }
  }
  // Resolves even when no file got through; the errors member is present only if there is
  // something in it.
  return { canceled: false, createdSession, attachments, ...(errors.length > 0 && { errors }) };
}
