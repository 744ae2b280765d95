import { readFile, stat } from 'node:fs/promises';
import { basename, isAbsolute } from 'node:path';
import type {
  AttachmentMetadata,
  AttachmentUploadResult,
  CreatedSessionSummary,
} from '../../../shared/api/attachment_records';
import { isRecord } from '../../../shared/api/json_record';
import type { WindowBinding } from '../../bizservice/window/window_binding';
import { type HttpExchange, logHttpExchange, newRequestId } from '../../common/logger';
import {
  attachmentBudgetBytes,
  attachmentMimeType,
  normalizeAttachmentMetadata,
  readDaemonHttpError,
} from '../dto/attachment.dto';
import type { DaemonRpc } from './handler_ports';

export interface AttachmentOwner {
  projectId: string;
  sessionId: string;
}

export function ownerRecord({ projectId, sessionId }: AttachmentOwner) {
  return { kind: 'project', projectId, sessionId };
}

export function overBudgetMessage(name: string): string {
  return `${name} exceeds ${attachmentBudgetBytes(name)} byte limit`;
}

async function uploadAttachmentFile(
  { connection }: WindowBinding,
  owner: AttachmentOwner,
  path: string,
  mimeType: string | undefined,
): Promise<AttachmentMetadata> {
  const name = basename(path);
  const { size } = await stat(path);
  if (size > attachmentBudgetBytes(path)) throw new Error(overBudgetMessage(name));

  const form = new FormData();
  const content = new Blob([new Uint8Array(await readFile(path))], {
    type: attachmentMimeType(name, mimeType),
  });
  form.append('file', content, name);
  form.append('owner', JSON.stringify(ownerRecord(owner)));

  const requestId = newRequestId('resource');
  const url = `${connection.daemonUrl.replace(/\/$/, '')}/api/attachments/upload`;
  const startedAt = Date.now();
  const log = (outcome: HttpExchange) =>
    logHttpExchange('resource', {
      requestId,
      method: 'POST',
      url,
      durationMs: Date.now() - startedAt,
      ...outcome,
    });
  let response: Response;
  try {
    response = await fetch(url, {
      method: 'POST',
      headers: { Authorization: `Bearer ${connection.token}`, 'x-request-id': requestId },
      body: form,
    });
  } catch (error) {
    log({ error: String(error) });
    throw error;
  }
  if (!response.ok) {
    const message = await readDaemonHttpError(response);
    log({ status: response.status, error: message.slice(0, 300) });
    throw new Error(message);
  }
  log({ status: response.status });
  return normalizeAttachmentMetadata(await response.json());
}

async function createSession(
  binding: WindowBinding,
  rpc: DaemonRpc,
  projectId: string,
): Promise<CreatedSessionSummary> {
  const answer = await (await rpc.requireHub(binding)).invoke('CreateSessionAsync', { projectId });
  const outer = isRecord(answer) ? answer : {};
  const record = isRecord(outer.session) ? outer.session : outer;
  const created = {
    sessionId: String(record.sessionId ?? record.id ?? record._id ?? '').trim(),
    projectId: String(record.projectId ?? projectId).trim(),
    title: typeof record.title === 'string' ? record.title : null,
    updatedAtUnixMs: Number(record.updatedAtUnixMs) || Date.now(),
  };
  if (created.projectId !== projectId || created.sessionId === '')
    throw new Error('Created session does not belong to the current project.');
  return created;
}

/** Uploads files one after another. One file's failure is reported and never stops the others. */
export async function uploadAttachmentsFromPaths(
  binding: WindowBinding,
  rpc: DaemonRpc,
  { projectId, sessionId }: { projectId: string; sessionId: string | null },
  paths: readonly string[],
  mimeType?: string,
): Promise<AttachmentUploadResult> {
  const createdSession = sessionId === null ? await createSession(binding, rpc, projectId) : null;
  const owner = { projectId, sessionId: sessionId ?? createdSession?.sessionId ?? '' };
  const attachments: AttachmentMetadata[] = [];
  const errors: { name: string; message: string }[] = [];
  for (const path of paths) {
    try {
      if (!isAbsolute(path)) throw new Error('invalid file path');
      attachments.push(await uploadAttachmentFile(binding, owner, path, mimeType));
    } catch (error) {
      errors.push({ name: basename(path), message: error instanceof Error ? error.message : String(error) });
    }
  }
  return { canceled: false, createdSession, attachments, ...(errors.length > 0 ? { errors } : {}) };
}
