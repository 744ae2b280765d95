import { atom, type ReadableAtom, readonlyType } from 'nanostores';
import type { BrowserTabDto } from '../../../shared/api/browser_tabs';
import type { InAppBrowser } from '../../browser/in_app_browser';
import { formatErrorMessage } from '../../design/notify';

type WebTabState =
  | { readonly status: 'opening' }
  /** The last tab shows. Each has taken the place of the one before it, as a link's new tab does. */
  | { readonly status: 'open'; readonly tabIds: readonly string[] }
  /** The window has no browser, or the address went elsewhere. */
  | { readonly status: 'refused'; readonly reason?: string };

/** Who shows the window's browser now: only its last keeper may hide it. */
let keeper: object | null = null;

interface WindowBrowser extends Pick<InAppBrowser, 'open' | 'navigate' | 'activate' | 'setVisible'> {
  readonly state: ReadableAtom<{
    readonly tabs: readonly Pick<BrowserTabDto, 'id' | 'openerId'>[];
    readonly activeTabId: string | null;
  }>;
}

/** One page of the web beside others: a tab of the window's browser, of which only the active one can be seen. */
export function createWebTab(browser: WindowBrowser) {
  const state = atom<WebTabState>({ status: 'opening' });
  const own = {};
  let shownAddress = '';
  let shownTarget: object | undefined;

  const listTabIds = () => {
    const known = state.get();
    return known.status === 'open' ? known.tabIds : [];
  };
  const findTab = (tabId: string) => browser.state.get().tabs.find(({ id }) => id === tabId);

  async function open(address: string): Promise<void> {
    state.set({ status: 'opening' });
    const tab = await browser.open({ url: address, stayOnCurrentRoute: true });
    state.set(
      tab?.tabId ? { status: 'open', tabIds: [tab.tabId] } : { status: 'refused', reason: tab?.error },
    );
  }

  async function bringUp(address: string, target: object): Promise<void> {
    // Whoever opens the page anew wants itself, not what its links have opened.
    const tabIds = listTabIds().slice(0, target === shownTarget ? undefined : 1);
    shownTarget = target;
    const last = tabIds.findLastIndex(findTab);
    const tabId = tabIds[last];
    if (tabId) {
      state.set({ status: 'open', tabIds: tabIds.slice(0, last + 1) });
      await browser.activate(tabId);
      if (address !== shownAddress) await browser.navigate(address);
    } else {
      await open(address);
    }
    shownAddress = address;
    // Another tab may have taken its place meanwhile.
    if (keeper === own && state.get().status === 'open') await browser.setVisible(true);
  }

  /** From when the tab has come up, whichever is active in the browser shows in its place. */
  function followActiveTab(): () => void {
    let isUp = false;
    const stop = browser.state.subscribe(({ activeTabId }) => {
      const tabIds = listTabIds();
      if (!activeTabId || tabIds.length === 0) return;
      const isShown = activeTabId === tabIds.at(-1);
      isUp ||= isShown;
      if (isShown || !isUp) return;
      const place = tabIds.indexOf(activeTabId);
      state.set({
        status: 'open',
        tabIds: place === -1 ? [...tabIds, activeTabId] : tabIds.slice(0, place + 1),
      });
    });
    return () => {
      stop();
      // What an agent or another screen has put there isn't this page's to come back to.
      const tabIds = listTabIds();
      const strange = tabIds.findIndex(
        (id, place) => place > 0 && !tabIds.includes(findTab(id)?.openerId ?? ''),
      );
      if (strange !== -1) state.set({ status: 'open', tabIds: tabIds.slice(0, strange) });
    };
  }

  return {
    state: readonlyType(state),

    /** Shows the address until the returned function is called. */
    show(address: string, target: object): () => void {
      keeper = own;
      bringUp(address, target).catch((error) =>
        state.set({ status: 'refused', reason: formatErrorMessage(error) }),
      );
      const stopFollowing = followActiveTab();
      return () => {
        stopFollowing();
        if (keeper !== own) return;
        keeper = null;
        browser.setVisible(false).catch(() => {});
      };
    },
  };
}

export type WebTab = ReturnType<typeof createWebTab>;
