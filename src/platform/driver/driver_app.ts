import { spawn } from 'node:child_process';
import { existsSync, mkdirSync, readFileSync, realpathSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Protocol } from 'puppeteer-core';
import type {
  AppPathName,
  AppPort,
  DockPort,
  MenuItem,
  NotificationRequest,
  ProcessMetrics,
  StringSealer,
} from '../app_port';
import { type CancellableEvent, Emitter, PreventableEvent } from '../signal';
import { within } from '../time_limit';
import type { WindowPort } from '../window_port';
import { writeDesktopEntry } from './system/desktop_entry';
import { lockInstance, replaceInstance } from './system/instance_lock';
import { findKeyStore } from './system/key_stores';
import { KeychainSealer } from './system/keychain_sealer';
import { notifyWithSystem } from './system/notification';
import { openInBrowser } from './system/system_shell';
import type { DriverViews } from './view/driver_views';
import type { DriverWindows } from './window/driver_windows';

/** Longer than a browser gets to close. One that hangs at its start can't even be asked to. */
const EXIT_LIMIT_MS = 8_000;

interface DriverAppOptions {
  version: string;
  isPackaged: boolean;
  applicationPath: string;
  resourcesPath: string;
  isWindowless: boolean;
  browserFolder: string | undefined;
  getWindowId(): string;
  startBrowser(): void;
  /** Ends the browser, which first writes down what its pages have stored. */
  closeBrowser(): Promise<void>;
  setDockTile(tile: Protocol.Browser.SetDockTileRequest): void;
}

/** The driver's other parts, as far as the application steers them. */
interface DesktopParts {
  windows: Pick<
    DriverWindows,
    'focusLast' | 'getFocused' | 'setMenu' | 'useMenuItem' | 'reopenAll' | 'endAll'
  >;
  views: Pick<DriverViews, 'close'>;
  measureProcesses(): Promise<ProcessMetrics[]>;
}

function applicationDataPath(): string {
  const home = homedir();
  if (process.platform === 'darwin') return join(home, 'Library', 'Application Support');
  if (process.platform === 'win32') return process.env.APPDATA || join(home, 'AppData', 'Roaming');
  return process.env.XDG_CONFIG_HOME || join(home, '.config');
}

/** Linux names the folder in the user's language and notes it in a file. */
function downloadsPath(): string {
  const home = homedir();
  const notes = join(process.env.XDG_CONFIG_HOME || join(home, '.config'), 'user-dirs.dirs');
  const noted =
    process.platform === 'linux' && existsSync(notes)
      ? /^XDG_DOWNLOAD_DIR="(.+)"$/m.exec(readFileSync(notes, 'utf8'))?.[1]
      : undefined;
  return noted?.replace('$HOME', home) ?? join(home, 'Downloads');
}

export class DriverApp implements AppPort {
  readonly version: string;
  /** Empty until the browser has started. */
  runtimeVersion = '';
  readonly isPackaged: boolean;
  readonly applicationPath: string;
  readonly resourcesPath: string;
  readonly browserFolder: string | undefined;
  isReady = false;
  readonly hasDisplay: boolean;
  isExiting = false;
  readonly dock: DockPort | undefined;
  readonly sealer: StringSealer;
  readonly ready = new Emitter<[]>();
  readonly secondInstance = new Emitter<[]>();
  readonly successorArrived = new Emitter<[refuse: () => void, isSameBuild: boolean]>();
  readonly activate = new Emitter<[]>();
  readonly allWindowsClosed = new Emitter<[]>();
  readonly quitRequested = new Emitter<[CancellableEvent]>();
  private name = '';
  private isLocked = false;
  private hasFailed = false;
  private parts: DesktopParts | undefined;
  private readonly paths = new Map<AppPathName, string>();

  constructor(private readonly options: DriverAppOptions) {
    this.version = options.version;
    this.isPackaged = options.isPackaged;
    this.applicationPath = options.applicationPath;
    this.resourcesPath = options.resourcesPath;
    this.browserFolder = options.browserFolder;
    this.hasDisplay = !options.isWindowless;
    this.sealer = new KeychainSealer(() =>
      findKeyStore(this.name, join(this.getPath('userData'), 'sealing.key')),
    );
    this.dock = process.platform === 'darwin' ? this.createDock() : undefined;
  }

  getName(): string {
    return this.name;
  }

  setName(name: string): void {
    this.name = name;
  }

  getPath(name: AppPathName): string {
    const path = this.paths.get(name);
    if (path !== undefined) return path;
    switch (name) {
      case 'applicationData':
        return applicationDataPath();
      case 'userData':
        return join(this.getPath('applicationData'), this.name);
      case 'sessionData':
        return this.getPath('userData');
      case 'temp':
        return tmpdir();
      case 'home':
        return homedir();
      case 'downloads':
        return downloadsPath();
    }
  }

  setPath(name: AppPathName, path: string): void {
    this.paths.set(name, path);
  }

  requestSingleInstanceLock(): boolean {
    for (const name of ['userData', 'sessionData'] as const) {
      const path = this.getPath(name);
      mkdirSync(path, { recursive: true });
      // The browser names its files as the system does, whatever links or letters lead there for the user.
      this.setPath(name, realpathSync.native(path));
    }
    this.isLocked = lockInstance(this.getPath('userData'), {
      onSecondInstance: () => this.secondInstance.emit(),
      onSuccessor: (build, refuse) => {
        const announce = () => this.successorArrived.emit(refuse, build === this.build);
        // Before, nobody listens.
        if (this.isReady) announce();
        else this.ready.subscribe(announce);
      },
    });
    // At once: whatever else the application starts can start beside it.
    if (this.isLocked) this.options.startBrowser();
    this.announceReady();
    return this.isLocked;
  }

  async replaceOtherInstance(): Promise<boolean> {
    return (await replaceInstance(this.getPath('userData'), this.build)) && this.requestSingleInstanceLock();
  }

  /** Takes the parts that load while the browser starts. */
  complete(parts: DesktopParts): void {
    this.parts = parts;
    this.announceReady();
  }

  /** The browser is gone, and all windows with it. */
  endWindows({ hasFailed = false } = {}): void {
    this.hasFailed ||= hasFailed;
    if (this.parts) this.parts.windows.endAll();
    else this.fail();
    // There the application outlives its windows, but not its browser.
    if (process.platform === 'darwin') this.quit();
  }

  /** Another browser has taken the place of the one with the windows. */
  reopenWindows(): void {
    this.parts?.windows.reopenAll();
  }

  /**
   * macOS takes the browser that shows the windows for the user's own one: it may bring web addresses there, and a click
   * on the icon in the Dock, for which the browser opens a window when it has none on the screen.
   */
  takeSystemRequest(url: string, browserPath: string): void {
    if (/^https?:/i.test(url)) openInBrowser(url, browserPath).catch(() => undefined);
    else if (!this.parts?.windows.getFocused()) this.activate.emit();
  }

  quit(): void {
    if (this.isExiting) return;
    const event = new PreventableEvent();
    this.quitRequested.emit(event);
    if (!event.isPrevented) this.exit(0);
  }

  exit(code: number): void {
    if (this.isExiting) return;
    this.isExiting = true;
    const exitCode = code === 0 && this.hasFailed ? 1 : code;
    if (!this.isReady) process.exit(exitCode);
    const ends = Promise.allSettled([this.parts?.views.close(), this.options.closeBrowser()]);
    void within(ends, EXIT_LIMIT_MS, 'A browser does not end.')
      .catch(() => undefined)
      .then(() => process.exit(exitCode));
  }

  /** Quits in order, but tells whoever started the application that it did not run. */
  fail(): void {
    this.hasFailed = true;
    this.quit();
  }

  relaunch(): void {
    process.once('exit', () => {
      spawn(process.execPath, [...process.execArgv, ...process.argv.slice(1)], {
        detached: true,
        stdio: 'ignore',
      }).unref();
    });
  }

  introduce(iconPath: string | undefined): void {
    if (process.platform !== 'linux' || !process.env.WAYLAND_DISPLAY || this.options.isWindowless) return;
    try {
      writeDesktopEntry({ windowId: this.options.getWindowId(), name: this.name, iconPath });
    } catch (error) {
      console.warn('The desktop may not know the name and icon of the windows:', error);
    }
  }

  focus(): void {
    this.parts?.windows.focusLast();
  }

  setMenu(menu: MenuItem[]): void {
    this.parts?.windows.setMenu(menu);
  }

  useMenuItem(item: MenuItem, window: WindowPort): void {
    this.parts?.windows.useMenuItem(item, window);
  }

  notify(request: NotificationRequest): void {
    // A system that shows no notifications is no fault of whoever sent one.
    if (!this.options.isWindowless) notifyWithSystem(request).catch(() => undefined);
  }

  async getProcessMetrics(): Promise<ProcessMetrics[]> {
    return this.parts?.measureProcesses() ?? [];
  }

  /** Every build runs from a folder of its own; an installed one is replaced there by its next version. */
  private get build(): string {
    return `${this.version} ${this.applicationPath}`;
  }

  private announceReady(): void {
    if (!this.isLocked || !this.parts) return;
    setImmediate(() => {
      if (this.isReady) return;
      this.isReady = true;
      this.ready.emit();
    });
  }

  private createDock(): DockPort {
    const { setDockTile } = this.options;
    return {
      setBadge: (badgeLabel) => setDockTile({ badgeLabel }),
      setIcon: (path) => setDockTile({ image: readFileSync(path, 'base64') }),
      // The icon is the browser's and stays as long as the browser runs.
      isVisible: () => true,
      show: () => undefined,
    };
  }
}
