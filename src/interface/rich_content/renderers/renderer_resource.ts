/*
 * Turns a renderer's target, or a resource that it asks for by address, into a MIME type, a byte
 * count and the content in one of three forms. The returned function settles on one address,
 * `find` fetches its blob through an acquire call or `readResourceBlob`, and the blob is then
 * converted as `as` asks. An acquired resource is released as soon as its blob is read, so a
 * result keeps no claim on it. Without an address, the target's own text is the answer.
 */
import { DEFAULT_PROJECT_ID } from '../../../shared/api/project_records';
import type { RendererTarget } from '../../../shared/api/window_records';
import { UNKNOWN_MEDIA_TYPE } from '../../../shared/unknown_media_type';
import type { readResourceBlob } from '../../data/resource_operations';
import { readFileText } from '../../resources/file_text';
import { parseResourceLocator } from '../../resources/resource_address';
import type { CachedResource, resourceBlobCache } from '../../resources/resource_blob_cache';
import { readBlob } from '../resources/acquire_resource';

interface ResourceRequest {
  uri?: string;
  path?: string;
  as?: 'text' | 'bytes' | 'dataUrl';
}

interface RendererResource {
  mime: string;
  byteCount: number;
  path: string;
  /** Whether the file lies in the project, where tools can write it. */
  editable: boolean;
  text?: string;
  bytes?: Uint8Array;
  dataUrl?: string;
}

type RendererResourceClient = Pick<
  typeof resourceBlobCache,
  'acquireTaskArtifact' | 'acquireAttachment' | 'releaseResource'
> & { readResourceBlob: typeof readResourceBlob };

interface FoundResource {
  blob: Blob;
  mime?: string;
  path?: string;
}

/**
 * Trims before it chooses, so blank values count as missing: `firstText(undefined, ' ', ' p1 ')`
 * gives `'p1'`.
 */
const firstText = (...values: (string | undefined)[]) => values.map((value) => value?.trim()).find(Boolean);

function isEditablePath(path: string): boolean {
  return (
    path.trim() !== '' &&
    !/^(?:(?:https?|task|exec|execution|attachment|data|blob):|file:\/\/|\/|[a-z]:[\\/])/i.test(path)
  );
}

function toDataUrl(blob: Blob, mime: string): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result));
    reader.onerror = () => reject(reader.error);
    // A data URL carries the type of the blob that is read, so the slice relabels the whole blob
    // with `mime`, which may have come from the target.
    reader.readAsDataURL(blob.slice(0, blob.size, mime));
  });
}

/** Reads for a renderer what its target names, or another resource of the same project. */
export function createRendererResources(client: RendererResourceClient) {
  async function readAcquired(acquired: Promise<CachedResource>): Promise<FoundResource> {
    const resource = await acquired;
    try {
      return { blob: await readBlob(resource), mime: resource.mime, path: resource.path };
    } finally {
      // Runs also when reading the blob fails. A failed acquire rejects before the `try`, where
      // there is nothing to release yet.
      client.releaseResource(resource);
    }
  }

  async function find(target: RendererTarget, uri?: string, path?: string): Promise<FoundResource> {
    const address = uri ?? path ?? '';
    const [, scheme] = /^(task|attachment):\/\//i.exec(address) ?? [];
    if (scheme) {
      const locator = parseResourceLocator(address);
      if (locator.kind === 'task') {
        const { taskId: execId, index, filename } = locator;
        return readAcquired(client.acquireTaskArtifact({ execId, index, filename }));
      }
      if (locator.kind === 'attachment') {
        return readAcquired(client.acquireAttachment(locator.attachmentId, target.sessionId || undefined));
      }
      // Reached when the scheme matches but the locator is of neither kind. Throwing here keeps
      // such an address from going on to the project read below.
      const kind = scheme.toLowerCase() === 'task' ? 'task resource' : 'attachment';
      throw new Error(`[INVALID_ARGUMENT] invalid ${kind} locator: ${address}`);
    }
    const projectId = firstText(target.projectId, target.teamId, target.scopeId);
    const blob = await client.readResourceBlob({
      projectId: projectId ?? (path && DEFAULT_PROJECT_ID),
      path,
      src: uri,
      sessionId: target.sessionId,
      spaceId: target.spaceId,
    });
    return { blob, mime: blob.type };
  }

  return async function readRendererResource(
    target: RendererTarget,
    request: ResourceRequest = {},
  ): Promise<RendererResource> {
    // The resource that a request names is read alone: together with the target's own place it would be another one.
    const named = firstText(request.uri, request.path) ? request : target;
    const uri = firstText(named.uri);
    const path = firstText(named.path);
    if (!uri && !path) {
      const { content: text, mime = 'text/plain' } = target;
      if (typeof text !== 'string') throw new Error('[INVALID_ARGUMENT] resource uri or path is required');
      // Counts UTF-8 bytes, not characters: `'é'` has length 1 but gives 2.
      return { mime, byteCount: new TextEncoder().encode(text).byteLength, text, path: '', editable: false };
    }

    const found = await find(target, uri, path);
    // `||` rather than `??`, because a blob of unknown type has `''` as its type and must fall
    // through to the target's.
    const mime = found.mime || target.mime || UNKNOWN_MEDIA_TYPE;
    const shownPath = found.path || path || uri || '';
    const { size: byteCount } = found.blob;
    const common = { mime, byteCount, path: shownPath, editable: isEditablePath(shownPath) };
    if (request.as === 'bytes') return { ...common, bytes: new Uint8Array(await found.blob.arrayBuffer()) };
    if (request.as === 'dataUrl') return { ...common, dataUrl: await toDataUrl(found.blob, mime) };
    return { ...common, text: await readFileText(found.blob) };
  };
}

export type ReadRendererResource = ReturnType<typeof createRendererResources>;
