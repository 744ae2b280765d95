/*
 * Imitates web views, the sessions they belong to and the registry of those sessions in memory, so
 * that code written against the view port runs without a browser. The registry keeps one session
 * for each partition, and a session lists the views it has created, which is how a test gets hold
 * of a view that the code under test asked for. Orders end up in `calls` or in plain fields, where
 * a test reads them. Loading and closing announce their own steps; the emitters are public, so a
 * test emits the rest itself.
 */
import { basename } from 'node:path';
import type { BrowserViewInput } from '../../shared/api/browser_view';
import type { Cookie } from '../session_port';
import { type CancellableEvent, Emitter, PreventableEvent } from '../signal';
import {
  type LoadedExtension,
  PageKeptError,
  type ProxyRules,
  type ViewBounds,
  type ViewDownload,
  type ViewLoadFailure,
  type ViewLoadOptions,
  type ViewPoint,
  type ViewPort,
  type ViewSessionPort,
  type ViewsPort,
} from '../view_port';
import type { WindowPort } from '../window_port';

/** A page of the web without a browser: notes what it is told, and a test announces what happens to it. */
export class FakeView implements ViewPort {
  url = '';
  title = '';
  isLoading = false;
  canGoBack = false;
  canGoForward = false;
  isDestroyed = false;
  /** How often the page has been used since it last needed it. */
  unspentInputs = 0;
  isWrittenIn = false;
  isInUse = false;
  holdsUser = false;
  isUnsaved = false;
  /**
   * The user's answer to the question that `leave` raises. It counts only while `isUnsaved` is
   * set.
   */
  mayBeLeft = true;
  readonly calls: string[] = [];
  shownIn: WindowPort | undefined;
  bounds: ViewBounds = { x: 0, y: 0, width: 0, height: 0 };

  readonly loadingStarted = new Emitter<[]>();
  readonly loadingStopped = new Emitter<[]>();
  readonly loaded = new Emitter<[]>();
  readonly loadFailed = new Emitter<[ViewLoadFailure]>();
  readonly redirected = new Emitter<[url: string]>();
  readonly navigated = new Emitter<[url: string, isSameDocument: boolean]>();
  readonly titleChanged = new Emitter<[title: string]>();
  readonly iconChanged = new Emitter<[url: string]>();
  /**
   * The tuple is taken from the listener that the port's own signal accepts, so a change to the
   * port's arguments reaches this emitter without an edit here.
   */
  readonly newWindowRequested: Emitter<
    Parameters<Parameters<ViewPort['newWindowRequested']['subscribe']>[0]>
  > = new Emitter();
  readonly raised = new Emitter<[]>();
  readonly navigationRequested = new Emitter<[CancellableEvent, url: string]>();
  readonly downloadStarted = new Emitter<[ViewDownload]>();
  readonly destroyed = new Emitter<[isLost: boolean]>();

  constructor(readonly partition: string) {}

  noteWriting(isKept: boolean): void {
    this.isWrittenIn = isKept;
  }

  spendInput(): boolean {
    // Without this stop the count would pass below zero, and every later call would answer true.
    // With `unspentInputs` at 2, two calls answer true and the third answers false.
    if (this.unspentInputs === 0) return false;
    this.unspentInputs -= 1;
    return true;
  }

  /** Every page loads at once; one whose address holds "fail" doesn't, and one that holds "abort" is given up. */
  async loadUrl(url: string, { keepsUnsaved = false }: ViewLoadOptions = {}): Promise<void> {
    // Noted before any check, so a load that is refused or given up still appears in `calls`.
    this.calls.push(`load ${url}`);
    // Thrown before the address changes or anything is announced: the page stays exactly as it
    // was.
    if (keepsUnsaved && this.isUnsaved) throw new PageKeptError();
    if (url.includes('abort')) throw new Error('ERR_ABORTED (-3)');
    this.url = url;
    this.loadingStarted.emit();
    const hasFailed = url.includes('fail');
    // A failing address counts as navigated too, and `url` already holds it by then. Listeners
    // hear started, navigated, loaded or failed, then stopped. Nothing is awaited in between, so
    // all of them have run before the caller gets its promise.
    this.navigated.emit(url, false);
    if (hasFailed) this.loadFailed.emit({ description: 'ERR_FAILED', code: -2 });
    else this.loaded.emit();
    this.loadingStopped.emit();
    // The rejection comes last, after the listeners have heard of the failure, so a caller sees
    // both the signal and the error.
    if (hasFailed) throw new Error('ERR_FAILED');
  }

  reload = () => void this.calls.push('reload');
  goBack = () => void this.calls.push('back');
  goForward = () => void this.calls.push('forward');

  findObstacle = async () => undefined;
  endStuckPage = async () => void this.calls.push('end stuck page');
  /**
   * Calls `onQuestion` only for an unsaved page. Both flags are read again after it, so the
   * callback can still decide the outcome by setting `mayBeLeft` or clearing `isUnsaved`. A page
   * that is kept completes normally, without an error.
   */
  async leave(onQuestion: () => void): Promise<void> {
    if (this.isUnsaved) onQuestion();
    if (!this.isUnsaved || this.mayBeLeft) this.close();
  }

  warnsOfLeaving = async () => this.isUnsaved;
  takeUnseenAnswers = () => [];

  close(isLost = false): void {
    // Keeps `destroyed` to one announcement, however often the page is closed. The first call also
    // settles `isLost`.
    if (this.isDestroyed) return;
    this.isDestroyed = true;
    this.shownIn = undefined;
    this.destroyed.emit(isLost);
  }

  showIn(window: WindowPort): void {
    this.shownIn = window;
  }

  hide(): void {
    this.shownIn = undefined;
  }

  getBounds = () => this.bounds;
  setBounds(bounds: ViewBounds): void {
    this.bounds = bounds;
  }

  runScript = async (): Promise<unknown> => undefined;
  movePointer = async ({ x, y }: ViewPoint) => void this.calls.push(`move ${x} ${y}`);
  click = async ({ x, y }: ViewPoint) => void this.calls.push(`click ${x} ${y}`);
  pressKey = async (key: string, modifiers: number) => void this.calls.push(`press ${key} ${modifiers}`);
  write = async (text: string) => void this.calls.push(`write ${text}`);
  capturePng = async () => new Uint8Array();
  setFiles = async () => false;
  /**
   * The listener is dropped and never hears of a chooser; the function handed back has nothing to
   * undo.
   */
  takeFileChooser = () => () => {};
  download = async (url: string) => void this.calls.push(`download ${url}`);

  /** The page wants to go elsewhere; answers whether it may. */
  requestNavigation(url: string): boolean {
    // Listeners run inside `emit`, so one that refuses must call `preventDefault` before it
    // returns; after an await it would be too late for the answer.
    const event = new PreventableEvent();
    this.navigationRequested.emit(event, url);
    return !event.isPrevented;
  }
}

export class FakeViewSession implements ViewSessionPort {
  readonly views: FakeView[] = [];
  proxy: ProxyRules | undefined;
  cookies: Cookie[] = [];
  readonly loadedExtensions: LoadedExtension[] = [];

  constructor(readonly partition: string) {}

  /** An extension's id is the name of its folder. */
  readonly extensions = {
    // Hands out a copy, so a list that a caller holds doesn't change with later loads and
    // removals.
    list: async () => [...this.loadedExtensions],
    load: async (path: string) => {
      const id = basename(path);
      const extension = { id, name: `loaded ${id}`, version: '1', path };
      this.loadedExtensions.push(extension);
      return extension;
    },
    remove: async (id: string) => {
      const index = this.loadedExtensions.findIndex((extension) => extension.id === id);
      this.loadedExtensions.splice(index, 1);
    },
  };

  createView(): FakeView {
    const view = new FakeView(this.partition);
    // Views stay here in the order of their creation, closed ones included.
    this.views.push(view);
    return view;
  }

  async setProxy(rules: ProxyRules | undefined): Promise<void> {
    this.proxy = rules;
  }

  getCookies = async () => this.cookies;
}

export class FakeViews implements ViewsPort {
  readonly sessions = new Map<string, FakeViewSession>();
  readonly inputs: BrowserViewInput[] = [];

  fromPartition(partition: string): FakeViewSession {
    // Asking twice for a partition gives the same session, so a test can prepare its cookies or
    // proxy before the code under test asks for it.
    const session = this.sessions.get(partition) ?? new FakeViewSession(partition);
    this.sessions.set(partition, session);
    return session;
  }

  setLoginRule(): void {}
  protectPort(): void {}
  listDownloads = () => [];
  openPicture = async () => 'http://picture';
  sendInput(_window: WindowPort, input: BrowserViewInput): void {
    this.inputs.push(input);
  }
}
