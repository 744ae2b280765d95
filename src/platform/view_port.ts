import type { BrowserViewDialog, BrowserViewDisplay, BrowserViewInput } from '../shared/api/browser_view';
import type { Cookie } from './session_port';
import type { CancellableEvent, Signal } from './signal';
import type { WindowPort } from './window_port';

export interface ViewBounds {
  x: number;
  y: number;
  width: number;
  height: number;
}

export interface ViewPoint {
  x: number;
  y: number;
}

export interface ViewLoadFailure {
  /** The browser's name for it, such as `ERR_CONNECTION_REFUSED`. */
  description: string;
  code: number;
}

export interface ViewDownloadEnd {
  state: 'completed' | 'cancelled' | 'interrupted';
  receivedBytes: number;
}

/** A file that a page sends. Unless a listener says where it goes, it goes to the user's downloads. */
export interface ViewDownload {
  readonly url: string;
  readonly suggestedName: string;
  /** Absent when the browser doesn't tell. */
  readonly mediaType: string | undefined;
  saveTo(path: string): void;
  cancel(): void;
  /** Completes once the file is at its path. */
  readonly ended: Promise<ViewDownloadEnd>;
}

/** What a page lets its user choose. */
export type FileChoice = 'file' | 'files' | 'folder';

/** A page asks for files. */
export interface ViewFileChooser {
  choose(files: string[]): Promise<void>;
}

export interface ViewLoadOptions {
  /** When the time is up, what has come by then is enough, if anything has. */
  limitMs?: number;
  /** A page that warns of losing what its user has done in it stays, and the load fails with a `PageKeptError`. */
  keepsUnsaved?: boolean;
}

/**
 * The reason why a page does nothing: it has crashed, asks its user something, waits for its server's answer, or its
 * scripts never pause.
 */
export type ViewObstacle = 'crash' | 'question' | 'server' | 'scripts';

export class PageKeptError extends Error {
  constructor() {
    super('[BROWSER_PAGE_UNSAVED] The page holds something that its user has not saved.');
  }
}

/** A question of a page's that nobody saw. */
export interface ViewAnswer {
  type: BrowserViewDialog['type'];
  message: string;
  isAccepted: boolean;
}

/** A page of the web, without a window of its own: a window draws it where its interface says. */
export interface ViewPort {
  readonly url: string;
  readonly title: string;
  readonly isLoading: boolean;
  readonly canGoBack: boolean;
  readonly canGoForward: boolean;
  readonly isDestroyed: boolean;

  /**
   * Answers whether somebody has just used the page, once for each time. What reaches out of the page needs it,
   * so that no page does it alone.
   */
  spendInput(): boolean;

  /** Completes when the page has loaded; a failure rejects with the browser's name for it. */
  loadUrl(url: string, options?: ViewLoadOptions): Promise<void>;
  reload(): void;
  goBack(): void;
  goForward(): void;
  close(): void;
  /** Somebody has written into the document that is there. */
  readonly isWrittenIn: boolean;
  /** A script of the host's has written into it; nothing is kept when all of that has been sent. */
  noteWriting(isKept: boolean): void;
  /** Its user has just done something in it, and may go on. */
  readonly isInUse: boolean;
  /** The same, or he has words in hand there that aren't sent, and thinks. */
  readonly holdsUser: boolean;
  /** Answers why nothing can be read or done in the page now; scripts count when they have kept it for this long. */
  findObstacle(limitMs: number): Promise<ViewObstacle | undefined>;
  /** Ends a page whose scripts never pause. The view stays, and can load it again. */
  endStuckPage(): Promise<void>;
  /**
   * Closes the page as its user does: one that would lose something asks first, whether somebody sees it yet or not.
   * Completes when it has been closed or its user keeps it.
   */
  leave(onQuestion: () => void): Promise<void>;

  /** Answers whether the page would ask its user first; it stays as it is. */
  warnsOfLeaving(): Promise<boolean>;

  /** Dialogs of the page that were answered without the user since the last call. */
  takeUnseenAnswers(): ViewAnswer[];

  /** Draws the page in the window, in place of the one that is there. */
  showIn(window: WindowPort): void;
  hide(): void;
  getBounds(): ViewBounds;
  setBounds(bounds: ViewBounds): void;

  /** Answers the value of an expression, awaited. It sees the page's document, but not the page's scripts. */
  runScript(expression: string): Promise<unknown>;
  movePointer(point: ViewPoint): Promise<void>;
  click(point: ViewPoint): Promise<void>;
  /** The modifiers are the sum of 1 for Alt, 2 for Control, 4 for Meta and 8 for Shift. */
  pressKey(key: string, modifiers: number): Promise<void>;
  /**
   * Writes behind what the focused field holds, or in place of it, with the keys that a user would take. A field that is a
   * part of an editor, as a paragraph may be, has others behind it.
   */
  write(text: string, isInPlace: boolean, isPart?: boolean): Promise<void>;
  /** A picture of the page in its own pixels, also when no window shows it. */
  capturePng(): Promise<Uint8Array>;

  /** Gives the files to the file input that the expression answers; false when it answers nothing. */
  setFiles(expression: string, files: string[]): Promise<boolean>;
  /** Until the returned function is called, the page's next question for files goes here instead of to the user. */
  takeFileChooser(listener: (chooser: ViewFileChooser) => void): () => void;
  /** Downloads the address as the page would, whatever kind of file it is. */
  download(url: string): Promise<void>;

  readonly loadingStarted: Signal<[]>;
  readonly loadingStopped: Signal<[]>;
  /** The main document has loaded. */
  readonly loaded: Signal<[]>;
  /** The main document could not be loaded. A load that another one replaced is no failure. */
  readonly loadFailed: Signal<[ViewLoadFailure]>;
  readonly redirected: Signal<[url: string]>;
  readonly navigated: Signal<[url: string, isSameDocument: boolean]>;
  readonly titleChanged: Signal<[title: string]>;
  readonly iconChanged: Signal<[url: string]>;
  /**
   * A page asked for a new window, and a listener decides where the address goes. The window itself is refused unless
   * the listener takes it over at once; one that has nothing to do with the page can't be. For a unique one no other page
   * with its address would do, and for a bound one no other browser either: something is sent along, or the page fills it
   * itself.
   */
  readonly newWindowRequested: Signal<
    [url: string, takeOver?: () => ViewPort, isUnique?: boolean, isBound?: boolean]
  >;
  /** Another page sends this one, which nobody sees, to an address, as a second link to the same window does. */
  readonly raised: Signal<[]>;
  /** The page itself wants to go elsewhere. */
  readonly navigationRequested: Signal<[CancellableEvent, url: string]>;
  readonly downloadStarted: Signal<[ViewDownload]>;
  /** Also when the page closed itself. It is lost when its browser has ended and nobody wanted that. */
  readonly destroyed: Signal<[isLost: boolean]>;
}

export interface LoadedExtension {
  id: string;
  name: string;
  version: string;
  path: string;
}

/** The browser extensions of one session. */
export interface ViewExtensionsPort {
  list(): Promise<LoadedExtension[]>;
  load(path: string): Promise<LoadedExtension>;
  remove(id: string): Promise<void>;
}

export interface ProxyRules {
  /** A scheme, a host and a port. */
  server: string;
  /** Addresses that go past the proxy, in the browser's own notation. */
  bypass: string;
}

/** The storage, extensions and proxy that all views of one partition share. */
export interface ViewSessionPort {
  readonly partition: string;
  readonly extensions: ViewExtensionsPort;
  createView(): ViewPort;
  /** Without rules the session follows the system. Once it has views, its rules can't change. */
  setProxy(rules: ProxyRules | undefined): Promise<void>;
  getCookies(url: string): Promise<Cookie[]>;
}

export interface LoginChallenge {
  partition: string;
  /** Else a web server asks. */
  isProxy: boolean;
  host: string;
  port: number;
}

export interface LoginCredentials {
  username: string;
  password: string;
}

/** The web pages that windows can show beside their own. None of them has a bridge or reads local files. */
export interface ViewsPort {
  fromPartition(partition: string): ViewSessionPort;
  /** Answers a proxy or server that wants a login. Without credentials the page sees the refusal. */
  setLoginRule(rule: (challenge: LoginChallenge) => LoginCredentials | undefined): void;
  /** No view reaches this port of the own computer. */
  protectPort(port: number): void;
  /** The names of the files for which the user still waits. They end with the application. */
  listDownloads(): string[];
  /** Answers the address from which the window's page reads what its view looks like; see `BrowserViewNotice`. */
  openPicture(window: WindowPort, display: BrowserViewDisplay): Promise<string>;
  /** Hands on what the user does to the picture. */
  sendInput(window: WindowPort, input: BrowserViewInput): void;
}
