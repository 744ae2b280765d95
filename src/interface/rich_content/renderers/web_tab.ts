import { atom, readonlyType } from 'nanostores';
import type { InAppBrowser } from '../../browser/in_app_browser';
import { formatErrorMessage } from '../../design/notify';

type WebTabState =
  | { readonly status: 'opening' }
  | { readonly status: 'open'; readonly tabId: string }
  /** The window has no browser, or the address went elsewhere. */
  | { readonly status: 'refused'; readonly reason?: string };

/** Who shows the window's browser now: only its last keeper may hide it. */
let keeper: object | null = null;

interface WindowBrowser extends Pick<InAppBrowser, 'open' | 'navigate' | 'activate' | 'setVisible'> {
  /** Whether the user hasn't closed the tab. */
  hasTab(tabId: string): boolean;
}

/** One page of the web beside others: a tab of the window's browser, of which only the active one can be seen. */
export function createWebTab(browser: WindowBrowser) {
  const state = atom<WebTabState>({ status: 'opening' });
  const own = {};
  let shownAddress = '';

  async function open(address: string): Promise<void> {
    state.set({ status: 'opening' });
    const tab = await browser.open({ url: address, stayOnCurrentRoute: true });
    state.set(tab?.tabId ? { status: 'open', tabId: tab.tabId } : { status: 'refused', reason: tab?.error });
  }

  async function bringUp(address: string): Promise<void> {
    const known = state.get();
    if (known.status === 'open' && browser.hasTab(known.tabId)) {
      await browser.activate(known.tabId);
      if (address !== shownAddress) await browser.navigate(address);
    } else {
      await open(address);
    }
    shownAddress = address;
    // Another tab may have taken its place meanwhile.
    if (keeper === own && state.get().status === 'open') await browser.setVisible(true);
  }

  return {
    state: readonlyType(state),

    /** Shows the address until the returned function is called. */
    show(address: string): () => void {
      keeper = own;
      bringUp(address).catch((error) => state.set({ status: 'refused', reason: formatErrorMessage(error) }));
      return () => {
        if (keeper !== own) return;
        keeper = null;
        browser.setVisible(false).catch(() => {});
      };
    },
  };
}

export type WebTab = ReturnType<typeof createWebTab>;
