import { atom, readonlyType } from 'nanostores';
import type { PageLoader, RoutedPage, ScreenTable } from './areas';

export type ShownScreen =
  | { readonly status: 'ready'; readonly routeId: string; readonly Page: RoutedPage }
  | { readonly status: 'loading' | 'absent'; readonly routeId: string }
  | { readonly status: 'failed'; readonly routeId: string; readonly message: string };

const MISSING_FILE_FAILURES = [
  'Failed to fetch dynamically imported module',
  'Importing a module script failed',
];

export interface ScreenLoaderSurroundings {
  screens: Pick<ScreenTable, 'routed' | 'fetched'>;
  /** Called when a page's file is gone, as after an update. */
  onFileMissing(routeId: string): void;
}

/** Finds the page of a route, and fetches it when it is shown for the first time. */
export function createScreenLoader({ screens, onFileMissing }: ScreenLoaderSurroundings) {
  const pages = new Map<string, RoutedPage | null>(Object.entries(screens.routed));
  const loaders = new Map<string, PageLoader | null>(Object.entries(screens.fetched));
  const screen = atom<ShownScreen>({ status: 'absent', routeId: '' });

  async function fetchPage(routeId: string, load: PageLoader): Promise<void> {
    const loading: ShownScreen = { status: 'loading', routeId };
    screen.set(loading);
    try {
      const { default: Page } = await load();
      pages.set(routeId, Page);
      if (screen.get() === loading) screen.set({ status: 'ready', routeId, Page });
    } catch (error) {
      if (screen.get() !== loading) return;
      const message = error instanceof Error ? error.message : String(error);
      screen.set({ status: 'failed', routeId, message });
      if (!MISSING_FILE_FAILURES.some((failure) => message.includes(failure))) return;
      console.warn('[Router] Chunk file missing, waiting for index.html before reload...', error);
      onFileMissing(routeId);
    }
  }

  return {
    screen: readonlyType(screen),

    show(routeId: string): void {
      const Page = pages.get(routeId);
      const load = loaders.get(routeId);
      if (Page) screen.set({ status: 'ready', routeId, Page });
      else if (load) fetchPage(routeId, load);
      else screen.set({ status: 'absent', routeId });
    },
  };
}
