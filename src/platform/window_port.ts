import type { PagePort, ReloadOptions } from './page_port';
import type { CancellableEvent, Signal } from './signal';

export interface WindowOptions {
  width: number;
  height: number;
  minimumWidth: number;
  minimumHeight: number;
  title: string;
  backgroundColor: string;
  iconPath?: string;
  /** The script that gives the page its bridge; it runs before any script of the page. */
  bridgeScriptPath: string;
  /** The name of the session whose storage the page uses. */
  partition: string;
  position?: { x: number; y: number };
  /** On a screen without room for its size, the window is maximised. */
  fillsSmallScreen?: boolean;
  /** Whether more than the page itself knows of would be lost with the window. A Mac closes it without asking the host. */
  holdsUnsavedWork?(): Promise<boolean>;
}

export interface Display {
  id: number;
  /** Absent where the desktop doesn't tell. */
  refreshRateHz?: number;
}

/** A window without a title bar of the system's; its page fills it. After its end every call does nothing. */
export interface WindowPort {
  readonly page: PagePort;
  readonly isDestroyed: boolean;
  readonly isVisible: boolean;
  readonly isMinimized: boolean;
  readonly isMaximized: boolean;
  readonly isFocused: boolean;
  /** Whether the page goes on when the hidden window is shown again. It begins anew where no program may restore a window. */
  readonly keepsPageHidden: boolean;
  /** Some window systems leave every window on the screen; a hidden one would lie there without answering. */
  readonly canHide: boolean;
  /** The desktop ends the user's session, and waits for every window that doesn't close. */
  readonly mustClose: boolean;
  /** The display that shows the window, once it is known. */
  readonly display: Display | undefined;

  show(): void;
  hide(): void;
  focus(): void;
  moveToTop(): void;
  minimize(): void;
  restore(): void;
  maximize(): void;
  unmaximize(): void;
  /** Asks the window to close; `close` listeners may prevent it. */
  close(): void;
  destroy(): void;
  getTitle(): string;
  setTitle(title: string): void;
  getPosition(): { x: number; y: number };
  setPosition(position: { x: number; y: number }): void;
  getContentSize(): { width: number; height: number };

  readonly focused: Signal<[]>;
  readonly resized: Signal<[]>;
  readonly maximized: Signal<[]>;
  readonly unmaximized: Signal<[]>;
  /** By the user, by an order or by being hidden. */
  readonly minimized: Signal<[]>;
  readonly restored: Signal<[]>;
  readonly fullScreenChanged: Signal<[isFullScreen: boolean]>;
  readonly closeRequested: Signal<[CancellableEvent]>;
  /** The user wants to have the page loaded anew; whoever prevents it does so later, or not. */
  readonly reloadRequested: Signal<[CancellableEvent, ReloadOptions]>;
  readonly closed: Signal<[]>;
}

export interface WindowsPort {
  create(options: WindowOptions): WindowPort;
  getFocused(): WindowPort | undefined;
  getAll(): WindowPort[];
  /** Every page that is created, those of later embedded views included. */
  readonly pageCreated: Signal<[PagePort]>;
  /** A window is on another display now. */
  readonly displayChanged: Signal<[]>;
}
