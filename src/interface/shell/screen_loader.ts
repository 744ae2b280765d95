import { atom, readonlyType } from 'nanostores';
import type { RoutedPageProps } from '../navigation/routes';
import type { RoutedPage, ScreenTable } from './areas';
import { createFetchedPage, type FetchedPage } from './fetched_page';

type ShownScreen = { readonly routeId: string } & (
  | FetchedPage<RoutedPageProps>
  | { readonly status: 'absent' }
);

interface ScreenLoaderSurroundings {
  screens: Pick<ScreenTable, 'routed' | 'fetched'>;
  /** Adds to a page's fetching what has to be there before it shows. */
  prepare?: <Page>(load: () => Promise<Page>) => () => Promise<Page>;
  /** Called when a page's file is gone, as after an update. */
  onFileMissing(routeId: string): void;
  firstPaint?: Promise<void>;
}

/** Finds the page of a route, and fetches it when it is shown for the first time. */
export function createScreenLoader({
  screens,
  prepare = (load) => load,
  onFileMissing,
  firstPaint,
}: ScreenLoaderSurroundings) {
  const pages = new Map<string, RoutedPage>(Object.entries(screens.routed));
  const fetchedPages = new Map(
    Object.entries(screens.fetched).map(([routeId, load]) => {
      const loadPage = prepare(async () => (await load()).default);
      return [routeId, createFetchedPage(loadPage, () => onFileMissing(routeId), firstPaint)];
    }),
  );
  const screen = atom<ShownScreen>({ status: 'absent', routeId: '' });
  let stopFollowing = () => {};

  return {
    screen: readonlyType(screen),

    show(routeId: string): void {
      stopFollowing();
      const Page = pages.get(routeId);
      const fetched = fetchedPages.get(routeId);
      if (fetched) {
        fetched.fetch();
        stopFollowing = fetched.page.subscribe((page) => screen.set({ routeId, ...page }));
      } else {
        screen.set(Page ? { status: 'ready', routeId, Page } : { status: 'absent', routeId });
      }
    },
  };
}
