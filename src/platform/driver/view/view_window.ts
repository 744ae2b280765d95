import type { CDPSession, Protocol } from 'puppeteer-core';
import type { BrowserViewDisplay } from '../../../shared/api/browser_view';
import type { ViewBounds } from '../../view_port';
import type { ViewBrowser } from './view_browser';

/** How long a page that nobody sees goes on drawing after it was last used. */
const AWAKE_MS = 10_000;
const SETTLING_MS = 250;

export interface OpenedPage {
  browser: ViewBrowser;
  session: CDPSession;
  targetId: string;
}

/**
 * The window in which a view's page believes to be: its size, its display, and whether it draws. A page that
 * no window of ours shows rests, as every page in the background does, until somebody works with it.
 */
export class ViewWindow {
  private bounds: ViewBounds = { x: 0, y: 0, width: 1280, height: 800 };
  private display: BrowserViewDisplay | undefined;
  private isShown = false;
  private isAwake = false;
  private restTimer: NodeJS.Timeout | undefined;
  private sizeTimer: NodeJS.Timeout | undefined;
  private lastSize = '';
  private windowId: number | undefined;
  /** All orders to the window so far; the next one waits for them. */
  private orders: Promise<unknown> = Promise.resolve();
  private isGone = false;

  constructor(private readonly page: Promise<OpenedPage>) {
    this.resize();
  }

  get pixelRatio(): number {
    return this.display?.pixelRatio ?? 1;
  }

  getBounds(): ViewBounds {
    return { ...this.bounds };
  }

  setBounds(bounds: ViewBounds): void {
    const hasNewSize = bounds.width !== this.bounds.width || bounds.height !== this.bounds.height;
    this.bounds = { ...bounds };
    if (!hasNewSize) return;
    // A page that rested meanwhile may come back with its old size, which then counts as new.
    this.lastSize = '';
    this.resize();
  }

  /** Takes in the size that the page has now. On another display the browser may give it one of its own. */
  checkSize(width: number, height: number): void {
    const size = `${width} ${height}`;
    if (size === this.lastSize) return;
    this.lastSize = size;
    clearTimeout(this.sizeTimer);
    const { bounds } = this;
    if (width !== bounds.width || height !== bounds.height)
      this.sizeTimer = setTimeout(() => this.resize(), SETTLING_MS);
  }

  setShown(isShown: boolean): void {
    this.isShown = isShown;
    if (isShown) this.wakeSoon();
    else this.restLater();
  }

  moveTo(display: BrowserViewDisplay): void {
    const { width, height, pixelRatio } = this.display ?? {};
    this.display = display;
    if (width === display.width && height === display.height && pixelRatio === display.pixelRatio) return;
    this.enqueue(async ({ browser, session }) => {
      const left = await browser.findDisplay(display, session);
      await this.setWindow({ left, top: 0 });
    });
    this.resize();
  }

  /** Completes when the page draws. */
  async wake(): Promise<CDPSession> {
    this.restLater();
    const { session } = await this.page;
    if (!this.isAwake) {
      this.isAwake = true;
      this.enqueue(() => this.setWindow({ windowState: 'normal' }));
      this.enqueue(() => this.setFocused(session, true));
    }
    this.enqueue((page) => this.comeToFront(page));
    await this.orders;
    return session;
  }

  /** Does something after everything that the window was told so far. */
  enqueue(act: (page: OpenedPage) => Promise<unknown> | void): void {
    this.orders = this.orders
      .then(async () => {
        const page = await this.page;
        if (!this.isGone) await act(page);
      })
      .catch(() => undefined);
  }

  end(): void {
    this.isGone = true;
    clearTimeout(this.restTimer);
    clearTimeout(this.sizeTimer);
  }

  private wakeSoon(): void {
    // Without a page there is nothing to wake; whoever wants to use it hears why.
    this.wake().catch(() => undefined);
  }

  private restLater(): void {
    clearTimeout(this.restTimer);
    if (this.isShown || this.isGone) return;
    this.restTimer = setTimeout(() => {
      this.isAwake = false;
      this.enqueue(({ session }) => this.setFocused(session, false));
      this.enqueue(async ({ browser, targetId }) => {
        if (browser.frontPages.get(await this.findWindow()) === targetId)
          await this.setWindow({ windowState: 'minimized' });
      });
    }, AWAKE_MS);
  }

  private async comeToFront({ browser, targetId }: OpenedPage): Promise<void> {
    const windowId = await this.findWindow();
    const front = browser.frontPages.get(windowId) ?? targetId;
    browser.frontPages.set(windowId, targetId);
    if (front === targetId) return;
    await browser.root.send('Target.activateTarget', { targetId });
    await this.setWindow({ windowState: 'normal' });
  }

  /** The answer waits for a server that keeps the page's next document waiting, and nothing else may. */
  private setFocused(session: CDPSession, enabled: boolean): void {
    session.send('Emulation.setFocusEmulationEnabled', { enabled }).catch(() => undefined);
  }

  private resize(): void {
    const { bounds } = this;
    // A size that another one has followed is of no use to the page, nor is one without a place.
    if (bounds.width === 0 || bounds.height === 0) return;
    this.wakeSoon();
    this.enqueue(async (page) => {
      if (bounds.width !== this.bounds.width || bounds.height !== this.bounds.height) return;
      const { browser } = page;
      const windowId = await this.findWindow();
      const { width, height } = bounds;
      // A size counts for the page in front.
      await this.comeToFront(page);
      await browser.root.send('Browser.setContentsSize', { windowId, width, height });
    });
  }

  private async setWindow(bounds: Protocol.Browser.Bounds): Promise<void> {
    const { browser } = await this.page;
    await browser.root.send('Browser.setWindowBounds', { windowId: await this.findWindow(), bounds });
  }

  private async findWindow(): Promise<number> {
    const { browser, targetId } = await this.page;
    this.windowId ??= (await browser.root.send('Browser.getWindowForTarget', { targetId })).windowId;
    return this.windowId;
  }
}
