/*
 * Turns the window calls of a host into protocol messages to the browser. A call changes the flags
 * and emits its event at once, while the message waits in a promise chain that keeps the order of
 * the calls. State and position go through the browser's root session, focus through the page's
 * own. The end comes from the page: when it is destroyed, the window reports itself closed and
 * orders still waiting are skipped.
 */
import type { CDPSession, Protocol } from 'puppeteer-core';
import { type CancellableEvent, Emitter, PreventableEvent } from '../signal';
import type { WindowPort } from '../window_port';
import type { DriverPage } from './driver_page';

export interface DriverWindowOptions {
  page: DriverPage;
  root: () => Promise<CDPSession>;
  targetId: Promise<string>;
  title: string;
  size: { width: number; height: number };
}

/** One window of the browser. Its orders run one after another once the window is there. */
export class DriverWindow implements WindowPort {
  readonly focused = new Emitter<[]>();
  readonly resized = new Emitter<[]>();
  readonly maximized = new Emitter<[]>();
  readonly unmaximized = new Emitter<[]>();
  readonly restored = new Emitter<[]>();
  readonly fullScreenChanged = new Emitter<[isFullScreen: boolean]>();
  readonly closeRequested = new Emitter<[CancellableEvent]>();
  readonly closed = new Emitter<[]>();
  readonly page: DriverPage;
  isVisible = true;
  isMinimized = false;
  isMaximized = false;
  isFocused = false;
  private title: string;
  private orders: Promise<unknown> = Promise.resolve();

  constructor(private readonly options: DriverWindowOptions) {
    this.page = options.page;
    this.title = options.title;
    this.page.destroyed.subscribe(() => this.closed.emit());
  }

  get isDestroyed(): boolean {
    return this.page.isDestroyed;
  }

  show(): void {
    this.isVisible = true;
    this.setState('normal');
  }

  /**
   * Minimizes the window in the browser but leaves isMinimized as it was, so only the flags tell a
   * hidden window from one that was minimized.
   */
  hide(): void {
    this.isVisible = false;
    this.setState('minimized');
  }

  focus(): void {
    this.order(() => this.page.attached.then((session) => session.send('Page.bringToFront')));
  }

  moveToTop(): void {
    this.focus();
  }

  minimize(): void {
    this.isMinimized = true;
    this.setState('minimized');
  }

  restore(): void {
    this.isMinimized = false;
    this.setState('normal');
    this.restored.emit();
  }

  maximize(): void {
    this.isMaximized = true;
    this.setState('maximized');
    this.maximized.emit();
  }

  unmaximize(): void {
    this.isMaximized = false;
    this.setState('normal');
    this.unmaximized.emit();
  }

  /**
   * Listeners are asked synchronously, so one that wants to keep the window must prevent the event
   * before it returns.
   */
  close(): void {
    if (this.isDestroyed) return;
    const event = new PreventableEvent();
    this.closeRequested.emit(event);
    if (!event.isPrevented) this.destroy();
  }

  /**
   * Asks no listener. The window counts as destroyed only once its page has ended, not when this
   * returns.
   */
  destroy(): void {
    this.order(async () => {
      const [root, targetId] = await Promise.all([this.options.root(), this.options.targetId]);
      await root.send('Target.closeTarget', { targetId });
    });
  }

  getTitle(): string {
    return this.title;
  }

  setTitle(title: string): void {
    this.title = title;
  }

  getPosition(): { x: number; y: number } {
    return { x: 0, y: 0 };
  }

  setPosition({ x, y }: { x: number; y: number }): void {
    this.setBounds({ left: x, top: y });
  }

  getContentSize(): { width: number; height: number } {
    return this.options.size;
  }

  private setState(windowState: Protocol.Browser.WindowState): void {
    this.setBounds({ windowState });
  }

  /**
   * Bounds belong to a window and not to a target, so the window's id is looked up first.
   */
  private setBounds(bounds: Protocol.Browser.Bounds): void {
    this.order(async () => {
      const [root, targetId] = await Promise.all([this.options.root(), this.options.targetId]);
      const { windowId } = await root.send('Browser.getWindowForTarget', { targetId });
      await root.send('Browser.setWindowBounds', { windowId, bounds });
    });
  }

  /**
   * Checks for destruction when the turn comes, not when the order is given. The catch keeps the
   * chain fulfilled; otherwise one failed order would make all later ones be skipped.
   */
  private order(run: () => Promise<unknown>): void {
    this.orders = this.orders.then(() => (this.isDestroyed ? undefined : run())).catch(() => undefined);
  }
}
