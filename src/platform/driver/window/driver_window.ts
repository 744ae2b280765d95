import { existsSync, readFileSync } from 'node:fs';
import { extname } from 'node:path';
import type { CDPSession, Protocol } from 'puppeteer-core';
import type { ReloadOptions } from '../../page_port';
import { type CancellableEvent, Emitter, PreventableEvent } from '../../signal';
import type { Display, WindowOptions, WindowPort } from '../../window_port';
import type { DriverPage } from '../page/driver_page';
import type { WindowView } from '../page/page_watch';
import { MinimumSize, type Size } from './minimum_size';
import { isSessionEnding } from './session_end';

interface DriverWindowOptions extends WindowOptions {
  page: DriverPage;
  isWindowless: boolean;
  /** The browser's session, which moves windows. */
  getRoot(): Promise<CDPSession>;
}

type WindowState = Protocol.Browser.WindowState;

/** The frame that the window system puts around a window: edges and a title bar. The browser doesn't know of it. */
const [EDGE, TITLE_BAR] = [8, 32];

/**
 * After this time without a change the window system has done what it wanted, and nobody drags the window.
 */
const SETTLING_MS = 400;

/** The icon as an address that any page may show; empty without an icon that the browser knows. */
function readIcon(path: string | undefined): string {
  if (!path || extname(path) !== '.png') return '';
  try {
    return `data:image/png;base64,${readFileSync(path, 'base64')}`;
  } catch {
    return '';
  }
}

/** The part of a screen in which a window's contents can lie, so that the frame around them has room. */
const freeAreaOf = (screen: Protocol.Emulation.ScreenInfo) => ({
  left: screen.availLeft + EDGE,
  top: screen.availTop + TITLE_BAR,
  width: screen.availWidth - 2 * EDGE,
  height: screen.availHeight - TITLE_BAR - EDGE,
});

/** One window of the browser. Its orders are carried out one after another, once the window is there. */
export class DriverWindow implements WindowPort {
  readonly page: DriverPage;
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
  readonly displayChanged = new Emitter<[]>();
  isVisible = true;
  isFocused = false;
  display: Display | undefined;
  private state: WindowState = 'normal';
  /** For a minimised or hidden window. */
  private stateToRestore: WindowState = 'normal';
  private position: { x: number; y: number };
  private contentSize: Size;
  /** When neither maximised nor minimised. */
  private normalSize: Size;
  /** Until the window system has placed the window. */
  private firstSize: Size | undefined;
  private readonly minimumSize: MinimumSize;
  private zoom = 1;
  private view: WindowView | undefined;
  private title: string;
  private orders: Promise<unknown>;
  private settling: NodeJS.Timeout | undefined;

  constructor(private readonly options: DriverWindowOptions) {
    const { page, position, width, height, minimumWidth, minimumHeight, title } = options;
    this.page = page;
    this.position = position ?? { x: 0, y: 0 };
    this.contentSize = { width, height };
    this.normalSize = this.contentSize;
    this.minimumSize = new MinimumSize({ width: minimumWidth, height: minimumHeight });
    this.title = title;
    this.orders = page.attached
      .then(() => this.applyFirstBounds(position, options.fillsSmallScreen))
      .catch(() => undefined);
    page.watcher.viewChanged.subscribe((view) => this.notice(view));
    page.closeAsked.subscribe((event) => this.closeRequested.emit(event));
    page.reloadAsked.subscribe((event, options) => this.reloadRequested.emit(event, options));
    page.loaded.subscribe(() => this.label());
    page.destroyed.subscribe(() => {
      clearTimeout(this.settling);
      this.closed.emit();
    });
  }

  get isDestroyed(): boolean {
    return this.page.isDestroyed;
  }

  get isMinimized(): boolean {
    return this.isVisible && this.state === 'minimized';
  }

  get isMaximized(): boolean {
    return this.state === 'maximized';
  }

  get keepsPageHidden(): boolean {
    return this.page.canRestoreWindow;
  }

  /** i3 and sway minimise nothing. Both name their socket, also to sessions that come after them. */
  get canHide(): boolean {
    return this.options.isWindowless || !existsSync(process.env.I3SOCK ?? '');
  }

  get mustClose(): boolean {
    return !this.options.isWindowless && isSessionEnding();
  }

  show(): void {
    if (this.isVisible) return;
    this.isVisible = true;
    if (this.keepsPageHidden) this.setState(this.stateToRestore);
    else {
      this.state = this.stateToRestore;
      this.reopen();
    }
    this.focus();
  }

  /** The browser can't take a window off the screen without ending its page, so it lies minimised. */
  hide(): void {
    this.isVisible = false;
    // Also when it should lie there: the task bar may have brought it back, of which some window systems tell nothing.
    this.setState('minimized');
  }

  focus(): void {
    this.order(async () => {
      const session = await this.page.attached;
      await session.send('Page.bringToFront');
    });
  }

  moveToTop(): void {
    this.focus();
  }

  minimize(): void {
    this.setState('minimized');
  }

  restore(): void {
    if (this.isMinimized) this.setState(this.stateToRestore);
  }

  maximize(): void {
    this.setState('maximized');
  }

  unmaximize(): void {
    if (this.isMaximized) this.setState('normal');
  }

  close(): void {
    if (this.isDestroyed) return;
    const event = new PreventableEvent();
    this.closeRequested.emit(event);
    if (!event.isPrevented) this.destroy();
  }

  reload(options: ReloadOptions): void {
    const event = new PreventableEvent();
    this.reloadRequested.emit(event, options);
    if (!event.isPrevented) this.page.reload(options);
  }

  destroy(): void {
    this.order((root) => root.send('Target.closeTarget', { targetId: this.page.targetId }));
  }

  getTitle(): string {
    return this.title;
  }

  setTitle(title: string): void {
    this.title = title;
    this.page.runScript(`document.title = ${JSON.stringify(title)}`).catch(() => undefined);
  }

  getPosition(): { x: number; y: number } {
    return this.position;
  }

  setPosition(position: { x: number; y: number }): void {
    this.position = position;
    this.order((root) => this.setBounds(root, { left: position.x, top: position.y }));
  }

  getContentSize(): Size {
    return this.contentSize;
  }

  /** The factor by which the page is larger, and what of it the browser doesn't add by itself. */
  setZoom(factor: number, scale: number): void {
    this.zoom = factor;
    this.page.setScale(scale);
    if (this.view) this.notice(this.view);
  }

  /** The window goes on in another one of the browser, or of the next browser, as it was. */
  reopen(): void {
    clearTimeout(this.settling);
    const { state, stateToRestore, position } = this;
    this.state = 'normal';
    this.isFocused = false;
    this.page.reopen();
    this.orders = this.page.attached.then(() => this.applyFirstBounds(position)).catch(() => undefined);
    if (state === 'minimized' && stateToRestore !== 'normal') this.setState(stateToRestore);
    if (state !== 'normal') this.setState(state);
  }

  private order(act: (root: CDPSession) => Promise<unknown>): void {
    this.orders = this.orders
      .then(async () => {
        if (!this.isDestroyed) await act(await this.options.getRoot());
      })
      .catch(() => undefined);
  }

  private async applyFirstBounds(
    position: { x: number; y: number } | undefined,
    fillsSmallScreen = false,
  ): Promise<void> {
    const { width, height } = this.normalSize;
    const root = await this.options.getRoot();
    if (this.options.isWindowless) {
      if (position) await this.setBounds(root, { left: position.x, top: position.y });
      const { windowId } = await root.send('Browser.getWindowForTarget', { targetId: this.page.targetId });
      await root.send('Browser.setContentsSize', { windowId, width, height });
      return;
    }
    const place = position && { left: position.x, top: position.y };
    const { bounds } = await root.send('Browser.getWindowForTarget', { targetId: this.page.targetId });
    const screen = await this.findScreen(place ?? bounds);
    if (!screen) return;
    const free = freeAreaOf(screen);
    const size = { width: Math.min(width, free.width), height: Math.min(height, free.height) };
    if (place) {
      const left = Math.min(place.left, free.left + free.width - size.width);
      const top = Math.min(place.top, free.top + free.height - size.height);
      await this.setBounds(root, { left: Math.max(left, free.left), top: Math.max(top, free.top) });
    }
    await this.setBounds(root, size);
    // The user has more of a conversation that fills the screen than of one that nearly does.
    if (fillsSmallScreen && (size.width < width || size.height < height)) {
      await this.setBounds(root, { windowState: 'maximized' });
      this.changeState('maximized');
    } else this.firstSize = size;
  }

  private async setBounds(root: CDPSession, bounds: Protocol.Browser.Bounds): Promise<void> {
    const { windowId } = await root.send('Browser.getWindowForTarget', { targetId: this.page.targetId });
    await root.send('Browser.setWindowBounds', { windowId, bounds });
  }

  private setState(state: WindowState): void {
    this.order(async (root) => {
      // The browser takes a minimised window or one that fills the screen to others only by way of the normal state.
      if (/^(?:minimized|fullscreen)$/.test(this.state) && state !== 'normal' && state !== this.state)
        await this.setBounds(root, { windowState: 'normal' });
      this.firstSize = undefined;
      await this.setBounds(root, { windowState: state });
      this.changeState(state);
    });
  }

  private changeState(state: WindowState): void {
    const earlier = this.state;
    if (state === earlier) return;
    this.state = state;
    if (state === 'minimized') {
      this.stateToRestore = earlier;
      this.minimized.emit();
      return;
    }
    if (earlier === 'minimized') {
      this.isVisible = true;
      this.restored.emit();
      if (state === this.stateToRestore) return;
    }
    if (earlier === 'maximized') this.unmaximized.emit();
    if (earlier === 'fullscreen') this.fullScreenChanged.emit(false);
    if (state === 'maximized') this.maximized.emit();
    if (state === 'fullscreen') this.fullScreenChanged.emit(true);
  }

  /**
   * Takes in what the page sees of its window. The browser knows the rest when the window system has settled.
   */
  private notice(view: WindowView): void {
    this.view = view;
    const { width, height, isFocused } = view;
    const { zoom } = this;
    const size = { width: Math.round(width * zoom), height: Math.round(height * zoom) };
    const isResized = size.width !== this.contentSize.width || size.height !== this.contentSize.height;
    const gainsFocus = isFocused && !this.isFocused;
    this.contentSize = size;
    this.isFocused = isFocused;
    if (isResized) this.resized.emit();
    if (gainsFocus) this.focused.emit();
    if (this.firstSize) this.order((root) => this.keepFirstSize(root));
    clearTimeout(this.settling);
    this.settling = setTimeout(() => this.readBounds(), SETTLING_MS);
  }

  /** Some window systems place a window as large as the browser has opened it, whatever it was told meanwhile. */
  private async keepFirstSize(root: CDPSession): Promise<void> {
    const { firstSize } = this;
    if (!firstSize) return;
    const { bounds } = await root.send('Browser.getWindowForTarget', { targetId: this.page.targetId });
    const { width = 0, height = 0, windowState } = bounds;
    const isNear = (length: number, wanted: number) => Math.abs(length - wanted) <= EDGE;
    if (isNear(width, firstSize.width) && isNear(height, firstSize.height)) return;
    this.firstSize = undefined;
    if (windowState === 'maximized') {
      if (this.options.fillsSmallScreen) return;
      await this.setBounds(root, { windowState: 'normal' });
    }
    await this.setBounds(root, firstSize);
  }

  private readBounds(): void {
    this.order(async (root) => {
      await this.keepFirstSize(root);
      this.firstSize = undefined;
      const { bounds } = await root.send('Browser.getWindowForTarget', { targetId: this.page.targetId });
      const { left, top, windowState } = bounds;
      if (left !== undefined && top !== undefined) this.position = { x: left, y: top };
      if (windowState) this.changeState(windowState);
      const screen = await this.findScreen(bounds);
      if (screen && Number(screen.id) !== this.display?.id) {
        this.display = { id: Number(screen.id) };
        this.displayChanged.emit();
      }
      if (this.state !== 'normal') return;
      const { width = 0, height = 0 } = bounds;
      const { size, isWorthAsking } = this.minimumSize.correct(
        { width, height },
        screen && freeAreaOf(screen),
      );
      this.normalSize = size;
      if (isWorthAsking) await this.setBounds(root, size);
    });
  }

  private async findScreen({
    left = 0,
    top = 0,
    width = 0,
    height = 0,
  }: Protocol.Browser.Bounds): Promise<Protocol.Emulation.ScreenInfo | undefined> {
    const session = await this.page.attached;
    const { screenInfos } = await session.send('Emulation.getScreenInfos');
    const isWithin = (place: number, start: number, length: number) =>
      place >= start && place < start + length;
    return (
      screenInfos.find(
        (info) =>
          isWithin(left + width / 2, info.left, info.width) &&
          isWithin(top + height / 2, info.top, info.height),
      ) ?? screenInfos.find(({ isPrimary }) => isPrimary)
    );
  }

  /** A page without a title or an icon gets those of its window. */
  private label(): void {
    const title = JSON.stringify(this.title);
    const icon = JSON.stringify(readIcon(this.options.iconPath));
    this.page
      .runScript(`{
        document.title ||= ${title};
        if (${icon} && !document.querySelector('link[rel~="icon"]'))
          document.head.append(Object.assign(document.createElement('link'), { rel: 'icon', href: ${icon} }));
      }`)
      .catch(() => undefined);
  }
}
