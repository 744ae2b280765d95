/*
 * Opens the application's windows, keeps the set of those still open and shares one menu and one
 * zoom among them. create pairs a page with a window and subscribes to both; from then on key
 * presses, zoom wishes, focus changes and closing come back here as events. Menu items run through
 * runItem, which calls the item's own action or hands its role to runRole. The set shrinks only in
 * forget, when a window reports that it has closed, and the last one to go sets off allClosed.
 * Methods that take a WindowPort look it up in that set first, so a closed window is not acted on.
 */
import type { CDPSession } from 'puppeteer-core';
import type { MenuItem, MenuRole } from '../../app_port';
import type { PagePort } from '../../page_port';
import { Emitter } from '../../signal';
import type { WindowOptions, WindowPort, WindowsPort } from '../../window_port';
import type { BrowserProcess } from '../browser/browser_process';
import type { DriverSession } from '../driver_session';
import type { Bridge } from '../page/bridge';
import type { ByteServer } from '../page/byte_server';
import { DriverPage } from '../page/driver_page';
import { chooseByFileField, type FileFieldOptions } from '../page/file_field';
import { DriverWindow } from './driver_window';
import { collectMenuKeys, collectTakenKeys } from './menu_keys';
import type { WindowZoom } from './window_zoom';

interface DriverWindowsOptions {
  bridge: Bridge;
  byteServer: ByteServer;
  isWindowless: boolean;
  getBrowser(): Promise<BrowserProcess>;
  getSession(partition: string): DriverSession;
  /** How large the windows draw their pages. */
  zoom: WindowZoom;
  quit(): void;
}

/** All windows, and what holds for them together. */
export class DriverWindows implements WindowsPort {
  readonly pageCreated = new Emitter<[PagePort]>();
  readonly displayChanged = new Emitter<[]>();
  readonly allClosed = new Emitter<[]>();
  private readonly windows = new Set<DriverWindow>();
  /**
   * Stays set after the window loses focus, so it means the window used last; getFocused checks
   * isFocused as well.
   */
  private focusedWindow: DriverWindow | undefined;
  private lastPageId = 0;
  private menuItems = new Map<string, MenuItem>();
  /** The part of the desktop's scale that the browser doesn't apply to its pages by itself. */
  private scale = 1;

  constructor(private readonly options: DriverWindowsOptions) {}

  create(request: WindowOptions): WindowPort {
    const { options } = this;
    this.lastPageId += 1;
    const page = new DriverPage({
      id: this.lastPageId,
      bridge: options.bridge,
      byteServer: options.byteServer,
      bridgeScriptPath: request.bridgeScriptPath,
      backgroundColor: request.backgroundColor,
      isWindowless: options.isWindowless,
      session: options.getSession(request.partition),
      holdsUnsavedWork: request.holdsUnsavedWork,
      getBrowser: options.getBrowser,
    });
    const window = new DriverWindow({
      ...request,
      page,
      isWindowless: options.isWindowless,
      getRoot: this.getRoot,
    });
    this.windows.add(window);
    window.setZoom(options.zoom.factor, this.scale);
    page.watcher.setKeys(collectTakenKeys(this.menuItems, process.platform));
    page.watcher.zoomWanted.subscribe((role) => this.changeZoom(role));
    // Looked up at each press, so a window opened earlier follows a later setMenu. Taken keys
    // without a menu item find undefined, which runItem ignores.
    page.watcher.keysPressed.subscribe((keys) => this.runItem(this.menuItems.get(keys), window));
    window.focused.subscribe(() => {
      this.focusedWindow = window;
    });
    window.displayChanged.subscribe(() => this.displayChanged.emit());
    window.closed.subscribe(() => this.forget(window));
    this.pageCreated.emit(page);
    return window;
  }

  getFocused(): WindowPort | undefined {
    return this.focusedWindow?.isFocused ? this.focusedWindow : undefined;
  }

  getAll(): WindowPort[] {
    return [...this.windows];
  }

  /** Brings the window forward that was used last. */
  focusLast(): void {
    this.findLast()?.focus();
  }

  /** In the browser's own dialog, which belongs to the given window or to the one that was used last. */
  async chooseFiles(options: FileFieldOptions, target?: WindowPort): Promise<string[]> {
    // A target that has closed counts as none given. Without any window the answer is an empty
    // list.
    const window = [...this.windows].find((candidate) => candidate === target) ?? this.findLast();
    return window ? chooseByFileField(await window.page.attached, options) : [];
  }

  setMenu(menu: MenuItem[]): void {
    this.menuItems = collectMenuKeys(menu, process.platform);
    for (const window of this.windows)
      window.page.watcher.setKeys(collectTakenKeys(this.menuItems, process.platform));
  }

  /** Runs the menu item that some keys stand for in a window; answers whether there is one. */
  runKeys(keys: string, target: WindowPort): boolean {
    const window = [...this.windows].find((candidate) => candidate === target);
    if (!window || !this.menuItems.has(keys)) return false;
    this.runItem(this.menuItems.get(keys), window);
    // Also for an item that does nothing here, such as the role 'about': the keys count as used.
    return true;
  }

  useMenuItem(item: MenuItem, target: WindowPort): void {
    const window = [...this.windows].find((candidate) => candidate === target);
    if (window) this.runItem(item, window);
  }

  /** All windows go on in another browser. */
  reopenAll(): void {
    // The old value was worked out against the zoom of the browser left behind. Windows created
    // from now on get 1 until showZoom works it out again.
    this.scale = 1;
    for (const window of this.windows) window.reopen();
  }

  /** The browser is gone, and every window with it. */
  endAll(): void {
    // With no window open, no closed event will come to make forget emit this.
    if (this.windows.size === 0) this.allClosed.emit();
    for (const window of [...this.windows]) window.page.end();
  }

  private changeZoom(role: MenuRole): void {
    this.options.zoom.change(role);
    this.showZoom().catch(() => undefined); // The next browser starts with it.
  }

  private async showZoom(): Promise<void> {
    const { factor } = this.options.zoom;
    const browser = await this.options.getBrowser();
    await browser.setZoom(factor).catch(() => undefined);
    // Read after setZoom has finished, since browser.zoom is what counts, not what was asked for.
    // With a factor of 1.5 and a browser at 1.25, the pages still have to add 1.2.
    this.scale = factor / browser.zoom;
    for (const window of this.windows) window.setZoom(factor, this.scale);
  }

  /**
   * An arrow function in a field, because create passes it on detached from this object. It asks
   * for the browser at each call, so no session is kept here.
   */
  private readonly getRoot = async (): Promise<CDPSession> => (await this.options.getBrowser()).root;

  private findLast(): DriverWindow | undefined {
    // A set keeps the order of insertion, so the fallback is the window opened last.
    return this.focusedWindow ?? [...this.windows].at(-1);
  }

  private forget(window: DriverWindow): void {
    this.windows.delete(window);
    // Otherwise findLast would go on answering with a closed window.
    if (this.focusedWindow === window) this.focusedWindow = undefined;
    if (this.windows.size === 0) this.allClosed.emit();
  }

  private runItem(item: MenuItem | undefined, window: DriverWindow): void {
    if (item?.kind === 'action') item.run(window);
    if (item?.kind === 'role') this.runRole(item.role, window);
  }

  private runRole(role: MenuRole, window: DriverWindow): void {
    switch (role) {
      case 'quit':
        this.options.quit();
        break;
      case 'reload':
        window.reload({ ignoreCache: false });
        break;
      case 'forceReload':
        window.reload({ ignoreCache: true });
        break;
      case 'minimize':
        window.minimize();
        break;
      // Toggles the window between maximised and normal; the page's own zoom belongs to the roles
      // further down.
      case 'zoom':
        if (window.isMaximized) window.unmaximize();
        else window.maximize();
        break;
      case 'close':
        window.close();
        break;
      case 'zoomIn':
      case 'zoomOut':
      case 'resetZoom':
        this.changeZoom(role);
        break;
      case 'undo':
      case 'redo':
      case 'cut':
      case 'copy':
      case 'paste':
      case 'selectAll':
        window.page.edit(role);
        break;
      case 'about':
        // The page that shows the menu has it, in its own manner.
        break;
    }
  }
}
