import { acquireProjectResource, peekProjectResource, releaseResource } from './resource_blob_cache';

const running = new Set<string>();

/** Loads a project's file, such as an agent's picture, before it is shown; once at a time, and without a word. */
export function prefetchResourcePreview(ownerId: string, path: string, spaceId?: string | null): void {
  const projectId = ownerId.trim();
  const file = path.trim().replace(/^(?:image|file):\/\//i, '');
  const scope = spaceId ? { spaceId } : {};
  if (!projectId || !file || /^https?:\/\//i.test(file) || peekProjectResource(projectId, file, scope))
    return;
  const key = [spaceId ?? '', projectId, file].join('\0');
  if (running.has(key)) return;
  running.add(key);
  acquireProjectResource(projectId, file, scope)
    .then(releaseResource, () => undefined)
    .finally(() => running.delete(key));
}
