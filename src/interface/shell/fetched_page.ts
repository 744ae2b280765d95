import { atom, readonlyType } from 'nanostores';
import type { ComponentType } from 'react';
import { messageOf } from '../../shared/api/failure';

export type FetchedPage<Props> =
  | { readonly status: 'loading' }
  | { readonly status: 'ready'; readonly Page: ComponentType<Props> }
  | { readonly status: 'failed'; readonly message: string };

const MISSING_FILE_FAILURES = [
  'Failed to fetch dynamically imported module',
  'Importing a module script failed',
];

/**
 * A page in a file of its own. `onFileMissing` is called when that is gone, as after an update. Nothing is fetched
 * before `firstPaint` completes: it would take time from the window's first picture.
 */
export function createFetchedPage<Props>(
  load: () => Promise<ComponentType<Props>>,
  onFileMissing: () => void,
  firstPaint?: Promise<void>,
) {
  const page = atom<FetchedPage<Props>>({ status: 'loading' });
  let isUnderWay = false;

  /** Does nothing while the page is there or on its way; after a failure it tries again. */
  async function fetch(): Promise<void> {
    if (isUnderWay || page.get().status === 'ready') return;
    isUnderWay = true;
    page.set({ status: 'loading' });
    await firstPaint;
    try {
      page.set({ status: 'ready', Page: await load() });
    } catch (error) {
      const message = messageOf(error);
      page.set({ status: 'failed', message });
      if (MISSING_FILE_FAILURES.some((failure) => message.includes(failure))) {
        console.warn('[Router] Chunk file missing, waiting for index.html before reload...', error);
        onFileMissing();
      }
    }
    isUnderWay = false;
  }

  return { page: readonlyType(page), fetch };
}
