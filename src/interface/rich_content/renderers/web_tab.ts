import { atom, type ReadableAtom, readonlyType } from 'nanostores';
import type { BrowserTabDto } from '../../../shared/api/browser_tabs';
import type { InAppBrowser } from '../../browser/in_app_browser';

type WebTabState =
  | { readonly status: 'opening' }
  | {
      readonly status: 'open';
      /** The user's tabs. Each has taken the place of the one before it, as a link's new tab does. */
      readonly own: readonly string[];
      /** Tabs that an agent or another screen shows over them, with those that these have opened. */
      readonly guests: readonly string[];
    }
  /** The window has no browser, or the address went elsewhere. */
  | { readonly status: 'refused'; readonly reason?: string };

/** Who shows the window's browser now: only its last keeper may hide it. */
let keeper: object | null = null;

type Tab = Pick<BrowserTabDto, 'id' | 'url' | 'canGoBack' | 'openerId' | 'isAgents'>;

interface WindowBrowser
  extends Pick<InAppBrowser, 'open' | 'navigate' | 'activate' | 'setVisible' | 'close'> {
  readonly state: ReadableAtom<{
    readonly tabs: readonly Tab[];
    readonly activeTabId: string | null;
  }>;
}

/** A server may have sent the first page of a tab on to another address. */
const isAt = ({ url, canGoBack }: Tab, address: string) =>
  !canGoBack || url === (URL.canParse(address) ? new URL(address).href : address);

const upTo = (tabIds: readonly string[], tabId: string) => tabIds.slice(0, tabIds.indexOf(tabId) + 1);

/** One page of the web beside others: a tab of the window's browser, of which only the active one can be seen. */
export function createWebTab(browser: WindowBrowser) {
  const state = atom<WebTabState>({ status: 'opening' });
  const self = {};
  let lastWish: unknown;
  let shownTarget: object | undefined;
  let isClosed = false;

  const findTab = (tabId: string) => browser.state.get().tabs.find(({ id }) => id === tabId);

  async function open(address: string, own: readonly string[]): Promise<void> {
    if (own.length === 0) state.set({ status: 'opening' });
    const tab = await browser.open({ url: address, stayOnCurrentRoute: true });
    if (!tab?.tabId) {
      state.set({ status: 'refused', reason: tab?.error });
      return;
    }
    state.set({ status: 'open', own: [...new Set([...own, tab.tabId])], guests: [] });
    if (isClosed) close();
    // Another tab may have taken its place meanwhile.
    if (keeper === self) await browser.setVisible(true);
  }

  function hide(): void {
    if (keeper !== self) return;
    keeper = null;
    browser.setVisible(false).catch(() => {});
  }

  /** The user is done with it, and with what its links have opened. An agent's page stays. */
  function close(): void {
    isClosed = true;
    // From now on it is out of sight, should its page ask whether it may be left.
    hide();
    const known = state.get();
    for (const id of known.status === 'open' ? known.own : [])
      if (!findTab(id)?.isAgents) browser.close(id).catch(() => {});
  }

  /** From when the tab has come up, whichever is active in the browser shows in its place. */
  function followActiveTab(): () => void {
    let isUp = false;
    return browser.state.subscribe(({ activeTabId }) => {
      const known = state.get();
      if (known.status !== 'open' || !activeTabId) return;
      const { own, guests } = known;
      const shownId = guests.at(-1) ?? own.at(-1) ?? '';
      isUp ||= activeTabId === shownId;
      if (activeTabId === shownId || !isUp) return;
      const show = (tabs: Partial<typeof known>) => state.set({ ...known, guests: [], ...tabs });
      const opener = findTab(findTab(activeTabId)?.openerId ?? '');
      const openerId = opener?.id ?? '';
      const home = own.findLast(findTab);
      if (own.includes(activeTabId)) show({ own: upTo(own, activeTabId) });
      else if (guests.includes(activeTabId)) show({ guests: upTo(guests, activeTabId) });
      else if (own.includes(openerId) && !opener?.isAgents)
        show({ own: [...upTo(own, openerId), activeTabId] });
      // An agent has closed its page.
      else if (home && !findTab(shownId)) browser.activate(home).catch(() => {});
      else show({ guests: [...upTo(guests, openerId), activeTabId] });
    });
  }

  return {
    state: readonlyType(state),
    close,

    /** Shows the window's browser until the returned function is called. */
    show(): () => void {
      keeper = self;
      const stopFollowing = followActiveTab();
      return () => {
        stopFollowing();
        const known = state.get();
        if (known.status === 'open') state.set({ ...known, guests: [] });
        hide();
      };
    },

    /**
     * Brings up the user's own page. Each new wish leads it to the address, and each new target too, wherever the page
     * has been meanwhile. Completes when it is there or stays.
     */
    async bringUp(address: string, target: object, wish: unknown): Promise<void> {
      const known = state.get();
      const isOpenedAnew = target !== shownTarget;
      // That wants the page itself, not what its links have opened.
      const own = (known.status === 'open' ? known.own : [])
        .slice(0, isOpenedAnew ? 1 : undefined)
        .filter(findTab);
      const first = findTab(own[0] ?? '');
      const isNew = wish !== lastWish || (isOpenedAnew && first !== undefined && !isAt(first, address));
      shownTarget = target;
      lastWish = wish;
      // A tab that an agent has in hand may be looked at, but goes nowhere else.
      const tabId = own.findLast((id) => !isNew || !findTab(id)?.isAgents);
      if (!tabId) {
        await open(address, own);
        return;
      }
      state.set({ status: 'open', own: upTo(own, tabId), guests: [] });
      // All at once, so that no other tab comes between. A page that asks whether it may be left has to be in sight.
      await Promise.all([
        browser.activate(tabId),
        browser.setVisible(true),
        isNew && browser.navigate(address),
      ]);
    },
  };
}

export type WebTab = ReturnType<typeof createWebTab>;
