import type { CancellableEvent, Signal } from './signal';
import type { WindowPort } from './window_port';

export type AppPathName = 'applicationData' | 'userData' | 'sessionData' | 'temp' | 'home' | 'downloads';

/** Menu items whose work the desktop does by itself. */
export type MenuRole =
  | 'about'
  | 'quit'
  | 'undo'
  | 'redo'
  | 'cut'
  | 'copy'
  | 'paste'
  | 'selectAll'
  | 'reload'
  | 'forceReload'
  | 'resetZoom'
  | 'zoomIn'
  | 'zoomOut'
  | 'minimize'
  | 'zoom'
  | 'close';

export type MenuItem =
  | { kind: 'separator' }
  | { kind: 'role'; role: MenuRole; label: string }
  | {
      kind: 'action';
      label: string;
      /** Keys joined by "+", such as "Ctrl+Shift+I" or "Command+N". */
      accelerator?: string;
      /** Receives the window in which the item was used, when there is one. */
      run(window: WindowPort | undefined): void;
    }
  | { kind: 'submenu'; label: string; items: MenuItem[] };

/** Seals short texts with the system's keychain. */
export interface StringSealer {
  isAvailable(): boolean;
  seal(text: string): Uint8Array;
  unseal(sealed: Uint8Array): string;
}

export interface NotificationRequest {
  title: string;
  body: string;
}

/** The load of one of the application's processes. A figure that the system doesn't tell is absent. */
export interface ProcessMetrics {
  pid: number;
  /** "Browser" for the host's own process, "Tab" for that of a page, "GPU", or "Utility" for a service. */
  type: string;
  serviceName?: string;
  /** Since the figures were last read. */
  cpuPercent: number;
  idleWakeupsPerSecond: number;
  workingSetKb?: number;
  privateBytesKb?: number;
}

/** The macOS dock; other systems have none. */
export interface DockPort {
  setBadge(text: string): void;
  setIcon(path: string): void;
  isVisible(): boolean;
  show(): void;
}

export interface AppPort {
  readonly version: string;
  /** The version of the runtime underneath, such as the browser's; empty until that has started. */
  readonly runtimeVersion: string;
  readonly isPackaged: boolean;
  /** The folder that holds the application's own files. */
  readonly applicationPath: string;
  readonly resourcesPath: string;
  readonly isReady: boolean;
  /** For files that the browser reads, where most of the user's folders are closed to it. */
  readonly browserFolder: string | undefined;
  /** Whether anybody can see the windows. */
  readonly hasDisplay: boolean;
  readonly dock: DockPort | undefined;
  readonly sealer: StringSealer;

  getName(): string;
  setName(name: string): void;
  getPath(name: AppPathName): string;
  setPath(name: AppPathName, path: string): void;

  /**
   * Scoped by the userData path, which therefore has to be set before. Whoever gets the lock has a desktop that becomes
   * ready after the current turn.
   */
  requestSingleInstanceLock(): boolean;
  /**
   * Without the lock: waits for the instance that has it to end, unless that refuses. Answers whether this one got the
   * lock then.
   */
  replaceOtherInstance(): Promise<boolean>;
  quit(): void;
  exit(code: number): void;
  /** Starts the application again once this process has ended. */
  relaunch(): void;
  /** Tells the desktop the name and icon of the windows, where it doesn't take both from these. It remembers them. */
  introduce(iconPath: string | undefined): void;
  /** Brings the application to the front, taking the focus from the active one. */
  focus(): void;
  setMenu(menu: MenuItem[]): void;
  /** Does what an entry of the menu says, as if the user had chosen it in the window. */
  useMenuItem(item: MenuItem, window: WindowPort): void;
  notify(request: NotificationRequest): void;
  getProcessMetrics(): Promise<ProcessMetrics[]>;

  readonly ready: Signal<[]>;
  readonly secondInstance: Signal<[]>;
  /** The application was started again. That waits until this instance has ended, or has refused to. */
  readonly successorArrived: Signal<[refuse: () => void, isSameBuild: boolean]>;
  readonly activate: Signal<[]>;
  readonly allWindowsClosed: Signal<[]>;
  readonly quitRequested: Signal<[CancellableEvent]>;
}
