import { readFileSync } from 'node:fs';
import { setTimeout as wait } from 'node:timers/promises';
import { pathToFileURL } from 'node:url';
import type { CDPSession, Protocol } from 'puppeteer-core';
import { pushesBridge } from '../../../shared/api/bridge/pushes.bridge';
import { removeAll } from '../../../shared/removals';
import { FrameNavigationEvent } from '../../frame_navigation_event';
import type { ConsoleLine, FrameNavigation, PageNavigation, PagePort, ReloadOptions } from '../../page_port';
import { type CancellableEvent, Emitter, PreventableEvent } from '../../signal';
import type { BrowserProcess } from '../browser/browser_process';
import type { BrowserPage } from '../browser/launched_browser';
import type { DriverSession } from '../driver_session';
import type { Bridge } from './bridge';
import type { ByteServer } from './byte_server';
import { MainDocument } from './main_document';
import { watchConsole } from './page_console';
import { PageFrames } from './page_frames';
import { PageLink } from './page_link';
import { PageWatcher } from './page_watcher';

interface DriverPageOptions {
  id: number;
  bridge: Bridge;
  byteServer: ByteServer;
  bridgeScriptPath: string;
  /** Six hexadecimal digits after "#". */
  backgroundColor: string;
  /** Nobody sees a dialog that the page opens, so it is answered at once. */
  isWindowless: boolean;
  session: DriverSession;
  holdsUnsavedWork?(): Promise<boolean>;
  getBrowser(): Promise<BrowserProcess>;
}

/** Requests that the host looks at: navigations, and those to which a header rule may apply. */
const PAUSED_REQUESTS: Protocol.Fetch.RequestPattern[] = [
  { urlPattern: '*', resourceType: 'Document' },
  { urlPattern: 'http://127.0.0.1*' },
  { urlPattern: 'http://localhost*' },
];

/** Pages from files have no origin of their own, and servers answer scripts of a foreign one only with this header. */
function openAnswer(session: CDPSession, paused: Protocol.Fetch.RequestPausedEvent): void {
  const { requestId, responseStatusCode: responseCode, responseHeaders = [] } = paused;
  const others = responseHeaders.filter(({ name }) => name.toLowerCase() !== 'access-control-allow-origin');
  const headers = [...others, { name: 'Access-Control-Allow-Origin', value: '*' }];
  session
    .send('Fetch.continueResponse', { requestId, responseCode, responseHeaders: headers })
    .catch(() => undefined);
}

/**
 * A frame without an origin shows what comes from outside, under a policy that allows no network. Peer connections are
 * the one way out that no policy names. It runs before the first script of every document that has an address.
 */
const CLOSE_PEER_CONNECTIONS = `if (origin === 'null' && self !== top) {
  delete globalThis.RTCPeerConnection;
  delete globalThis.webkitRTCPeerConnection;
}`;

const PAST_ATTEMPTS = 50;
const PAST_RETRY_MS = 10;

const EDITING_LETTERS = { undo: 'z', redo: 'z', cut: 'x', copy: 'c', paste: 'v', selectAll: 'a' };
type EditingCommand = keyof typeof EDITING_LETTERS;
const [CONTROL, META, SHIFT] = [2, 4, 8];

function originOf(url: string): string {
  return url.startsWith('file:') ? 'file://' : new URL(url).origin;
}

function withoutFragment(url: string): string {
  return url.split('#', 1)[0] ?? '';
}

/** The form in which an address is kept among the page's own: its whole server, or one file. */
function ownAddressOf(url: string): string | undefined {
  if (!URL.canParse(url)) return undefined;
  const { protocol, origin } = new URL(url);
  if (protocol === 'http:' || protocol === 'https:') return `${origin}/`;
  return protocol === 'file:' ? url.split(/[?#]/, 1)[0] : undefined;
}

/** One page of the browser, from before its first script to its end. */
export class DriverPage implements PagePort {
  readonly id: number;
  readonly loaded = new Emitter<[]>();
  readonly newWindowRequested = new Emitter<[url: string]>();
  readonly navigationRequested = new Emitter<[CancellableEvent, FrameNavigation]>();
  readonly frameNavigationRequested = new Emitter<[FrameNavigationEvent, FrameNavigation]>();
  readonly navigationStarted = new Emitter<[PageNavigation]>();
  readonly processGone = new Emitter<[reason: string]>();
  readonly destroyed = new Emitter<[]>();
  readonly consoleLine = new Emitter<[ConsoleLine]>();
  /** The window system wants to close the page's window. */
  readonly closeAsked = new Emitter<[CancellableEvent]>();
  /** One of the browser's own keys wants to load the page anew. */
  readonly reloadAsked = new Emitter<[CancellableEvent, ReloadOptions]>();

  /** Completes when the page can be driven, and fails when it could not be opened. */
  attached: Promise<CDPSession>;
  readonly watcher = new PageWatcher();
  targetId = '';
  private browser: BrowserProcess | undefined;
  private frames = new PageFrames();
  private readonly link: PageLink;
  private readonly ownAddresses = new Set<string>();
  private bridgedAddressCount = 0;
  private pageScript: string | undefined;
  /** The address to which the host itself is taking the page now. */
  private hostNavigation: string | undefined;
  /** Whether the way back leads to what the window showed before the host opened this page. */
  private hasForeignPast = false;
  private document = new MainDocument();
  /** The address that the host has opened last. */
  private openedUrl = '';
  private scale = 1;
  private developerToolsId: string | undefined;
  private isGone = false;
  private stopListening = () => {};

  constructor(private readonly options: DriverPageOptions) {
    this.id = options.id;
    this.link = new PageLink({
      bridge: options.bridge,
      byteServer: options.byteServer,
      // Only the document of the main frame has a way to the host.
      createEvent: () => ({ page: this, frame: { url: this.url, isTopFrame: true } }),
      getOrigin: () => originOf(this.url),
      onNewWindow: (url) => this.newWindowRequested.emit(url),
      onMediaRequest: (types) => options.session.admitMedia(this, originOf(this.url), types),
    });
    this.watcher.newWindowRequested.subscribe((url) => this.newWindowRequested.emit(url));
    this.watcher.navigationRefused.subscribe((url) =>
      this.navigationRequested.emit(new PreventableEvent(), { url, frameUrl: this.url, isMainFrame: true }),
    );
    this.attached = this.openOrEnd();
  }

  get url(): string {
    return this.frames.mainUrl;
  }

  get isDestroyed(): boolean {
    return this.isGone;
  }

  async loadUrl(url: string): Promise<void> {
    // At once, so that a page that is still being opened knows it in time.
    const own = ownAddressOf(url);
    if (own) this.ownAddresses.add(own);
    this.openedUrl = url;
    const session = await this.attached;
    await this.giveBridge(session);
    this.hostNavigation = withoutFragment(new URL(url).href);
    this.hasForeignPast = true;
    const { errorText, loaderId } = await session.send('Page.navigate', { url }).finally(() => {
      this.hostNavigation = undefined;
    });
    if (errorText) throw new Error(`${errorText} (${url})`);
    if (loaderId) await this.document.waitFor(loaderId, url);
  }

  async loadFile(
    path: string,
    address: { query?: Record<string, string>; fragment?: string } = {},
  ): Promise<void> {
    const url = pathToFileURL(path);
    url.search = new URLSearchParams(address.query).toString();
    url.hash = address.fragment ?? '';
    await this.loadUrl(url.href);
  }

  reload(options?: { ignoreCache: boolean }): void {
    this.hostNavigation = withoutFragment(this.url);
    this.order((session) => session.send('Page.reload', { ignoreCache: options?.ignoreCache ?? false }));
  }

  send(channel: string, value: unknown): void {
    if (!this.isGone) this.link.push(channel, value);
  }

  whenTaken(): Promise<void> {
    return this.link.whenTaken();
  }

  async runScript(source: string): Promise<unknown> {
    const session = await this.attached;
    const { result, exceptionDetails } = await session.send('Runtime.evaluate', {
      expression: source,
      awaitPromise: true,
      returnByValue: true,
      userGesture: true,
    });
    if (exceptionDetails) {
      const { exception, text } = exceptionDetails;
      throw new Error(exception?.description ?? text);
    }
    return result.value;
  }

  stopScripts(): void {
    this.order((session) =>
      Promise.all([
        session.send('Runtime.terminateExecution'),
        // Without a running script, the next one would be ended in its place.
        session.send('Runtime.evaluate', { expression: '0' }),
      ]),
    );
  }

  repaint(): void {
    // A set background makes the browser draw everything that lies on it.
    this.order((session) => this.setBackground(session));
  }

  /** Enlarges the picture of the page. Input methods and dropped files take the page for smaller then. */
  setScale(scale: number): void {
    if (scale === this.scale) return;
    this.scale = scale;
    this.order((session) =>
      session.send('Emulation.setDeviceMetricsOverride', {
        // The size of the window, in the page's enlarged pixels.
        width: 0,
        height: 0,
        deviceScaleFactor: 0,
        scale,
        mobile: false,
        dontSetVisibleSize: true,
      }),
    );
  }

  /** Does in the focused field what the user's keys for it would do. */
  edit(command: EditingCommand): void {
    const modifiers = process.platform === 'darwin' ? META : CONTROL;
    const letter = EDITING_LETTERS[command];
    const key = {
      key: letter,
      code: `Key${letter.toUpperCase()}`,
      windowsVirtualKeyCode: letter.toUpperCase().charCodeAt(0),
      modifiers: command === 'redo' ? modifiers + SHIFT : modifiers,
    };
    this.order(async (session) => {
      await session.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...key, commands: [command] });
      await session.send('Input.dispatchKeyEvent', { type: 'keyUp', ...key });
    });
  }

  areDeveloperToolsOpen(): boolean {
    return this.developerToolsId !== undefined;
  }

  openDeveloperTools(): void {
    this.order(async () => {
      const answer = await this.browser?.root.send('Target.openDevTools', { targetId: this.targetId });
      this.developerToolsId = answer?.targetId;
    });
  }

  closeDeveloperTools(): void {
    const targetId = this.developerToolsId;
    this.developerToolsId = undefined;
    this.order(async () => {
      if (targetId) await this.browser?.root.send('Target.closeTarget', { targetId });
    });
  }

  get canRestoreWindow(): boolean {
    return this.browser?.canRestoreWindows ?? true;
  }

  /** The page goes on in a new window, with what it has shown: its own one can't be restored, or its browser is gone. */
  reopen(): void {
    if (this.isGone) return;
    const { browser, targetId, attached } = this;
    attached.then((session) => session.detach()).catch(() => undefined);
    const url = this.url && !this.browser?.isStartPage(this.url) ? this.url : this.openedUrl;
    this.stopListening();
    this.link.close();
    this.document.end();
    this.document = new MainDocument();
    this.frames = new PageFrames();
    this.watcher.disconnectAll();
    this.bridgedAddressCount = 0;
    this.pageScript = undefined;
    this.developerToolsId = undefined;
    this.scale = 1;
    this.attached = this.openOrEnd();
    // Not before the new one is there, because the browser ends with its last window.
    this.attached.then(() => browser?.root.send('Target.closeTarget', { targetId })).catch(() => undefined);
    if (url) this.loadUrl(url).catch(() => undefined);
  }

  /** Called when the browser has let go of the page. */
  end(): void {
    if (this.isGone) return;
    this.isGone = true;
    this.link.close();
    this.document.end();
    this.stopListening();
    this.destroyed.emit();
  }

  /** Does something with the page once it is there. A page that goes away meanwhile needs it no more. */
  private order(act: (session: CDPSession) => Promise<unknown>): void {
    this.attached.then((session) => (this.isGone ? undefined : act(session))).catch(() => undefined);
  }

  private openOrEnd(): Promise<CDPSession> {
    const attached = this.open();
    attached.catch(() => {
      if (this.attached === attached) this.end();
    });
    return attached;
  }

  private async open(): Promise<CDPSession> {
    const browser = await this.options.getBrowser();
    const page = await browser.openPage();
    this.browser = browser;
    this.stopListening = removeAll([
      browser.targetEnded.subscribe((targetId) => {
        if (targetId === page.targetId) this.end();
        if (targetId === this.developerToolsId) this.developerToolsId = undefined;
      }),
      browser.downloadEnded.subscribe((frameId, notice) => {
        if (this.frames.urlOf(frameId) !== undefined) this.send(pushesBridge.onDownloadEnded.channel, notice);
      }),
    ]);
    return this.attach(page);
  }

  private async attach({ session, targetId }: BrowserPage): Promise<CDPSession> {
    this.targetId = targetId;
    this.frames.mainFrameId = targetId;
    this.frames.watch(session);
    this.listenToMainFrame(session);
    this.link.connect(session, targetId);
    await Promise.all([
      session.send('Page.setLifecycleEventsEnabled', { enabled: true }),
      session.send('Log.enable'),
      session.send('Runtime.addBinding', { name: this.link.bindingName }),
      this.setBackground(session),
      this.adopt(session),
      this.giveBridge(session),
      // For the place of each error that is made, the browser would read the interface's scripts a second time while
      // the first ones run.
      session.send('Runtime.setMaxCallStackSizeToCapture', { size: 0 }),
    ]);
    return session;
  }

  /** Follows the frames of one of the page's processes and lets them run. */
  private async adopt(session: CDPSession): Promise<void> {
    const { mainFrameId } = this.frames;
    watchConsole(session, (line) => this.consoleLine.emit(line));
    session.on('Page.navigatedWithinDocument', ({ frameId, url }) => {
      this.navigationStarted.emit({ url, isMainFrame: frameId === mainFrameId, isSameDocument: true });
    });
    session.on('Page.frameNavigated', ({ frame }) => {
      const url = frame.unreachableUrl ?? frame.url;
      if (this.browser?.isStartPage(url)) return;
      this.navigationStarted.emit({ url, isMainFrame: frame.id === mainFrameId, isSameDocument: false });
    });
    session.on('Fetch.requestPaused', (request) => this.decide(session, request));
    session.on('Target.attachedToTarget', ({ sessionId }) => {
      const frame = session.connection()?.session(sessionId);
      if (!frame) return;
      this.frames.watch(frame);
      this.adopt(frame).catch(() => undefined);
    });
    session.on('Target.detachedFromTarget', ({ sessionId }) => this.watcher.disconnect(sessionId));
    await Promise.all([
      session.send('Page.enable'),
      session.send('Runtime.enable'),
      session.send('Fetch.enable', { patterns: PAUSED_REQUESTS }),
      this.watcher.connect(session),
      session.send('Page.addScriptToEvaluateOnNewDocument', { source: CLOSE_PEER_CONNECTIONS }),
      session.send('Target.setAutoAttach', {
        autoAttach: true,
        waitForDebuggerOnStart: true,
        flatten: true,
        filter: [{ type: 'iframe' }],
      }),
      session.send('Runtime.runIfWaitingForDebugger'),
    ]);
  }

  private listenToMainFrame(session: CDPSession): void {
    this.document.watch(session, this.frames.mainFrameId);
    this.document.shown.subscribe(({ url }) => {
      this.hostNavigation = undefined;
      if (this.hasForeignPast && !this.browser?.isStartPage(url)) {
        this.hasForeignPast = false;
        void this.forgetPast(session);
      }
      if (this.ownAddresses.has(ownAddressOf(url) ?? ''))
        this.options.session.admitPage(this, originOf(url)).catch(() => undefined);
    });
    this.document.loaded.subscribe(() => {
      if (this.browser?.isStartPage(this.url)) return;
      this.guardWindow(session);
      this.browser?.learnWindowSystem().catch(() => undefined);
      // From now on the log says where a line comes from.
      session.send('Runtime.setMaxCallStackSizeToCapture', { size: 1 }).catch(() => undefined);
      this.loaded.emit();
    });
    session.on('Page.javascriptDialogOpening', ({ type }) => this.answerDialog(session, type));
    session.on('Inspector.targetCrashed', () => this.processGone.emit('crashed'));
  }

  /** Makes the browser ask before it closes the window; it does so only for pages that somebody has used. */
  private guardWindow(session: CDPSession): void {
    const expression = "addEventListener('beforeunload', (event) => event.preventDefault())";
    session.send('Runtime.evaluate', { expression, userGesture: true }).catch(() => undefined);
  }

  private answerDialog(session: CDPSession, type: Protocol.Page.DialogType): void {
    let accept = false;
    if (type === 'beforeunload') {
      const event = new PreventableEvent();
      const { foreignReload, isLeaving } = this.document;
      if (this.hostNavigation === undefined && !this.browser?.isClosing) {
        if (foreignReload) this.reloadAsked.emit(event, foreignReload);
        else if (!isLeaving && process.platform === 'darwin') {
          void this.closeUnlessUnsaved(session);
          return;
        } else if (!isLeaving) this.closeAsked.emit(event);
      }
      accept = !event.isPrevented;
      if (!accept) this.document.stay();
    } else if (!this.options.isWindowless) {
      return;
    }
    session.send('Page.handleJavaScriptDialog', { accept }).catch(() => undefined);
  }

  /**
   * A Mac closes the windows in the same way before it shuts down, and gives up when one stays. So only unsaved work
   * keeps it, about which the browser then asks the user.
   */
  private async closeUnlessUnsaved(session: CDPSession): Promise<void> {
    const { holdsUnsavedWork, isWindowless } = this.options;
    const isUnsaved = this.watcher.isPageUnsaved || (await holdsUnsavedWork?.());
    if (isUnsaved && !isWindowless) return;
    session.send('Page.handleJavaScriptDialog', { accept: !isUnsaved }).catch(() => undefined);
  }

  /** Lets a request of the page go on or, for a navigation that a listener prevents, ends it. */
  private decide(session: CDPSession, paused: Protocol.Fetch.RequestPausedEvent): void {
    const { requestId, frameId, responseStatusCode } = paused;
    if (responseStatusCode !== undefined) {
      openAnswer(session, paused);
      return;
    }
    let goOn: (() => Promise<void>) | undefined;
    try {
      goOn = this.admit(session, paused);
    } finally {
      // Also when a listener fails, because a request without an answer would wait for ever.
      if (!goOn && frameId === this.frames.mainFrameId) this.document.stay();
      const answer = goOn?.() ?? session.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
      answer.catch(() => undefined);
    }
  }

  /** How a request goes on; nothing when it may not. */
  private admit(
    session: CDPSession,
    paused: Protocol.Fetch.RequestPausedEvent,
  ): (() => Promise<void>) | undefined {
    const { requestId, request, resourceType, frameId } = paused;
    if (resourceType === 'Document') {
      const { isPrevented, filePath } = this.askForNavigation(paused);
      if (isPrevented) return undefined;
      if (filePath) {
        const page = {
          responseCode: 200,
          responseHeaders: [{ name: 'Content-Type', value: 'text/html; charset=utf-8' }],
          body: readFileSync(filePath, 'base64'),
        };
        return () => session.send('Fetch.fulfillRequest', { requestId, ...page });
      }
    }
    const headers = this.options.session.ruleHeaders(request);
    return () =>
      session.send('Fetch.continueRequest', {
        requestId,
        headers: headers && Object.entries(headers).map(([name, value]) => ({ name, value })),
        // The interface's scripts may read answers that the host vouches for.
        interceptResponse:
          headers !== undefined &&
          /^(?:XHR|Fetch)$/.test(resourceType) &&
          frameId === this.frames.mainFrameId,
      });
  }

  private askForNavigation({ frameId, request }: Protocol.Fetch.RequestPausedEvent): FrameNavigationEvent {
    const event = new FrameNavigationEvent();
    const isMainFrame = frameId === this.frames.mainFrameId;
    if (isMainFrame && this.hostNavigation === request.url) return event;
    const navigation: FrameNavigation = {
      url: request.url + (request.urlFragment ?? ''),
      frameUrl: this.frames.urlOf(frameId) ?? '',
      isMainFrame,
    };
    if (isMainFrame) this.navigationRequested.emit(event, navigation);
    if (!event.isPrevented) this.frameNavigationRequested.emit(event, navigation);
    return event;
  }

  /**
   * Nobody is asked about a way back, and it would end in the browser's first page or in an older interface. It has to
   * be gone before the page's scripts offer it. For a moment the browser may still hold the page for the next one.
   */
  private async forgetPast(session: CDPSession): Promise<void> {
    for (let attempts = PAST_ATTEMPTS; attempts > 0; attempts -= 1) {
      try {
        await session.send('Page.resetNavigationHistory');
        return;
      } catch {
        await wait(PAST_RETRY_MS, undefined, { ref: false });
      }
    }
  }

  private setBackground(session: CDPSession): Promise<void> {
    const [r = 0, g = 0, b = 0] = (this.options.backgroundColor.match(/[0-9a-f]{2}/gi) ?? []).map((digits) =>
      Number.parseInt(digits, 16),
    );
    return session.send('Emulation.setDefaultBackgroundColorOverride', { color: { r, g, b } });
  }

  /** Gives documents at the page's own addresses a bridge. Completes when the browser will surely do so. */
  private async giveBridge(session: CDPSession): Promise<void> {
    const addresses = [...this.ownAddresses];
    if (addresses.length === this.bridgedAddressCount) return;
    this.bridgedAddressCount = addresses.length;
    const bridgeScript = readFileSync(this.options.bridgeScriptPath, 'utf8');
    const source = this.link.buildScript(addresses, bridgeScript);
    const { identifier } = await session.send('Page.addScriptToEvaluateOnNewDocument', { source });
    if (this.pageScript)
      await session.send('Page.removeScriptToEvaluateOnNewDocument', { identifier: this.pageScript });
    this.pageScript = identifier;
  }
}
