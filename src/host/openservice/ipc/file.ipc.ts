import { randomUUID } from 'node:crypto';
import { mkdir, rm, writeFile } from 'node:fs/promises';
import { homedir, tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import type { ClipboardPort } from '../../../platform/desktop_port';
import { fileBridge } from '../../../shared/api/bridge/file.bridge';
import { isRecord } from '../../../shared/api/json_record';
import { AttachmentStore } from '../../call/storage/attachment_store';
import { nativeTexts } from '../../common/constants/native_texts';
import {
  ATTACHMENT_DIALOG_EXTENSIONS,
  attachmentBudgetBytes,
  attachmentNameForMimeType,
  BINARY_ATTACHMENT_MAX_BYTES,
} from '../dto/attachment.dto';
import { optionalTrimmed } from '../dto/chat.dto';
import { requireText } from '../dto/request_checks';
import { overBudgetMessage, ownerRecord, uploadAttachmentsFromPaths } from './attachment_upload';
import type { IpcGate } from './gate';
import type { DaemonRpc, IpcHostCapabilities } from './handler_ports';

const LIST_PROJECT_FILES_TIMEOUT_MS = 2500;

export interface FileIpcOptions {
  gate: IpcGate;
  rpc: DaemonRpc;
  host: Pick<IpcHostCapabilities, 'showOpenDialog'>;
  clipboard: Pick<ClipboardPort, 'readPng'>;
  dataDir: string;
}

function uploadTarget(input: unknown) {
  return {
    projectId: requireText(input, 'projectId'),
    sessionId: isRecord(input) ? optionalTrimmed(input.sessionId) : null,
  };
}

function bytesOf(value: unknown): Uint8Array {
  if (ArrayBuffer.isView(value)) return new Uint8Array(value.buffer, value.byteOffset, value.byteLength);
  if (value instanceof ArrayBuffer) return new Uint8Array(value);
  if (typeof value === 'string') return Buffer.from(value);
  if (Array.isArray(value)) return Uint8Array.from(value, Number);
  throw new Error('Invalid or missing bytes');
}

/** Uploads need a path, so bytes get a file of their own for as long as the work lasts. */
async function withTemporaryFile<Answer>(
  prefix: string,
  name: string,
  bytes: Uint8Array,
  work: (path: string) => Promise<Answer>,
): Promise<Answer> {
  const folder = join(tmpdir(), `${prefix}-${Date.now()}-${randomUUID()}`);
  try {
    await mkdir(folder, { mode: 0o700 });
    const path = join(folder, name);
    await writeFile(path, bytes, { mode: 0o600 });
    return await work(path);
  } finally {
    await rm(folder, { recursive: true, force: true }).catch(() => undefined);
  }
}

function filesOf(answer: unknown): string[] {
  const files = isRecord(answer) ? (answer.files ?? answer.Files) : answer;
  return Array.isArray(files) ? files.filter((file) => typeof file === 'string' && file !== '') : [];
}

export function registerFileIpc({ gate, rpc, host, clipboard, dataDir }: FileIpcOptions): void {
  const store = new AttachmentStore({
    dataDirectory: dataDir,
    homeDirectory: homedir() || undefined,
    maximumBytes: BINARY_ATTACHMENT_MAX_BYTES,
  });

  gate.handle(fileBridge.chooseAndUploadAttachments, async (binding, input) => {
    const target = uploadTarget(input);
    const label = nativeTexts(binding.locale).selectAttachments;
    const choice = await host.showOpenDialog(binding.window, {
      title: label,
      properties: ['openFile', 'multiSelections'],
      filters: [{ name: label, extensions: ATTACHMENT_DIALOG_EXTENSIONS }],
    });
    if (choice.canceled || choice.filePaths.length === 0) return { canceled: true, attachments: [] };
    return uploadAttachmentsFromPaths(binding, rpc, target, choice.filePaths);
  });

  gate.handle(fileBridge.uploadAttachments, async (binding, input) => {
    const target = uploadTarget(input);
    const listed = isRecord(input) && Array.isArray(input.filePaths) ? input.filePaths : [];
    const paths = listed.filter((path) => typeof path === 'string' && path.trim() !== '');
    if (paths.length === 0) throw new Error('Invalid or missing filePaths');
    return uploadAttachmentsFromPaths(binding, rpc, target, paths);
  });

  gate.handle(fileBridge.uploadClipboardImages, async (binding, input) => {
    const target = uploadTarget(input);
    const png = await clipboard.readPng();
    if (!png) throw new Error('Clipboard does not contain an image');
    if (png.byteLength === 0) throw new Error('Clipboard image is empty');
    return withTemporaryFile('tessarin-clipboard', 'screenshot.png', png, (path) =>
      uploadAttachmentsFromPaths(binding, rpc, target, [path]),
    );
  });

  gate.handle(fileBridge.uploadAttachmentBytes, async (binding, input) => {
    const target = uploadTarget(input);
    const record = isRecord(input) ? input : {};
    if (!record.bytes) throw new Error('Invalid or missing bytes');
    const bytes = bytesOf(record.bytes);
    if (bytes.byteLength === 0) throw new Error('Attachment bytes are empty');
    const mimeType = optionalTrimmed(record.mimeType)?.toLowerCase() ?? 'application/octet-stream';
    const name = basename(optionalTrimmed(record.fileName) ?? '') || attachmentNameForMimeType(mimeType);
    if (bytes.byteLength > attachmentBudgetBytes(name)) throw new Error(overBudgetMessage(name));
    return withTemporaryFile('tessarin-bytes', name, bytes, (path) =>
      uploadAttachmentsFromPaths(binding, rpc, target, [path], mimeType),
    );
  });

  gate.handle(fileBridge.deleteAttachment, async (binding, input) => {
    const owner = ownerRecord({
      projectId: requireText(input, 'projectId'),
      sessionId: requireText(input, 'sessionId'),
    });
    const attachmentId = requireText(input, 'attachmentId');
    const hub = await rpc.requireHub(binding);
    return (await hub.invoke('DeleteAttachmentAsync', { owner, attachmentId })) === true;
  });

  gate.handle(fileBridge.listProjectFiles, async (binding, input) => {
    const projectId = requireText(input, 'projectId');
    const { subpath, query } = isRecord(input) ? input : {};
    const hub = await rpc.requireHub(binding);
    const body = { projectId, subpath: optionalTrimmed(subpath), query: optionalTrimmed(query) };
    let timer: NodeJS.Timeout | undefined;
    const tooLate = new Promise<never>((_resolve, reject) => {
      timer = setTimeout(
        () => reject(new Error('LIST_PROJECT_FILES_TIMEOUT')),
        LIST_PROJECT_FILES_TIMEOUT_MS,
      );
    });
    try {
      return filesOf(await Promise.race([hub.invoke('ListProjectFilesAsync', body), tooLate]));
    } catch {
      return []; // A slow or failing list only costs the user a suggestion.
    } finally {
      clearTimeout(timer);
    }
  });

  gate.handle(fileBridge.readAttachment, async (_binding, input) => {
    const { attachmentId, sessionId } = isRecord(input) ? input : {};
    return store.read(attachmentId, sessionId);
  });
}
