/*
 * Gets hold of the bytes behind a resource's details by sending each kind of locator to its part
 * of the blob cache: attachments, task artifacts or project files. Project files may have a second
 * path to fall back on. `peekResource` looks without loading, `acquireCurrentResource` renews a
 * project's paths before it acquires, and `readBlob` turns the cached result into a blob.
 */
import { failureDetails } from '../../../shared/api/failure';
import {
  acquireAttachment,
  acquireProjectResource,
  acquireTaskArtifact,
  type CachedResource,
  peekAttachment,
  peekProjectResource,
  peekTaskArtifact,
  renewProjectResource,
} from '../../resources/resource_blob_cache';
import { daemonStatus } from '../../stores/daemon_status_store';
import { describeFailure } from '../../texts/failure_text';
import type { ResourceDetails } from './resource_details';

/** Who asks for a file outside of any session. */
const NO_SESSION = 'principal';

export function describeReadFailure(error: unknown): {
  message: string;
  errorCode: string;
  isForbidden: boolean;
} {
  const { code = '' } = failureDetails(error);
  // A code that begins with `FORBIDDEN` becomes the single `FORBIDDEN_RESOURCE`, which `isMissing`
  // does not match, so a refusal alone does not lead to the fallback.
  const isForbidden = code.startsWith('FORBIDDEN');
  return {
    message: describeFailure(error),
    errorCode: isForbidden ? 'FORBIDDEN_RESOURCE' : code,
    isForbidden,
  };
}

/** Who has the file says so in one of these ways. */
const isMissing = (error: unknown): boolean =>
  /NOT_FOUND$|^ENOENT$|^HTTP_404$/i.test(describeReadFailure(error).errorCode);

const ownerOf = ({ owner: { sessionId, turnId, spaceId } }: ResourceDetails) => ({
  sessionId: sessionId || NO_SESSION,
  turnId,
  spaceId,
});

/** The resource if it is loaded already, without a reference to give back. */
export function peekResource(details: ResourceDetails): CachedResource | null {
  const { locator, paths, owner } = details;
  if (locator.kind === 'attachment') return peekAttachment(locator.attachmentId, owner.sessionId);
  if (locator.kind === 'task') return peekTaskArtifact(locator.taskId, locator.index);
  const peek = (path: string) => peekProjectResource(owner.projectId ?? '', path, ownerOf(details));
  return peek(paths.primary) ?? (paths.fallback ? peek(paths.fallback) : null);
}

/** Whoever acquires a resource gives it back with `releaseResource`. */
export async function acquireResource(details: ResourceDetails): Promise<CachedResource> {
  const { locator, paths, owner, mimeType } = details;
  if (locator.kind === 'attachment') return acquireAttachment(locator.attachmentId, owner.sessionId);
  if (locator.kind === 'task') {
    const { taskId: execId, index, filename } = locator;
    return acquireTaskArtifact({
      execId,
      index,
      filename,
      mimeType,
      endpoint: daemonStatus.get()?.daemonUrl,
    });
  }
  const acquire = (path: string) => acquireProjectResource(owner.projectId ?? '', path, ownerOf(details));
  try {
    // `await` keeps a rejection inside the `try`; a bare return would carry it past the fallback.
    return await acquire(paths.primary);
  } catch (error) {
    // `FILE_NOT_FOUND`, `ENOENT` or `HTTP_404` lead on to the fallback; for a whole path any
    // failure does. Should the fallback fail too, its error is the one thrown.
    const mayLieElsewhere = isMissing(error) || details.isWholePath;
    if (!paths.fallback || !mayLieElsewhere) throw error;
    return acquire(paths.fallback);
  }
}

/** The same as it is now: a project's file may have changed since it was read. */
export function acquireCurrentResource(details: ResourceDetails): Promise<CachedResource> {
  const { locator, paths, owner } = details;
  if (locator.kind === 'project') {
    // Both are renewed, since either may be the one that answers.
    for (const path of [paths.primary, paths.fallback]) {
      if (path) renewProjectResource(owner.projectId ?? '', path);
    }
  }
  return acquireResource(details);
}

export async function readBlob({ blob, blobUrl }: CachedResource): Promise<Blob> {
  if (blob) return blob;
  const response = await fetch(blobUrl);
  // `fetch` resolves on a 404 or 500 too, so the status needs its own check.
  if (!response.ok) throw new Error(`HTTP ${response.status}`);
  return response.blob();
}
