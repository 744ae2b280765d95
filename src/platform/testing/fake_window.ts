/*
 * Imitates windows and the pages that fill them in memory, so that code written against the window
 * and page ports runs without a desktop. Creating a window also creates its page, and both live
 * and end together. Orders change plain fields, which a test can read or set, and those with a
 * signal of their own announce it before they return. Questions to listeners, such as whether a
 * window may close, go out as an event that is looked at once the listeners have run.
 */
import { FrameNavigationEvent } from '../frame_navigation_event';
import type { ConsoleLine, FrameNavigation, PageNavigation, PagePort, ReloadOptions } from '../page_port';
import { type CancellableEvent, Emitter, PreventableEvent } from '../signal';
import type { Display, WindowOptions, WindowPort, WindowsPort } from '../window_port';

/**
 * Shared by all pages in the module, so ids go on counting from 1 across tests in the same
 * process. Compare ids with each other instead of expecting a fixed number.
 */
let lastPageId = 0;

/** A page without a browser: keeps what it is told, and a test announces what happens to it. */
export class FakePage implements PagePort {
  readonly id = ++lastPageId;
  url = '';
  isDestroyed = false;
  readonly sent: [channel: string, value: unknown][] = [];
  readonly scripts: string[] = [];
  repaints = 0;
  private hasTools = false;

  readonly loaded = new Emitter<[]>();
  readonly newWindowRequested = new Emitter<[url: string]>();
  readonly navigationRequested = new Emitter<[CancellableEvent, FrameNavigation]>();
  readonly frameNavigationRequested = new Emitter<[FrameNavigationEvent, FrameNavigation]>();
  readonly navigationStarted = new Emitter<[PageNavigation]>();
  readonly processGone = new Emitter<[reason: string]>();
  readonly destroyed = new Emitter<[]>();
  readonly consoleLine = new Emitter<[ConsoleLine]>();

  async loadUrl(url: string): Promise<void> {
    this.url = url;
    this.loaded.emit();
  }

  async loadFile(
    path: string,
    { query = {}, fragment = '' }: { query?: Record<string, string>; fragment?: string } = {},
  ): Promise<void> {
    const address = new URL(`file://${path}`);
    for (const [name, value] of Object.entries(query)) address.searchParams.set(name, value);
    address.hash = fragment;
    await this.loadUrl(address.href);
  }

  reload(): void {
    // Announces a load only; the address and what was noted in `sent` and `scripts` stay.
    this.loaded.emit();
  }

  send(channel: string, value: unknown): void {
    this.sent.push([channel, value]);
  }

  /** Set it for a page that has no time. */
  whenTaken = () => Promise.resolve();

  async runScript(source: string): Promise<unknown> {
    this.scripts.push(source);
    return undefined;
  }

  stopScripts(): void {}

  repaint(): void {
    this.repaints += 1;
  }

  areDeveloperToolsOpen = () => this.hasTools;
  openDeveloperTools(): void {
    this.hasTools = true;
  }

  closeDeveloperTools(): void {
    this.hasTools = false;
  }

  /** The page wants to go elsewhere; answers whether it may, or which file it gets there. */
  requestNavigation(url: string, isMainFrame = true): boolean | string {
    // One event serves both signals, so a refusal by a listener of the first still holds after the
    // second, whose listeners run all the same.
    const event = new FrameNavigationEvent();
    // `frameUrl` is the page's own address even when another frame asks.
    const navigation = { url, frameUrl: this.url, isMainFrame };
    if (isMainFrame) this.navigationRequested.emit(event, navigation);
    this.frameNavigationRequested.emit(event, navigation);
    // A file path wins over a refusal; without one the answer is true or false.
    return event.filePath ?? !event.isPrevented;
  }
}

export class FakeWindow implements WindowPort {
  readonly page = new FakePage();
  isDestroyed = false;
  isVisible = true;
  isMinimized = false;
  isMaximized = false;
  isFocused = false;
  keepsPageHidden = true;
  canHide = true;
  mustClose = false;
  display: Display | undefined;
  /** The calls that changed the window, the first one first. */
  readonly calls: string[] = [];
  private title: string;
  private position: { x: number; y: number };

  readonly focused = new Emitter<[]>();
  readonly resized = new Emitter<[]>();
  readonly maximized = new Emitter<[]>();
  readonly unmaximized = new Emitter<[]>();
  readonly minimized = new Emitter<[]>();
  readonly restored = new Emitter<[]>();
  readonly fullScreenChanged = new Emitter<[isFullScreen: boolean]>();
  readonly closeRequested = new Emitter<[CancellableEvent]>();
  readonly reloadRequested = new Emitter<[CancellableEvent, ReloadOptions]>();
  readonly closed = new Emitter<[]>();

  constructor(readonly options: Partial<WindowOptions> = {}) {
    // Copied, so `setTitle` leaves `options` as they were given.
    this.title = options.title ?? '';
    this.position = options.position ?? { x: 0, y: 0 };
  }

  show(): void {
    this.calls.push('show');
    this.isVisible = true;
  }

  hide(): void {
    this.calls.push('hide');
    this.isVisible = false;
  }

  focus(): void {
    this.calls.push('focus');
    // Other windows keep their own flag, so a test that moves the focus has to clear it there.
    this.isFocused = true;
    this.focused.emit();
  }

  moveToTop(): void {
    this.calls.push('moveToTop');
  }

  minimize(): void {
    this.isMinimized = true;
    this.minimized.emit();
  }

  restore(): void {
    this.calls.push('restore');
    this.isMinimized = false;
    this.restored.emit();
  }

  maximize(): void {
    this.isMaximized = true;
    this.maximized.emit();
  }

  unmaximize(): void {
    this.isMaximized = false;
    this.unmaximized.emit();
  }

  close(): void {
    // Only this way asks the listeners first; `destroy` ends the window without a question.
    const event = new PreventableEvent();
    this.closeRequested.emit(event);
    if (!event.isPrevented) this.destroy();
  }

  destroy(): void {
    if (this.isDestroyed) return;
    // Window and page are both marked as ended before either signal goes out, so no listener meets
    // one of them half alive. The page's end is announced before the window's.
    this.isDestroyed = true;
    this.page.isDestroyed = true;
    this.page.destroyed.emit();
    this.closed.emit();
  }

  getTitle = () => this.title;
  setTitle(title: string): void {
    this.title = title;
  }

  getPosition = () => this.position;
  setPosition(position: { x: number; y: number }): void {
    this.position = position;
  }

  /**
   * Follows the options alone: maximizing doesn't change it, and a size that was left out counts
   * as 0.
   */
  getContentSize = () => ({ width: this.options.width ?? 0, height: this.options.height ?? 0 });
}

export class FakeWindows implements WindowsPort {
  readonly created: FakeWindow[] = [];
  readonly pageCreated = new Emitter<[PagePort]>();
  readonly displayChanged = new Emitter<[]>();

  create(options: WindowOptions): FakeWindow {
    const window = new FakeWindow(options);
    // Listed before its page is announced, so a listener of `pageCreated` already finds the window
    // through `getAll`.
    this.created.push(window);
    this.pageCreated.emit(window.page);
    return window;
  }

  /**
   * When several windows carry the flag, the one created first is the answer. Destroyed windows
   * are left out even if their flag is still set.
   */
  getFocused = () => this.getAll().find((window) => window.isFocused);
  getAll = () => this.created.filter((window) => !window.isDestroyed);
}
