import { type CachedResource, releaseResource } from './resource_blob_cache';

/** Hands over a resource as soon as it is there, and gives it back once the returned function is called. */
export function holdResource(
  acquired: Promise<CachedResource>,
  onReady: (resource: CachedResource) => void,
  onFailure: (error: unknown) => void,
): () => void {
  let isOver = false;
  let held: CachedResource | null = null;
  acquired.then(
    (resource) => {
      if (isOver) {
        releaseResource(resource);
        return;
      }
      held = resource;
      onReady(resource);
    },
    (error) => {
      if (!isOver) onFailure(error);
    },
  );
  return () => {
    isOver = true;
    releaseResource(held);
  };
}
