import type { PageStorage } from '../stores/page_storage';

const RETRY_MS = 400;
const LONGEST_WAIT_MS = 5000;

interface PageReloadSurroundings {
  /** Lives as long as the window. */
  storage: PageStorage;
  /** Names the running build; the next one may reload again. */
  build: string;
  /** The page's address without its hash. */
  address: string;
  fetch(address: string, options: RequestInit): Promise<Pick<Response, 'ok' | 'status' | 'text'>>;
  reload(): void;
}

/** Reloads the page once the application's files are in place again, but only once for each route and build. */
export function createPageReload({ storage, build, address, fetch, reload }: PageReloadSurroundings) {
  async function isPageServed(): Promise<boolean> {
    try {
      const answer = await fetch(address, { cache: 'no-store' });
      return (answer.ok || answer.status === 0) && /<html|<!doctype html>/i.test(await answer.text());
    } catch {
      return false;
    }
  }

  return async function reloadWhenIndexServed(routeId: string, isWanted: () => boolean): Promise<void> {
    const key = `tessarin.reloaded-for.${routeId}` as const;
    if (storage.read(key) === build) return;
    const end = Date.now() + LONGEST_WAIT_MS;
    while (Date.now() < end && !(await isPageServed())) {
      await new Promise((resolve) => setTimeout(resolve, RETRY_MS));
    }
    if (!isWanted()) return;
    storage.write(key, build);
    // Without the mark the page could reload for ever.
    if (storage.read(key) === build) reload();
  };
}
