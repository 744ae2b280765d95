import { randomInt } from 'node:crypto';
import type { ViewPort, ViewsPort } from '../../../platform/view_port';
import type { WindowPort } from '../../../platform/window_port';
import { withoutLogin } from '../../../shared/addresses';
import { pushesBridge } from '../../../shared/api/bridge/pushes.bridge';
import type {
  BrowserNewTabInput,
  BrowserReopenTabInput,
  BrowserTabOpResult,
  BrowserTabTooltipPayload,
  InAppBrowserExtension,
  InAppBrowserExtensionsResult,
} from '../../../shared/api/browser_records';
import type { BrowserTabsState } from '../../../shared/api/browser_tabs';
import { messageOf } from '../../../shared/api/failure';
import { ElementNames } from '../../call/browser/page/page_script';
import { createTabPage, type TabPage } from '../../call/browser/tab_page';
import type { TabViewHooks } from '../../call/browser/tab_view_adapter';
import { redactProxyCredentials } from '../../common/proxy_credentials';
import { browserTexts } from '../../common/texts/browser_texts';
import { resolveAddressBarInput } from '../../domainservice/browser/address_bar';
import { AgentTabs } from '../../domainservice/browser/agent_tabs';
import { BrowserTab, DIRECT_TAB_PROXY } from '../../domainservice/browser/browser_tab';
import { BrowserViewport } from '../../domainservice/browser/browser_viewport';
import {
  classifyUrlNavigation,
  isAllowedHttpUrl,
  isOAuthOrExternalAuthUrl,
  type UrlNavigation,
} from '../../domainservice/browser/navigation_policy';
import { TabCollection } from '../../domainservice/browser/tab_collection';
import { pushToPage } from '../window/window_push';
import type { BrowserExtensionService } from './browser_extension_service';
import type { BrowserProxyService, ResolvedBrowserProxy } from './browser_proxy_service';

interface InAppBrowserOptions {
  window: WindowPort;
  views: ViewsPort;
  proxies: BrowserProxyService;
  extensions: BrowserExtensionService;
  /** Hands an address to the system's program for it. */
  openExternal(url: string): Promise<void>;
  /** Leads the window to the browser's screen. */
  present(window: WindowPort): void;
}

interface OpenTabOptions {
  url: string;
  activate?: boolean;
  /** Also shows the browser's area. */
  revealViewport?: boolean;
  /** Opens another tab although one shows the same address. */
  allowDuplicate?: boolean;
  /** Sign-in pages stay in the tab instead of going to the system's browser. */
  allowAuthInApp?: boolean;
  /** `direct`, a preset's id or name, or a proxy address; nothing for the default. */
  proxy?: string | null;
  /** In place of `proxy`: the way of a tab that is open. */
  resolvedProxy?: ResolvedBrowserProxy;
  /** Rejects instead of answering with an error. */
  failClosed?: boolean;
  skipInitialLoad?: boolean;
  /** The page that opens the tab. The tab takes over the window that the page has opened for it, if there is one. */
  opener?: Opener;
}

interface Opener {
  tabId: string;
  /** Its page can still load something into the tab, or take something from it. */
  holdsTab?: boolean;
  takeOver?: () => ViewPort;
  /** What the window shows can't be had elsewhere. */
  isBound?: boolean;
}

export interface OpenTab extends TabPage {
  tab: BrowserTab;
  proxy: ResolvedBrowserProxy;
  allowAuthInApp: boolean;
  openerId: string | undefined;
  isHeldByOpener?: boolean;
  /** When its browser had ended by itself and the tab got this page in place of the one before. */
  restoredMs: number;
}

/** A page that ends its browser again within this time isn't loaded by itself any more. */
const RESTORE_PAUSE_MS = 60_000;

/** After so many pushes in so short a time, the next one waits a little. */
const MOST_PUSHES = 20;
const PUSHES_MS = 1_000;
const PUSH_PAUSE_MS = 100;
const LONGEST_LOGGED_ADDRESS = 200;
const REFUSAL_PAUSE_MS = 1_000;

const NEW_TAB_DEFAULT_URL = 'https://www.bing.com/';

function warn(message: string, error: unknown): void {
  console.warn(`[in-app-browser] ${message}`, redactProxyCredentials(messageOf(error)));
}

/** The user has gone elsewhere meanwhile, or the server had nothing to show. */
const isGivenUp = (message: string): boolean => message.startsWith('ERR_ABORTED');

const refusalOf = (address: string, reason: string): string =>
  `Address refused: ${redactProxyCredentials(address).slice(0, LONGEST_LOGGED_ADDRESS)} (${reason})`;

function createBrowserTabId(): string {
  const letters = randomInt(36 ** 6)
    .toString(36)
    .padStart(6, '0');
  return `tab_${Date.now().toString(36)}_${letters}`;
}

/** The tabs of one main window. Only the active one is ever drawn, and only while the interface shows them. */
export class InAppBrowserOrchestrator {
  readonly agentTabs = new AgentTabs();
  private readonly elementNames = new ElementNames();
  private readonly collection = new TabCollection();
  private readonly pages = new Map<string, OpenTab>();
  private stopFollowingSize: (() => void) | undefined;
  private isDestroyed = false;
  private isPushScheduled = false;
  private readonly pushTimes: number[] = [];
  private lastRefusalMs = Number.NEGATIVE_INFINITY;

  private window: WindowPort;

  constructor(private readonly options: InAppBrowserOptions) {
    this.window = options.window;
  }

  get proxies(): BrowserProxyService {
    return this.options.proxies;
  }

  getState(): BrowserTabsState {
    return {
      tabs: this.collection.list().map((tab) => ({
        ...tab.toDto(),
        openerId: this.pages.get(tab.id)?.openerId,
        ...(this.agentTabs.isManaged(tab.id) && { isAgents: true }),
      })),
      activeTabId: this.collection.activeTabId,
      isVisible: this.collection.isVisible,
    };
  }

  /** Every tab that is open, in the order of opening. */
  listTabs(): OpenTab[] {
    return this.collection
      .list()
      .map(({ id }) => this.pages.get(id))
      .filter((page) => page !== undefined);
  }

  findTab(tabId: string): OpenTab | undefined {
    return this.pages.get(tabId);
  }

  /** Nothing when the address went to the system's program for it or was refused. */
  async openTab(options: OpenTabOptions): Promise<BrowserTabOpResult | null> {
    const { activate = true, revealViewport = true, allowDuplicate = false, failClosed = false } = options;
    const { opener } = options;
    const navigation: UrlNavigation = opener?.isBound
      ? { action: 'in-app-tab', url: options.url }
      : classifyUrlNavigation(options.url);
    if (navigation.action === 'deny') {
      console.warn('[in-app-browser]', refusalOf(options.url, navigation.reason));
      return null;
    }
    const { url } = navigation;
    const staysInApp = () => options.allowAuthInApp || this.usesProxy(options);
    if (navigation.action === 'external-system' && !(isAllowedHttpUrl(navigation) && staysInApp())) {
      await this.openOutside(url);
      return null;
    }
    try {
      const proxy = options.resolvedProxy ?? this.proxies.resolveProxy(options.proxy);
      const { info } = proxy;
      const existing = allowDuplicate ? undefined : this.collection.findByUrl(url, info.proxyKey);
      if (existing) {
        if (activate) this.reveal(existing.id, revealViewport);
        return { tabId: existing.id, url: withoutLogin(existing.url), proxy: info };
      }
      const tabId = await this.createTab(url, proxy, options.allowAuthInApp ?? false, opener);
      if (!options.skipInitialLoad && !opener?.takeOver) void this.loadFirst(tabId, url);
      if (activate) this.reveal(tabId, revealViewport);
      else this.broadcastState();
      return { tabId, url: withoutLogin(url), proxy: info };
    } catch (error) {
      const message = redactProxyCredentials(messageOf(error));
      if (failClosed) throw new Error(message);
      console.warn('[in-app-browser] Tab not opened:', redactProxyCredentials(url), message);
      return { tabId: '', error: message };
    }
  }

  async newTab(input?: string | BrowserNewTabInput | null): Promise<BrowserTabOpResult | null> {
    const { url, proxy } = typeof input === 'string' ? { url: input, proxy: undefined } : (input ?? {});
    const target = url?.trim() ? resolveAddressBarInput(url) : NEW_TAB_DEFAULT_URL;
    return target ? this.openTab({ url: target, allowDuplicate: true, proxy }) : null;
  }

  /** A tab keeps its proxy for life, so another proxy means another tab. */
  async reopenTabWithProxy(input: BrowserReopenTabInput): Promise<BrowserTabOpResult | null> {
    const { tabId, proxy, closeOriginal } = input;
    const source = this.collection.get(tabId);
    if (!source) return { tabId: '', error: `[BROWSER_TAB_NOT_FOUND] ${tabId}` };
    const result = await this.openTab({
      url: source.url || NEW_TAB_DEFAULT_URL,
      allowDuplicate: true,
      allowAuthInApp: this.agentTabs.isManaged(tabId),
      proxy,
    });
    if (result?.tabId && !result.error && closeOriginal) {
      const { tabId: newTabId } = result;
      // Whoever asked for the new tab doesn't wait for an answer to the old one's question.
      void this.leaveTab(tabId).then(() => {
        if (!this.pages.has(tabId)) this.activateTab(newTabId);
      });
    }
    return result;
  }

  /** Completes when the page has loaded; a failed load rejects. */
  async navigateActiveTab(input: string): Promise<BrowserTabOpResult | null> {
    const target = resolveAddressBarInput(input);
    if (!target) return null;
    const active = this.activePage();
    if (!active) return this.openTab({ url: target, allowDuplicate: true });
    const navigation = classifyUrlNavigation(target);
    if (navigation.action === 'deny') {
      console.warn('[in-app-browser]', refusalOf(target, navigation.reason));
      return null;
    }
    const { url } = navigation;
    if (navigation.action === 'external-system' && !(isAllowedHttpUrl(navigation) && active.proxy.rules)) {
      await this.openOutside(url);
      return null;
    }
    await active.view.loadURL(url).catch((error) => {
      const message = active.view.getLastLoadError() ?? messageOf(error);
      if (!isGivenUp(message)) throw new Error(redactProxyCredentials(message));
    });
    return { tabId: active.tab.id, url: withoutLogin(url) };
  }

  goBack(): void {
    this.activePage()?.view.page.goBack();
  }

  goForward(): void {
    this.activePage()?.view.page.goForward();
  }

  reload(): void {
    const { tab, view } = this.activePage() ?? {};
    if (tab && !view?.page.url) void this.loadFirst(tab.id, tab.url);
    else view?.reload();
  }

  async listExtensions(): Promise<InAppBrowserExtension[]> {
    const { extensions, views } = this.options;
    await extensions.syncSession(views.fromPartition(DIRECT_TAB_PROXY.partition).extensions);
    return extensions.list();
  }

  /** Never fails: the answer says what went wrong. */
  async changeExtensions(
    change: (extensions: BrowserExtensionService) => Promise<unknown>,
  ): Promise<InAppBrowserExtensionsResult> {
    let error: string | undefined;
    try {
      await change(this.options.extensions);
    } catch (failure) {
      warn('Extension action failed:', failure);
      error = messageOf(failure);
    }
    const extensions = await this.listExtensions();
    return error === undefined ? { ok: true, extensions } : { ok: false, extensions, error };
  }

  /** The user closes a tab. Should that lose something in its page, the page comes forward and asks. */
  async leaveTab(tabId: string): Promise<void> {
    const page = this.pages.get(tabId);
    if (!page) return;
    const { openerId } = page;
    // The page doesn't end by itself, so nobody waits for that.
    page.openerId = undefined;
    await page.view.page.leave(() => {
      // Beside a conversation it may have been the only page, and nothing shows it any more.
      if (!this.collection.isVisible) this.options.present(this.window);
      this.reveal(tabId, true);
    });
    // The user may have kept it.
    page.openerId = openerId;
  }

  /** The titles of the pages that would ask before they are closed. */
  async listUnsavedPages(): Promise<string[]> {
    const titles = await Promise.all(
      [...this.pages.values()].map(async ({ tab, view }) =>
        (await view.page.warnsOfLeaving().catch(() => false)) ? tab.title || tab.url : undefined,
      ),
    );
    return titles.filter((title) => title !== undefined);
  }

  closeTab(tabId: string): void {
    const page = this.pages.get(tabId);
    const { removed, nextActiveTabId } = this.collection.remove(tabId);
    if (!removed) return;
    this.pages.delete(tabId);
    this.agentTabs.forgetTab(tabId);
    page?.view.detach();
    page?.view.page.close();
    if (nextActiveTabId) this.activateTab(nextActiveTabId);
    this.broadcastState();
    if (this.pages.size === 0) this.followSize(false);
  }

  activateTab(tabId: string): void {
    if (this.collection.activate(tabId)) this.showActiveTab();
  }

  setVisible(isVisible: boolean): void {
    this.collection.setVisible(isVisible);
    this.showActiveTab();
  }

  setBounds(bounds: unknown): void {
    const viewport = BrowserViewport.fromRenderer(bounds);
    if (!viewport) return;
    this.collection.setViewport(viewport);
    this.placeActiveTab();
  }

  showTabTooltip(tooltip: BrowserTabTooltipPayload): void {
    void this.activePage()?.view.setTabTooltip(tooltip);
  }

  /** The tabs go on in another window. */
  moveTo(window: WindowPort): void {
    this.followSize(false);
    this.window = window;
    this.followSize(this.pages.size > 0);
    for (const { view } of this.pages.values()) view.attachTo(window);
    this.setVisible(false);
  }

  destroyAll(): void {
    if (this.isDestroyed) return;
    this.isDestroyed = true;
    this.followSize(false);
    const pages = [...this.pages.values()];
    this.pages.clear();
    this.collection.clear();
    for (const { view } of pages) view.page.close();
  }

  /** The user is writing in another tab, whose keys must not land in this one. */
  isUserElsewhere(tabId?: string): boolean {
    const active = this.activePage();
    return this.collection.isVisible && active?.tab.id !== tabId && active?.view.page.holdsUser === true;
  }

  private usesProxy({ resolvedProxy, proxy }: OpenTabOptions): boolean {
    try {
      return (resolvedProxy ?? this.proxies.resolveProxy(proxy)).rules !== undefined;
    } catch {
      return true; // One that there isn't, as whoever opens the tab will hear.
    }
  }

  private activePage(): OpenTab | undefined {
    return this.pages.get(this.collection.activeTabId ?? '');
  }

  private async createTab(
    url: string,
    proxy: ResolvedBrowserProxy,
    allowAuthInApp: boolean,
    opener: Opener | undefined,
  ): Promise<string> {
    const tab = new BrowserTab(createBrowserTabId(), url, proxy.info, opener?.holdsTab);
    const settings = {
      tab,
      proxy,
      allowAuthInApp,
      openerId: opener?.tabId,
      isHeldByOpener: opener?.holdsTab,
    };
    await this.openPage({ ...settings, restoredMs: Number.NEGATIVE_INFINITY }, opener?.takeOver);
    this.collection.add(tab);
    if (opener && this.agentTabs.isOfUser(opener.tabId)) this.agentTabs.leaveToUser(tab.id);
    return tab.id;
  }

  private async openPage(settings: Omit<OpenTab, keyof TabPage>, takeOver?: () => ViewPort): Promise<void> {
    const { views, extensions } = this.options;
    const { proxy } = settings;
    const session = views.fromPartition(proxy.info.partition);
    // A window can only be taken over at once, and its opener has the same session.
    if (!takeOver) {
      await session.setProxy(proxy.rules);
      await extensions
        .syncSession(session.extensions)
        .catch((error) => warn('Extensions not loaded into a session:', error));
    }
    if (this.isDestroyed) throw new Error('The window is closed.');
    const view = takeOver?.() ?? session.createView();
    const page = createTabPage(session, this.createHooks(settings), this.elementNames, view);
    page.view.setBounds(this.effectiveViewport().toBounds());
    page.view.attachTo(this.window);
    this.followSize(true);
    this.pages.set(settings.tab.id, { ...page, ...settings });
  }

  /** The browser behind a tab has ended by itself, so that the tab needs another page. */
  private async restore({ tab, restoredMs, proxy, allowAuthInApp, openerId }: OpenTab): Promise<void> {
    const now = performance.now();
    try {
      await this.openPage({ tab, proxy, allowAuthInApp, openerId, restoredMs: now });
    } catch (error) {
      warn('Tab not restored:', error);
      this.closeTab(tab.id);
      return;
    }
    if (!this.collection.get(tab.id)) {
      // The tab was closed meanwhile.
      this.pages.get(tab.id)?.view.page.close();
      this.pages.delete(tab.id);
      return;
    }
    if (now - restoredMs < RESTORE_PAUSE_MS) tab.failLoading(browserTexts().browserEnded, false, false);
    else void this.loadFirst(tab.id, tab.url);
    this.showActiveTab();
  }

  /** Whoever opened the tab doesn't wait for its page; what goes wrong shows on the tab. */
  private async loadFirst(tabId: string, url: string): Promise<void> {
    const page = this.pages.get(tabId);
    try {
      await page?.view.loadURL(url);
    } catch (error) {
      warn('First page not loaded:', error);
      const message = messageOf(error);
      // The view tells of pages that fail. By now it may also show another one.
      if (!page || page.view.page.url || isGivenUp(message)) return;
      const { canGoBack, canGoForward } = page.view.page;
      page.tab.failLoading(redactProxyCredentials(message), canGoBack, canGoForward);
      this.broadcastState();
    }
  }

  private createHooks({ tab, proxy, allowAuthInApp }: Omit<OpenTab, keyof TabPage>): TabViewHooks {
    const { id } = tab;
    const history = () => {
      const { canGoBack = false, canGoForward = false } = this.pages.get(id)?.view.page ?? {};
      return [canGoBack, canGoForward] as const;
    };
    const change = (apply: () => void) => {
      apply();
      this.broadcastState();
    };
    // The system's browser would go past the tab's proxy.
    const keepsAuth = () => allowAuthInApp || proxy.rules !== undefined || this.agentTabs.isManaged(id);
    const standsAtSignIn = () => isOAuthOrExternalAuthUrl(this.pages.get(id)?.view.page.url);
    return {
      onLoadingStart: () => change(() => tab.startLoading()),
      onLoadingStop: () => change(() => tab.finishLoading(...history())),
      onLoadSuccess: () => this.proxies.clearPartitionAuthState(proxy.info.partition),
      onLoadFail: (message) => change(() => tab.failLoading(redactProxyCredentials(message), ...history())),
      onTitleUpdated: (title) => change(() => tab.applyTitle(title)),
      // The interface would fetch the icon past the tab's proxy.
      onFaviconUpdated: (icon) => {
        if (!proxy.rules) change(() => tab.applyFavicon(icon));
      },
      onNavigated: (url) => change(() => tab.applyNavigation(url, ...history())),
      onWindowOpen: (url, takeOver, isUnique, isWindowBound) => {
        const navigation = classifyUrlNavigation(url);
        const isBound = isWindowBound && takeOver !== undefined;
        if (isBound || navigation.action === 'in-app-tab' || (isAllowedHttpUrl(navigation) && keepsAuth()))
          void this.openTab({
            url,
            // Whoever writes in another page isn't to go on in this one.
            activate: this.collection.activeTabId === id || !this.activePage()?.view.page.holdsUser,
            revealViewport: this.collection.isVisible,
            allowDuplicate: isUnique,
            // On the way to a sign-in page there may be one of the site's own.
            allowAuthInApp: keepsAuth(),
            resolvedProxy: proxy,
            opener: { tabId: id, takeOver, holdsTab: isUnique, isBound },
          });
        else this.leave(id, url);
      },
      onRaised: () => {
        const [active, raised] = [this.activePage(), this.pages.get(id)];
        // Pages in the background go elsewhere by themselves, too, while the user writes in quite another one.
        const isRelated = raised?.openerId === active?.tab.id || active?.openerId === id;
        if (active?.view.page.isInUse && isRelated) this.activateTab(id);
      },
      onWillNavigate: (url, cancel) => {
        const navigation = classifyUrlNavigation(url);
        const staysInTab = () => keepsAuth() || standsAtSignIn();
        if (navigation.action === 'in-app-tab' || (isAllowedHttpUrl(navigation) && staysInTab())) return;
        cancel();
        this.leave(id, url);
      },
      onClosed: (isLost) => {
        const page = this.pages.get(id);
        if (page && isLost && !this.isDestroyed) {
          void this.restore(page);
          return;
        }
        const isActive = this.collection.activeTabId === id;
        this.closeTab(id);
        // A window that has done its part leads back to the page that has opened it.
        if (isActive && page?.openerId) this.activateTab(page.openerId);
      },
    };
  }

  /** A page wants to go where a tab may not. Other programs open only for what somebody does in the page. */
  private leave(tabId: string, url: string): void {
    const navigation = classifyUrlNavigation(url);
    if (navigation.action === 'external-system' && this.pages.get(tabId)?.view.page.spendInput())
      void this.openOutside(navigation.url);
    else this.warnOfRefusal(refusalOf(url, 'asked for by a page'));
  }

  /** A page may try for ever, and the log is not its own. */
  private warnOfRefusal(refusal: string): void {
    const now = performance.now();
    if (now - this.lastRefusalMs < REFUSAL_PAUSE_MS) return;
    this.lastRefusalMs = now;
    console.warn('[in-app-browser]', refusal);
  }

  private async openOutside(url: string): Promise<void> {
    await this.options.openExternal(url).catch((error) => warn('Address not opened by the system:', error));
  }

  private reveal(tabId: string, revealViewport: boolean): void {
    this.activateTab(tabId);
    if (revealViewport) this.setVisible(true);
  }

  private showActiveTab(): void {
    const { activeTabId, isVisible } = this.collection;
    for (const [id, { view }] of this.pages) if (id !== activeTabId || !isVisible) view.setVisible(false);
    this.placeActiveTab();
    if (isVisible) this.activePage()?.view.setVisible(true);
    this.broadcastState();
  }

  private placeActiveTab(): void {
    if (this.collection.isVisible) this.activePage()?.view.setBounds(this.effectiveViewport().toBounds());
  }

  private effectiveViewport(): BrowserViewport {
    const { width, height } = this.window.getContentSize();
    return this.collection.viewport ?? BrowserViewport.fallbackForContentSize(width, height);
  }

  private followSize(isFollowed: boolean): void {
    if (isFollowed) this.stopFollowingSize ??= this.window.resized.subscribe(() => this.placeActiveTab());
    else {
      this.stopFollowingSize?.();
      this.stopFollowingSize = undefined;
    }
  }

  /**
   * Everything that changes in one turn reaches the window as one push. Pages that never stop to change take no more
   * of the window's time than it can spare.
   */
  private broadcastState(): void {
    if (this.isPushScheduled) return;
    this.isPushScheduled = true;
    const push = () => {
      this.isPushScheduled = false;
      if (this.isDestroyed) return;
      this.pushTimes.push(performance.now());
      pushToPage(this.window, pushesBridge.onInAppBrowserTabsUpdated, this.getState());
    };
    while (this.pushTimes[0] !== undefined && this.pushTimes[0] < performance.now() - PUSHES_MS)
      this.pushTimes.shift();
    if (this.pushTimes.length < MOST_PUSHES) setImmediate(push);
    else setTimeout(push, PUSH_PAUSE_MS);
  }
}
