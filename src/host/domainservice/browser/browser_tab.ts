import { withoutLogin } from '../../../shared/addresses';
import type { BrowserProxyInfo, BrowserTabDto } from '../../../shared/api/browser_tabs';
import { proxyTexts } from '../../common/texts/proxy_texts';

export const DIRECT_TAB_PROXY: BrowserProxyInfo = {
  mode: 'direct',
  proxyKey: 'direct',
  get label() {
    return proxyTexts().direct;
  },
  presetId: null,
  presetName: null,
  partition: 'persist:inapp-browser',
};

/** The address of a new window until its page is there; whoever has opened the window may write into it. */
const EMPTY_PAGE = 'about:blank';

/** The state of one tab's page. */
export class BrowserTab {
  private currentUrl: string;
  private currentTitle: string;
  private isLoading = true;
  private canGoBack = false;
  private canGoForward = false;
  private favicon: string | undefined;
  private loadError: string | null = null;

  constructor(
    readonly id: string,
    url: string,
    private readonly proxy: BrowserProxyInfo = DIRECT_TAB_PROXY,
    private isOpeners = false,
  ) {
    this.currentUrl = url;
    this.currentTitle = withoutLogin(this.shownUrl);
  }

  /** The address that the page has or is going to, with the user's login for the server, which nobody else needs. */
  get url(): string {
    return this.currentUrl;
  }

  /** The address of the page that one sees. */
  get shownUrl(): string {
    return this.isOpeners ? EMPTY_PAGE : this.currentUrl;
  }

  get title(): string {
    return this.currentTitle;
  }

  get proxyKey(): string {
    return this.proxy.proxyKey;
  }

  get lastLoadError(): string | null {
    return this.loadError;
  }

  startLoading(): void {
    this.isLoading = true;
    this.loadError = null;
  }

  finishLoading(canGoBack: boolean, canGoForward: boolean): void {
    this.isLoading = false;
    this.setHistory(canGoBack, canGoForward);
  }

  failLoading(errorMessage: string, canGoBack: boolean, canGoForward: boolean): void {
    this.finishLoading(canGoBack, canGoForward);
    this.loadError = errorMessage;
  }

  applyNavigation(url: string, canGoBack: boolean, canGoForward: boolean): void {
    this.currentUrl = url;
    this.isOpeners = false;
    this.setHistory(canGoBack, canGoForward);
  }

  /** A page without a title shows its address. */
  applyTitle(title: string): void {
    this.currentTitle = withoutLogin(title || this.shownUrl);
  }

  applyFavicon(favicon: string | undefined): void {
    this.favicon = favicon;
  }

  toDto(): BrowserTabDto {
    return {
      id: this.id,
      url: withoutLogin(this.shownUrl),
      title: this.currentTitle,
      isLoading: this.isLoading,
      canGoBack: this.canGoBack,
      canGoForward: this.canGoForward,
      ...(this.favicon && { favicon: this.favicon }),
      proxy: this.proxy,
      lastLoadError: this.loadError,
    };
  }

  private setHistory(canGoBack: boolean, canGoForward: boolean): void {
    this.canGoBack = canGoBack;
    this.canGoForward = canGoForward;
  }
}
