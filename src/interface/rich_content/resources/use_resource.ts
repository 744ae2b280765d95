import { type RefCallback, useCallback, useEffect, useState } from 'react';
import { scrollContainerOf } from '../../design/scroll_container';
import { holdResource } from '../../resources/hold_resource';
import type { CachedResource } from '../../resources/resource_blob_cache';
import { onDaemonReconnected } from '../../stores/daemon_status_store';
import { acquireResource, describeReadFailure, peekResource } from './acquire_resource';
import type { ResourceDetails } from './resource_details';

/** How far outside the visible part a resource starts to load. */
const MARGIN = '480px 0px';

type LoadedResource =
  | { status: 'loading' }
  | ({ status: 'error' } & ReturnType<typeof describeReadFailure>)
  | { status: 'ready'; resource: CachedResource };

const LOADING: LoadedResource = { status: 'loading' };

/** Wide tables and code scroll too, but not up and down. */
function findScroller(element: Element): Element | null {
  const container = scrollContainerOf(element);
  if (!container || container.scrollHeight > container.clientHeight) return container;
  return findScroller(container);
}

/** Answers true once the element has come near the visible part; another key starts anew. */
function useNearView(key: string): [isNear: boolean, watch: RefCallback<Element>] {
  const [nearKey, setNearKey] = useState('');
  const watch = useCallback(
    (element: Element | null) => {
      if (!element) return;
      const options = { root: findScroller(element), rootMargin: MARGIN, scrollMargin: MARGIN };
      const observer = new IntersectionObserver((entries) => {
        if (entries.some(({ isIntersecting }) => isIntersecting)) setNearKey(key);
      }, options);
      observer.observe(element);
      return () => observer.disconnect();
    },
    [key],
  );
  return [nearKey === key, watch];
}

/** Loads a resource when the element that waits for it comes near, and gives it back when that goes. */
export function useResource(details: ResourceDetails): [LoadedResource, RefCallback<Element>] {
  const { locator, paths, owner, mimeType } = details;
  const key = JSON.stringify([locator, paths, owner, mimeType]);
  const [isNear, watch] = useNearView(key);
  const [loaded, setLoaded] = useState<{ key: string; value: LoadedResource }>({ key: '', value: LOADING });
  const peeked = loaded.key === key ? null : peekResource(details);
  const isWanted = isNear || peeked !== null || loaded.key === key;
  const hasFailed = loaded.key === key && loaded.value.status === 'error';
  const [attempt, setAttempt] = useState(0);

  useEffect(() => {
    if (hasFailed) return onDaemonReconnected(() => setAttempt((count) => count + 1));
  }, [hasFailed]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the key says all that matters of the details.
  useEffect(() => {
    if (!isWanted) return;
    return holdResource(
      acquireResource(details),
      (resource) => setLoaded({ key, value: { status: 'ready', resource } }),
      (error) => setLoaded({ key, value: { status: 'error', ...describeReadFailure(error) } }),
    );
  }, [key, isWanted, attempt]);

  if (loaded.key === key) return [loaded.value, watch];
  return [peeked ? { status: 'ready', resource: peeked } : LOADING, watch];
}
