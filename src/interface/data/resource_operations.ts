/*
 * Reads files and attachments as blobs, lists a project's files and shows files in the system's
 * file manager. Reading picks one source in a fixed order, asks the bridge or decodes the address
 * itself, and turns a refused result into a thrown error. Showing works the other way: it answers
 * false where nothing could be shown, and tries the project before the plain path. Path handling
 * is shared by both, and addresses must be stripped and decoded before a path is judged absolute.
 */
import type { ListProjectFilesInput } from '../../shared/api/attachment_records';
import { DEFAULT_PROJECT_ID } from '../../shared/api/project_records';
import type { ProjectResourceRequest } from '../../shared/api/resource_records';
import { decodeBase64 } from './base64';
import { logBridgeWarning } from './bridge_access';
import { requestOperation, requireRequest } from './bridge_operation';
import { getPage } from './page';
import { createFlights, withSingleFlightTimeout } from './shared_reads';

/** The project of addresses that name none. */
const DEFAULT_MIME = 'image/png';

export interface ProjectFileList {
  files: string[];
  /** The daemon has not seen every file yet. */
  indexing: boolean;
}

/**
 * Shared by all callers of listProjectFiles, so the key must hold each input that changes the
 * answer: project, subpath and query.
 */
const fileLists = createFlights<ProjectFileList>();

export async function listProjectFiles(input: ListProjectFilesInput): Promise<ProjectFileList> {
  const { projectId, subpath, query } = input;
  return withSingleFlightTimeout(
    fileLists,
    `listProjectFiles:${projectId.trim()}:${subpath ?? ''}:${query ?? ''}`,
    async () => ({ files: await requireRequest('listProjectFiles')(input), indexing: false }),
  );
}

interface UnavailableResource {
  ok: false;
  errorCode: 'BRIDGE_UNAVAILABLE';
  message: string;
}

/**
 * Returns a function that builds the result, shaped like a refusal, so readers meet it in the same
 * branch as any other result whose ok is false.
 */
const unavailableResource = (message: string) => (): UnavailableResource => ({
  ok: false,
  errorCode: 'BRIDGE_UNAVAILABLE',
  message,
});

export const readProjectResource = requestOperation(
  'readProjectResource',
  unavailableResource('Desktop bridge is unavailable.'),
);
export const readAttachment = requestOperation(
  'readAttachment',
  unavailableResource('Desktop bridge readAttachment is unavailable.'),
);
export const listProjectResourceSiblings = requestOperation('listProjectResourceSiblings', () => []);
/**
 * The false of both reveal fallbacks reads as "not shown" in openFileInManager.
 */
export const revealProjectResourceInFinder = requestOperation('revealProjectResourceInFinder', () => false);
export const revealInFinder = requestOperation('revealInFinder', () => false);

type ResourceOwner = Pick<ProjectResourceRequest, 'sessionId' | 'turnId' | 'spaceId'>;

/** The first that is given counts: a project's file, an attachment, an address. */
export interface ResourceSource extends ResourceOwner {
  projectId?: string | null;
  path?: string | null;
  attachmentId?: string | null;
  src?: string | null;
}

/**
 * An empty media type counts as missing, hence || and not ??.
 */
const toBlob = (bytes: BlobPart, mime: string) => new Blob([bytes], { type: mime || DEFAULT_MIME });

async function readProjectBlob(request: ProjectResourceRequest, warning: string): Promise<Blob> {
  const result = await readProjectResource(request);
  if (result.ok) return toBlob(result.bytes, result.mime);
  const { errorCode, message } = result;
  // Logged before throwing, with the caller's warning telling a named project file from a file
  // address. Attachment failures are thrown without this log entry.
  logBridgeWarning('resource.read', warning, { ...request, errorCode, message });
  throw new Error(message || `Failed to read project resource: ${errorCode}`);
}

async function readAttachmentBlob(attachmentId: string, sessionId?: string | null): Promise<Blob> {
  const result = await readAttachment({ attachmentId, sessionId });
  if (result.ok) return toBlob(result.bytes, result.mime);
  throw new Error(result.message || `Failed to read attachment: ${result.errorCode}`);
}

async function fetchBlob(address: string): Promise<Blob> {
  const response = await getPage()?.fetch(address);
  // Without a page there is no response, and the error reads "HTTP 0".
  if (!response?.ok) throw new Error(`HTTP ${response?.status ?? 0}`);
  return response.blob();
}

/** The bytes behind whatever a message names, with their media type. */
export async function readResourceBlob(source: ResourceSource): Promise<Blob> {
  const { projectId, path, attachmentId, sessionId, turnId, spaceId } = source;
  const owner: ResourceOwner = { sessionId, turnId, spaceId };
  // Both parts are needed. A project without a path falls through, and its id is used again below
  // for a file or image address.
  if (projectId && path) {
    return readProjectBlob({ projectId, path, ...owner }, 'project resource rejected');
  }
  if (attachmentId) return readAttachmentBlob(attachmentId, sessionId);

  const address = source.src?.trim() ?? '';
  // Splits at the first comma: 'data:image/jpeg;base64,YWJj' gives the type 'image/jpeg;base64'
  // and the data 'YWJj'. The s flag lets the data span lines.
  const [, mime = '', data] = /^data:([^,]*),(.*)$/s.exec(address) ?? [];
  // Compared with undefined because empty data, as in 'data:,', is still a valid match and gives
  // an empty blob.
  if (data !== undefined) {
    // Without the base64 mark the data is percent-encoded text, and a malformed escape makes
    // decodeURIComponent throw. Only the part of the type before the first semicolon is kept for
    // the blob.
    const content = mime.endsWith(';base64') ? decodeBase64(data) : decodeURIComponent(data);
    return toBlob(content, mime.split(';')[0] ?? '');
  }

  if (address.startsWith('blob:')) return fetchBlob(address);
  const [, scheme, rest = ''] = /^(image|file|attachment):\/\/(.*)$/s.exec(address) ?? [];
  // For an attachment the query and fragment are no part of the id: 'a?x#y' gives 'a'.
  if (scheme === 'attachment') return readAttachmentBlob(rest.split(/[?#]/)[0] ?? '', sessionId);
  if (scheme) {
    return readProjectBlob(
      { projectId: projectId || DEFAULT_PROJECT_ID, path: withoutSlashBeforeDrive(rest), ...owner },
      'file locator rejected',
    );
  }
  // Reached by an empty address and by schemes not handled above, web addresses among them.
  throw new Error(
    'Unable to read resource: missing valid resource locator, attachment identifier, or blob source.',
  );
}

/** `file:///C:/x` names `C:/x`. */
function withoutSlashBeforeDrive(path: string): string {
  // The lookahead checks for a drive without consuming it, so only the slash goes; '/usr/x' stays
  // as it is.
  return path.replace(/^\/(?=[a-z]:[\\/])/i, '');
}

const FILE_SCHEME = /^file:\/\//i;

/**
 * Whether a text is an absolute path on any of the supported systems. One of the network is none: answers name them, too,
 * and to look there is to log in with the user's name.
 */
export function isAbsoluteOsPath(text: string): boolean {
  return /^(?:\/(?![\\/])|[a-z]:[\\/])/i.test(text.trim().replace(FILE_SCHEME, ''));
}

function pathOfFileAddress(address: string): string {
  const path = address.replace(FILE_SCHEME, '');
  try {
    // Decoding comes first so that an encoded colon is seen, too: '/C%3A/x' becomes '/C:/x' and
    // then 'C:/x'.
    return withoutSlashBeforeDrive(decodeURIComponent(path));
  } catch {
    return withoutSlashBeforeDrive(path); // A bare percent sign: the address was never encoded.
  }
}

/** A file as a screen knows it: by a folder and a path in it, or by a path or address with its project. */
export interface FileLocation extends ResourceOwner {
  rootPath?: string | null;
  relativePath?: string | null;
  projectId?: string | null;
  path?: string | null;
}

/** Answers whether the file manager shows something now. */
export async function openFileInManager(location: FileLocation): Promise<boolean> {
  const { sessionId, turnId, spaceId } = location;
  const rootPath = location.rootPath?.trim();
  // A given folder decides alone: path and project are not looked at afterwards, even if the file
  // manager shows nothing.
  if (rootPath) return revealInFinder({ rootPath, relativePath: location.relativePath?.trim() ?? '' });

  const given = location.path?.trim() ?? '';
  // These addresses name no file on disk, so they must not reach the project as if they were
  // paths.
  if (/^(?:task|attachment|https?):\/\//i.test(given)) return false;
  // Decoded before the check at the end, since '/%2Fhost/share' looks like a local path until it
  // has become '//host/share'.
  const path = FILE_SCHEME.test(given) ? pathOfFileAddress(given) : given;

  const projectId = location.projectId?.trim();
  if (projectId && path !== '') {
    // The project may be given a relative path. If it shows nothing, only an absolute path is
    // worth a second try.
    if (await revealProjectResourceInFinder({ projectId, path, sessionId, turnId, spaceId })) return true;
  }
  return isAbsoluteOsPath(path) && revealInFinder(path);
}
