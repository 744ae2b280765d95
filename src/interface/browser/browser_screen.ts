import { atom, readonlyType } from 'nanostores';
import { completeProxyAddress } from '../../shared/addresses';
import { notify } from '../design/notify';
import { changerOf } from '../stores/change_state';
import { onPossibleChange } from '../stores/window_news';
import { createAddressBar } from './address/address_bar';
import type { BrowserShortcut } from './browser_shortcuts';
import { getBrowserTexts } from './browser_texts';
import { findActiveTab, type InAppBrowser, type InAppBrowserState } from './in_app_browser';
import { createAgentBrowser } from './relay/browser_driver';
import { createRelayTabs } from './relay/relay_tabs';

/** A proxy that the user types for one tab. Its login stays here only while the dialog is open. */
export interface ProxyDialog {
  /** Another tab, or the active one's page again. */
  readonly mode: 'new' | 'reopen';
  readonly proxy: string;
  /** The address for the new tab. */
  readonly url: string;
  readonly error: string | null;
  readonly isOpening: boolean;
}

interface BrowserScreenState {
  /** The extensions stand in place of the page. */
  readonly isExtensionsOpen: boolean;
  /** Reopening a tab with another proxy closes the old one. */
  readonly closeOriginal: boolean;
  readonly proxyDialog: ProxyDialog | null;
}

interface BrowserScreenSurroundings {
  browser: InAppBrowser;
  address: Pick<Location, 'hash'>;
  /** The address of the screen where the user last worked. */
  lastWorkspaceHash(): string;
}

export function createBrowserScreen({ browser, address, lastWorkspaceHash }: BrowserScreenSurroundings) {
  const state = atom<BrowserScreenState>({
    isExtensionsOpen: false,
    closeOriginal: false,
    proxyDialog: null,
  });
  const change = changerOf(state);
  const addressBar = createAddressBar(browser, (url) => notify.error(getBrowserTexts().foreignAddress(url)));
  const relayTabs = createRelayTabs();
  const agentBrowser = createAgentBrowser();

  /** The list stays as it was when the host doesn't answer. */
  const refreshExtensions = () => void browser.refreshExtensions().catch(() => {});
  let isPageShown: boolean | undefined;

  /** The host sends pictures of the active tab only while it is on show. */
  function showPage(isShown: boolean): void {
    if (isShown === isPageShown) return;
    isPageShown = isShown;
    browser.setVisible(isShown).catch(() => {});
  }
  const updatePage = () => showPage(browser.state.get().tabs.length > 0 && !state.get().isExtensionsOpen);

  const closeExtensions = () => change({ isExtensionsOpen: false });

  /** The host brings the page forward for whoever has opened one or is to answer one's question. */
  let wasVisible = false;
  function followReveal({ isVisible }: Pick<InAppBrowserState, 'isVisible'>): void {
    if (isVisible && !wasVisible) closeExtensions();
    wasVisible = isVisible;
  }

  function closeProxyDialog(): void {
    // The dialog has told it.
    if (state.get().proxyDialog?.error) browser.clearTabError();
    change({ proxyDialog: null });
  }

  function changeProxyDialog(changes: Partial<ProxyDialog>): void {
    const { proxyDialog } = state.get();
    if (proxyDialog) change({ proxyDialog: { ...proxyDialog, ...changes } });
  }

  /** Without a proxy the default one serves. */
  async function openTab(proxy?: string): Promise<void> {
    closeExtensions();
    await addressBar.expectTab(async () => {
      const result = await (proxy === undefined ? browser.newTab() : browser.newTab({ proxy }));
      return Boolean(result?.tabId);
    });
  }

  return {
    state: readonlyType(state),
    addressBar,
    relayTabs,
    agentBrowser,

    start(): () => void {
      refreshExtensions();
      void browser.refreshProxies();
      const removals = [
        relayTabs.start(),
        onPossibleChange(() => {
          if (state.get().isExtensionsOpen) refreshExtensions();
        }),
        agentBrowser.start(),
        addressBar.start(),
        browser.state.subscribe(followReveal),
        browser.state.subscribe(updatePage),
        state.listen(updatePage),
        () => showPage(false),
      ];
      return () => {
        for (const remove of removals) remove();
      };
    },

    async submitAddress(): Promise<void> {
      if (addressBar.state.get().text.trim() === '') return;
      closeExtensions();
      await addressBar.submit();
    },

    openTab,

    /** Answers whether there was a tab to do it to. */
    runShortcut(shortcut: BrowserShortcut): boolean {
      const tab = findActiveTab(browser.state.get());
      if (shortcut === 'new-tab') void openTab();
      else if (!tab) return false;
      else if (shortcut === 'address') addressBar.select();
      else if (shortcut === 'reload') void browser.reload();
      else if (shortcut === 'back') void browser.goBack();
      else if (shortcut === 'forward') void browser.goForward();
      else void browser.close(tab.id);
      return true;
    },

    async reopenTab(proxy: string): Promise<void> {
      const tab = findActiveTab(browser.state.get());
      if (!tab) return;
      closeExtensions();
      await browser.reopenWithProxy({ tabId: tab.id, proxy, closeOriginal: state.get().closeOriginal });
    },

    toggleExtensions(): void {
      const isExtensionsOpen = !state.get().isExtensionsOpen;
      change({ isExtensionsOpen });
      if (isExtensionsOpen) refreshExtensions();
    },

    setCloseOriginal: (closeOriginal: boolean) => change({ closeOriginal }),

    openProxyDialog: (mode: ProxyDialog['mode']) =>
      change({ proxyDialog: { mode, proxy: '', url: '', error: null, isOpening: false } }),
    changeProxyDialog,
    closeProxyDialog,

    async submitProxyDialog(): Promise<void> {
      const { proxyDialog, closeOriginal } = state.get();
      if (!proxyDialog || proxyDialog.isOpening) return;
      const proxy = completeProxyAddress(proxyDialog.proxy);
      if (proxy === '') {
        changeProxyDialog({ error: getBrowserTexts().proxyMissing });
        return;
      }
      changeProxyDialog({ error: null, isOpening: true });
      const tab = proxyDialog.mode === 'reopen' ? findActiveTab(browser.state.get()) : undefined;
      const url = proxyDialog.url.trim();
      const result = tab
        ? await browser.reopenWithProxy({ tabId: tab.id, proxy, closeOriginal })
        : await browser.newTab({ proxy, ...(url && { url }) });
      if (result?.error) {
        changeProxyDialog({ error: result.error, isOpening: false });
        return;
      }
      closeProxyDialog();
      closeExtensions();
      if (!tab) addressBar.select();
    },

    returnToWorkspace(): void {
      address.hash = lastWorkspaceHash();
    },

    openProxySettings(): void {
      address.hash = '#settings?tab=advanced';
    },
  };
}

export type BrowserScreen = ReturnType<typeof createBrowserScreen>;
