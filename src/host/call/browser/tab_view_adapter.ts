import { setTimeout as wait } from 'node:timers/promises';
import type { ViewBounds, ViewLoadOptions, ViewPort } from '../../../platform/view_port';
import type { WindowPort } from '../../../platform/window_port';
import type { BrowserTabTooltipPayload } from '../../../shared/api/browser_records';
import { AgentCursor } from './agent_cursor';
import { runInPage } from './page/page_script';
import type { PageTools } from './page/page_tools';
import { describeTooltip, showTooltip } from './tab_tooltip';

/** A page's news for the owner of its tab. */
export interface TabViewHooks {
  onLoadingStart(): void;
  /** Also after a failure. */
  onLoadingStop(): void;
  onLoadSuccess(): void;
  onLoadFail(message: string): void;
  onTitleUpdated(title: string): void;
  onFaviconUpdated(url: string): void;
  onNavigated(url: string): void;
  /** The window that the page has opened stays only if it is taken over at once. */
  onWindowOpen(url: string, takeOver?: () => ViewPort, isUnique?: boolean, isBound?: boolean): void;
  /** Another page has sent this one to an address, for its user to see. */
  onRaised(): void;
  /** The page itself wants to go elsewhere; `cancel` keeps it where it is. */
  onWillNavigate(url: string, cancel: () => void): void;
  /** The page has closed itself, or its browser has; it is lost when the browser has ended by itself. */
  onClosed(isLost: boolean): void;
}

export interface PageReadyOptions {
  timeoutMs?: number;
  /** Waits until the first match has a size, instead of for a complete page with text. */
  waitForSelector?: string;
  /** `domcontentloaded` does without the complete page. */
  waitUntil?: string;
}

/** Keeps the window's own controls free. */
const TOP_EDGE = 40;
const DEFAULT_VIEWPORT = { width: 1280, height: 800 };
const POLL_MS = 150;
/** Between the address that was asked for and the last one; no browser follows a server any further. */
const MOST_STEPS = 20;
/** How long a caller waits for a page who doesn't say. */
export const PAGE_LIMIT_MS = 10_000;

/** One tab's page: where it is, where it came from, and whether it is ready. */
export class TabViewAdapter {
  readonly cursor: AgentCursor;
  private hostWindow: WindowPort | undefined;
  private isMeantToShow = false;
  private requestedUrl = '';
  private redirectChain: string[] = [];
  private loadError: string | null = null;

  constructor(
    readonly page: ViewPort,
    hooks: TabViewHooks,
  ) {
    this.cursor = new AgentCursor(page);
    this.wire(hooks);
  }

  getRequestedUrl(): string {
    return this.requestedUrl;
  }

  getRedirectChain(): string[] {
    return [...this.redirectChain];
  }

  getLastLoadError(): string | null {
    return this.loadError;
  }

  getViewport(): { width: number; height: number } {
    const { width, height } = this.page.getBounds();
    return { width: width || DEFAULT_VIEWPORT.width, height: height || DEFAULT_VIEWPORT.height };
  }

  /** See `ViewPort`. */
  async loadURL(url: string, options?: ViewLoadOptions): Promise<void> {
    this.requestedUrl = url;
    this.redirectChain = [url];
    this.loadError = null;
    await this.page.loadUrl(url, options);
  }

  reload(): void {
    this.redirectChain = [];
    this.page.reload();
  }

  /** By its name other pages could still load something into it. */
  forgetWindowName(): void {
    const forget = ({ page }: PageTools) => {
      page.name = '';
    };
    runInPage(this.page, forget, null).catch(() => undefined);
  }

  attachTo(window: WindowPort): void {
    this.hostWindow = window;
    this.applyVisibility();
  }

  detach(): void {
    this.hostWindow = undefined;
    this.applyVisibility();
  }

  setVisible(isVisible: boolean): void {
    this.isMeantToShow = isVisible;
    this.applyVisibility();
  }

  setBounds(bounds: ViewBounds): void {
    const y = bounds.height > 0 ? Math.max(TOP_EDGE, Math.round(bounds.y)) : bounds.y;
    this.page.setBounds({ ...bounds, y });
  }

  /** Completes when nothing loads or when the time is up. */
  async waitForIdle(timeoutMs = 8000): Promise<void> {
    if (this.page.isDestroyed || !this.page.isLoading) return;
    await new Promise<void>((resolve) => {
      const finish = () => {
        clearTimeout(timer);
        for (const stop of listeners) stop();
        resolve();
      };
      const timer = setTimeout(finish, timeoutMs);
      const listeners = [this.page.loadingStopped.subscribe(finish), this.page.destroyed.subscribe(finish)];
    });
  }

  /** Completes when the page can be used, as far as it gets there in time. */
  async waitForReady({
    timeoutMs = PAGE_LIMIT_MS,
    waitForSelector,
    waitUntil,
  }: PageReadyOptions): Promise<void> {
    await this.waitForIdle(timeoutMs);
    if (waitForSelector) await this.waitForElement(waitForSelector);
    else if (waitUntil !== 'domcontentloaded') await this.poll(isPageComplete, '', 2500);
  }

  /** Completes when the first match has a size, or after five seconds. */
  async waitForElement(selector: string): Promise<void> {
    await this.poll(hasSize, selector, 5000);
  }

  /** Shows a tab's title and address above the page, because the page covers the window there. */
  async setTabTooltip(tooltip: BrowserTabTooltipPayload): Promise<void> {
    if (this.page.isDestroyed) return;
    await runInPage(this.page, showTooltip, describeTooltip(tooltip)).catch(() => undefined);
  }

  /** Asks until the page says yes, or for as long as the time allows. */
  private async poll<Input>(
    test: (tools: PageTools, input: Input) => boolean,
    input: Input,
    timeoutMs: number,
  ): Promise<boolean> {
    const end = performance.now() + timeoutMs;
    while (performance.now() <= end) {
      if (this.page.isDestroyed) return false;
      const answer = runInPage(this.page, test, input).catch(() => false);
      const limit = wait(end - performance.now(), false, { ref: false });
      if (await Promise.race([answer, limit])) return true;
      await wait(POLL_MS);
    }
    return false;
  }

  private applyVisibility(): void {
    if (this.isMeantToShow && this.hostWindow && !this.hostWindow.isDestroyed)
      this.page.showIn(this.hostWindow);
    else this.page.hide();
  }

  private wire(hooks: TabViewHooks): void {
    const { page } = this;
    const last: Record<'title' | 'icon' | 'url', string | undefined> = {
      title: undefined,
      icon: '',
      url: '',
    };
    const tellOnce = (name: keyof typeof last, value: string, tell: (value: string) => void) => {
      if (value === last[name]) return;
      last[name] = value;
      tell(value);
    };
    const redrawCursor = () => {
      if (this.cursor.state.visible) void this.cursor.render();
    };
    page.loadingStarted.subscribe(() => {
      this.loadError = null;
      hooks.onLoadingStart();
    });
    page.loadingStopped.subscribe(() => {
      hooks.onLoadingStop();
      redrawCursor();
    });
    page.loaded.subscribe(() => hooks.onLoadSuccess());
    page.loadFailed.subscribe(({ description, code }) => {
      this.loadError = `[BROWSER_LOAD_FAILED] ${description || 'Page load failed'} (code=${code})`;
      hooks.onLoadFail(this.loadError);
    });
    page.redirected.subscribe((url) => this.follow(url));
    page.navigated.subscribe((url, isSameDocument) => {
      if (!isSameDocument && this.redirectChain.length > 0) this.follow(url);
      // The next document may have the same title, or none, and is then named after its own address.
      if (!isSameDocument) last.title = undefined;
      tellOnce('url', url, (value) => hooks.onNavigated(value));
      redrawCursor();
    });
    page.titleChanged.subscribe((title) => tellOnce('title', title, (value) => hooks.onTitleUpdated(value)));
    page.iconChanged.subscribe((url) => tellOnce('icon', url, (value) => hooks.onFaviconUpdated(value)));
    page.newWindowRequested.subscribe((...request) => hooks.onWindowOpen(...request));
    page.raised.subscribe(() => hooks.onRaised());
    page.navigationRequested.subscribe((event, url) =>
      hooks.onWillNavigate(url, () => event.preventDefault()),
    );
    page.destroyed.subscribe((isLost) => hooks.onClosed(isLost));
  }

  private follow(url: string): void {
    if (this.redirectChain.at(-1) === url) return;
    this.redirectChain.push(url);
    // Some pages never come to rest.
    if (this.redirectChain.length > MOST_STEPS) this.redirectChain.splice(1, 1);
  }
}

function hasSize({ document, hasBox }: PageTools, selector: string): boolean {
  const element = document.querySelector(selector);
  return element !== null && hasBox(element);
}

function isPageComplete({ document, textOf }: PageTools): boolean {
  return document.readyState === 'complete' && document.body !== null && textOf(document.body).trim() !== '';
}
