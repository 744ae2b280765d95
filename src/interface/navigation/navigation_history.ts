import { atom, readonlyType } from 'nanostores';

interface NavigationAvailability {
  readonly canGoBack: boolean;
  readonly canGoForward: boolean;
  /** `enabled-unknown` where nothing tells how far the history reaches: both ways stay open then. */
  readonly source: 'navigation-api' | 'enabled-unknown';
}

/** The part of the window that the history needs. */
interface HistoryPage extends Pick<EventTarget, 'addEventListener'> {
  readonly location: Pick<Location, 'hash'>;
  readonly history: Pick<History, 'back' | 'forward' | 'replaceState' | 'state'>;
  readonly navigation?: Pick<EventTarget, 'addEventListener'> & {
    readonly canGoBack: boolean;
    readonly canGoForward: boolean;
    readonly currentEntry: { readonly key: string } | null;
    traverseTo(key: string): { readonly finished?: Promise<unknown> };
    back(): { readonly finished?: Promise<unknown> };
    forward(): { readonly finished?: Promise<unknown> };
  };
}

export function createNavigationHistory(page?: HistoryPage) {
  const listeners = new Set<() => void>();

  function readNavigationAvailability(): NavigationAvailability {
    if (!page) return { canGoBack: false, canGoForward: false, source: 'enabled-unknown' };
    const { navigation } = page;
    if (!navigation) return { canGoBack: true, canGoForward: true, source: 'enabled-unknown' };
    const { canGoBack, canGoForward } = navigation;
    return { canGoBack, canGoForward, source: 'navigation-api' };
  }

  const state = atom(readNavigationAvailability());

  function handleChange(): void {
    const next = readNavigationAvailability();
    const { canGoBack, canGoForward } = state.get();
    if (next.canGoBack !== canGoBack || next.canGoForward !== canGoForward) state.set(next);
    for (const listener of [...listeners]) listener();
  }

  /** By the window's own steps: pages in frames may have made some since, which lead nowhere once they are closed. */
  function step(way: 'back' | 'forward'): void {
    if (page?.navigation)
      page.navigation[way]().finished?.catch(() => {}); // There is none, or another came in between.
    else page?.history[way]();
  }

  for (const name of ['hashchange', 'popstate']) page?.addEventListener(name, handleChange);
  for (const name of ['currententrychange', 'navigatesuccess']) {
    page?.navigation?.addEventListener(name, handleChange);
  }

  return {
    /** For components. */
    navigationHistory: readonlyType(state),
    readNavigationAvailability,

    /** Called after every step and every change of the address. */
    onNavigationHistoryChange(listener: () => void): () => void {
      listeners.add(listener);
      return () => {
        listeners.delete(listener);
      };
    },

    /** The answer leads back to the step at which the window is now. */
    rememberPlace(): () => void {
      const { navigation, history, location } = page ?? {};
      const key = navigation?.currentEntry?.key;
      const hash = location?.hash;
      return () => {
        if (key !== undefined && navigation?.currentEntry?.key !== key)
          navigation?.traverseTo(key).finished?.catch(() => {}); // Another step has come in between.
        else if (hash !== undefined) history?.replaceState(history.state, '', hash);
      };
    },

    canGoBack: () => state.get().canGoBack,
    canGoForward: () => state.get().canGoForward,
    goBack: () => step('back'),
    goForward: () => step('forward'),
  };
}

export type NavigationHistory = ReturnType<typeof createNavigationHistory>;

const pageHistory = createNavigationHistory(typeof window === 'undefined' ? undefined : window);
export const {
  navigationHistory,
  readNavigationAvailability,
  onNavigationHistoryChange,
  rememberPlace,
  canGoBack,
  canGoForward,
  goBack,
  goForward,
} = pageHistory;
