import type { FrameNavigationEvent } from './frame_navigation_event';
import type { CancellableEvent, Signal } from './signal';

export interface PageNavigation {
  url: string;
  isMainFrame: boolean;
  /** Only the fragment changes; the document stays. */
  isSameDocument: boolean;
}

export interface FrameNavigation {
  url: string;
  /** The address of the document that the frame shows now. */
  frameUrl: string;
  isMainFrame: boolean;
}

export interface ConsoleLine {
  level: 'debug' | 'info' | 'warn' | 'error';
  message: string;
  sourceUrl: string;
  line: number;
}

export interface ReloadOptions {
  ignoreCache: boolean;
}

/** The web view that fills a window. */
export interface PagePort {
  /** Never changes while the page lives, whatever it shows. */
  readonly id: number;
  readonly url: string;
  readonly isDestroyed: boolean;

  /** Completes when the page has loaded. */
  loadUrl(url: string): Promise<void>;
  loadFile(path: string, address?: { query?: Record<string, string>; fragment?: string }): Promise<void>;
  reload(options?: ReloadOptions): void;
  /** Pushes one value to the page's listeners of the channel; pushes arrive in order. */
  send(channel: string, value: unknown): void;
  /** Completes when the page's listeners have had all that was sent so far. */
  whenTaken(): Promise<void>;
  runScript(source: string): Promise<unknown>;
  /** Draws the whole page anew. */
  repaint(): void;
  /** Ends what the page runs just now, such as a loop without an end, which lets nothing else in. */
  stopScripts(): void;
  areDeveloperToolsOpen(): boolean;
  openDeveloperTools(): void;
  closeDeveloperTools(): void;

  readonly loaded: Signal<[]>;
  /**
   * The page itself, by a script or by the user's click, asked for a new window; its frames have no say. It is always
   * refused; a listener decides where the address goes.
   */
  readonly newWindowRequested: Signal<[url: string]>;
  /** The page itself wants its main frame to go elsewhere. */
  readonly navigationRequested: Signal<[CancellableEvent, FrameNavigation]>;
  /** The same for any frame, the main frame included. */
  readonly frameNavigationRequested: Signal<[FrameNavigationEvent, FrameNavigation]>;
  /** A frame leaves its document, or only changes its address. Refused navigations are not told. */
  readonly navigationStarted: Signal<[PageNavigation]>;
  readonly processGone: Signal<[reason: string]>;
  readonly destroyed: Signal<[]>;
  readonly consoleLine: Signal<[ConsoleLine]>;
}
