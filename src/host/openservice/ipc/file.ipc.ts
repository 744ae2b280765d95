import { basename } from 'node:path';
import type { ClipboardPort } from '../../../platform/desktop_port';
import {
  ATTACHMENT_DIALOG_EXTENSIONS,
  BINARY_ATTACHMENT_MAX_BYTES,
} from '../../../shared/api/attachment_budget';
import { fileBridge } from '../../../shared/api/bridge/file.bridge';
import { Failure } from '../../../shared/api/failure';
import { recordOf } from '../../../shared/api/json_record';
import { isNonBlankText, optionalTrimmed } from '../../../shared/api/json_value';
import { UNKNOWN_MEDIA_TYPE } from '../../../shared/unknown_media_type';
import type { WindowBinding } from '../../bizservice/window/window_binding';
import { AttachmentStore } from '../../call/storage/attachment_store';
import { bytesOf } from '../../common/byte_array';
import { homeFolder } from '../../common/data_dir';
import { nativeTexts } from '../../common/texts/native_texts';
import { attachmentNameForMimeType } from '../dto/attachment.dto';
import { requireText } from '../dto/request_checks';
import {
  type AttachmentSource,
  fileOnDisk,
  ownerRecord,
  requireBudget,
  uploadAttachments,
} from './attachment_upload';
import type { IpcGate } from './gate';
import type { DaemonRpc, IpcHostCapabilities } from './handler_ports';

const LIST_PROJECT_FILES_TIMEOUT_MS = 2500;

interface FileIpcOptions {
  gate: IpcGate;
  rpc: DaemonRpc;
  host: Pick<IpcHostCapabilities, 'showOpenDialog'>;
  clipboard: Pick<ClipboardPort, 'readPng'>;
  dataDir: string;
}

function uploadTarget(input: unknown) {
  return {
    projectId: requireText(input, 'projectId'),
    sessionId: optionalTrimmed(recordOf(input).sessionId),
  };
}

/** A page may also send plain numbers or a text. */
function contentOf(value: unknown): Uint8Array | undefined {
  if (typeof value === 'string') return Buffer.from(value);
  return Array.isArray(value) ? Uint8Array.from(value, Number) : bytesOf(value);
}

const inMemory = (name: string, bytes: Uint8Array): AttachmentSource => ({ name, read: async () => bytes });

export function registerFileIpc({ gate, rpc, host, clipboard, dataDir }: FileIpcOptions): void {
  const store = new AttachmentStore({
    dataDirectory: dataDir,
    homeDirectory: homeFolder(process.env),
    maximumBytes: BINARY_ATTACHMENT_MAX_BYTES,
  });

  async function chooseFiles({ locale, window }: WindowBinding): Promise<string[]> {
    const { selectAttachments: label, allFiles } = nativeTexts(locale);
    const { canceled, filePaths } = await host.showOpenDialog(window, {
      title: label,
      properties: ['openFile', 'multiSelections'],
      filters: [
        { name: label, extensions: ATTACHMENT_DIALOG_EXTENSIONS },
        { name: allFiles, extensions: ['*'] },
      ],
    });
    return canceled ? [] : filePaths;
  }

  gate.handle(fileBridge.chooseAttachments, chooseFiles);
  gate.handle(fileBridge.chooseAndUploadAttachments, async (binding, input) => {
    const target = uploadTarget(input);
    const filePaths = await chooseFiles(binding);
    if (filePaths.length === 0) return { canceled: true, attachments: [] };
    return uploadAttachments(binding, rpc, target, filePaths.map(fileOnDisk));
  });

  gate.handle(fileBridge.uploadAttachments, async (binding, input) => {
    const target = uploadTarget(input);
    const { filePaths } = recordOf(input);
    const paths = Array.isArray(filePaths) ? filePaths.filter(isNonBlankText) : [];
    if (paths.length === 0) throw new Error('Invalid or missing filePaths');
    return uploadAttachments(binding, rpc, target, paths.map(fileOnDisk));
  });

  gate.handle(fileBridge.uploadClipboardImages, async (binding, input) => {
    const target = uploadTarget(input);
    const png = await clipboard.readPng();
    if (!png) throw new Error('Clipboard does not contain an image');
    if (png.byteLength === 0) throw new Error('Clipboard image is empty');
    return uploadAttachments(binding, rpc, target, [inMemory('screenshot.png', png)]);
  });

  gate.handle(fileBridge.uploadAttachmentBytes, async (binding, input) => {
    const target = uploadTarget(input);
    const { bytes, mimeType, fileName } = recordOf(input);
    const content = bytes ? contentOf(bytes) : undefined;
    if (!content) throw new Error('Invalid or missing bytes');
    if (content.byteLength === 0) throw new Failure('Attachment bytes are empty', { code: 'EMPTY_FILE' });
    const type = optionalTrimmed(mimeType)?.toLowerCase() ?? UNKNOWN_MEDIA_TYPE;
    const name = basename(optionalTrimmed(fileName) ?? '') || attachmentNameForMimeType(type);
    requireBudget(name, content.byteLength);
    return uploadAttachments(binding, rpc, target, [inMemory(name, content)], type);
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
    const { subpath, query } = recordOf(input);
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
      const files = await Promise.race([hub.invoke('ListProjectFilesAsync', body), tooLate]);
      return Array.isArray(files) ? files.filter((file) => typeof file === 'string' && file !== '') : [];
    } finally {
      clearTimeout(timer);
    }
  });

  gate.handle(fileBridge.readAttachment, async (_binding, input) => {
    const { attachmentId, sessionId } = recordOf(input);
    return store.read(attachmentId, sessionId);
  });
}
