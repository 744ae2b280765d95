/*
 * Drives one browser page over a DevTools session, from the moment the browser hands it over until
 * it is gone. Attaching subscribes to the session's events first, then switches on what the page
 * needs and lets it run. Frame events keep a table of addresses, from which the page's own
 * address, the sender of bridge messages and the origin of a navigation are read. Document
 * requests are held until listeners have had their say, except those for an address the host
 * itself is loading. Public methods that need the session wait for the attachment, so they may be
 * called before it completes.
 */
import { randomBytes } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { pathToFileURL } from 'node:url';
import type { CDPSession, Protocol } from 'puppeteer-core';
import type { BridgeEvent } from '../bridge_port';
import type { ConsoleLine, FrameNavigation, PageNavigation, PagePort } from '../page_port';
import { type CancellableEvent, Emitter, PreventableEvent } from '../signal';
import type { Bridge } from './bridge';
import type { NewPage } from './browser_process';
import type { ByteRoad } from './byte_road';
import { PageLink } from './page_link';

export interface DriverPageOptions {
  id: number;
  bridge: Bridge;
  byteRoad: ByteRoad;
  bridgeScriptPath: string;
  opening: Promise<NewPage>;
}

interface FrameRecord {
  url: string;
  parentId: string | undefined;
}

/**
 * For example, "page.html#top" becomes "page.html"; an address without a fragment stays as it is.
 */
function withoutFragment(url: string): string {
  return url.split('#', 1)[0] ?? '';
}

/** One page of the browser, from before its first script to its end. */
export class DriverPage implements PagePort {
  readonly id: number;
  readonly loaded = new Emitter<[]>();
  readonly newWindowRequested = new Emitter<[url: string]>();
  readonly navigationRequested = new Emitter<[CancellableEvent, FrameNavigation]>();
  readonly frameNavigationRequested = new Emitter<[CancellableEvent, FrameNavigation]>();
  readonly navigationStarted = new Emitter<[PageNavigation]>();
  readonly processGone = new Emitter<[reason: string]>();
  readonly destroyed = new Emitter<[]>();
  readonly consoleLine = new Emitter<[ConsoleLine]>();

  /** Completes when the page can be driven, and fails when it could not be opened. */
  readonly attached: Promise<CDPSession>;
  /**
   * Empty until the page is attached, so url answers an empty string before that.
   */
  private mainFrameId = '';
  private readonly frames = new Map<string, FrameRecord>();
  private readonly link: PageLink;
  /**
   * Origins and files whose documents get the bridge. Entries stay for the life of the page,
   * because each new script has to cover the earlier ones too.
   */
  private readonly ownAddresses = new Set<string>();
  /**
   * Identifier of the bridge script now registered with the browser, needed to remove it once a
   * wider one has taken its place.
   */
  private pageScript: string | undefined;
  /** The address to which the host itself is taking the page now. */
  private hostNavigation: string | undefined;
  private isGone = false;

  constructor(private readonly options: DriverPageOptions) {
    this.id = options.id;
    this.link = new PageLink({
      bindingName: `bridge_${randomBytes(16).toString('hex')}`,
      bridge: options.bridge,
      byteRoad: options.byteRoad,
      createEvent: (frameId) => this.createBridgeEvent(frameId),
      getOrigin: () => this.getOrigin(),
    });
    this.attached = options.opening.then((page) => this.attach(page));
    // A failed opening ends the page, so destroyed is emitted for it as well. Handling the failure
    // here also keeps it from counting as an unhandled rejection, while callers that await
    // attached still receive it.
    this.attached.catch(() => this.end());
  }

  get url(): string {
    return this.frames.get(this.mainFrameId)?.url ?? '';
  }

  get isDestroyed(): boolean {
    return this.isGone;
  }

  async loadUrl(url: string): Promise<void> {
    const session = await this.attached;
    // Has to be finished before the navigation, since a script registered this way runs only in
    // documents created afterwards.
    await this.allowBridgeAt(session, url);
    // Listens before navigating, because the load event may arrive before the answer that names
    // its loader.
    const finished = this.waitForLoad(session);
    // Kept without the fragment, because a paused request carries its fragment in a separate field
    // and the two are compared for equality.
    this.hostNavigation = withoutFragment(url);
    try {
      const { errorText, loaderId } = await session.send('Page.navigate', { url });
      if (errorText) throw new Error(`${errorText} (${url})`);
      // A navigation within the same document has no loader and fires no load event, so waiting
      // for one would not end.
      if (loaderId) await finished.of(loaderId);
    } finally {
      // Runs after a failure too: otherwise the listener would stay on the session, and a later
      // navigation by the page to this address would bypass the listeners.
      finished.stop();
      this.hostNavigation = undefined;
    }
  }

  async loadFile(
    path: string,
    address: { query?: Record<string, string>; fragment?: string } = {},
  ): Promise<void> {
    // Characters such as "#" in the path are escaped here, so they can't be mistaken for the start
    // of a query or fragment. With the query a=1 and the fragment x, "index.html" ends up as
    // "index.html?a=1#x".
    const url = pathToFileURL(path);
    url.search = new URLSearchParams(address.query).toString();
    url.hash = address.fragment ?? '';
    await this.loadUrl(url.href);
  }

  reload(options?: { ignoreCache: boolean }): void {
    this.hostNavigation = withoutFragment(this.url);
    this.command('Page.reload', { ignoreCache: options?.ignoreCache ?? false });
  }

  send(channel: string, value: unknown): void {
    if (!this.isGone) this.link.push(channel, value);
  }

  async runScript(source: string): Promise<unknown> {
    const session = await this.attached;
    // A promise is awaited and its outcome returned as a plain copy, not as a reference into the
    // page. The script counts as started by the user, which some browser features require.
    const { result, exceptionDetails } = await session.send('Runtime.evaluate', {
      expression: source,
      awaitPromise: true,
      returnByValue: true,
      userGesture: true,
    });
    if (exceptionDetails) {
      const { exception, text } = exceptionDetails;
      // Thrown Error objects have a description with their stack; a thrown plain value such as a
      // string may have none, and then the general text is used.
      throw new Error(exception?.description ?? text);
    }
    return result.value;
  }

  repaint(): void {}

  getZoom(): number {
    return 1;
  }

  setZoom(_factor: number): void {}

  areDeveloperToolsOpen(): boolean {
    return false;
  }

  openDeveloperTools(): void {}

  closeDeveloperTools(): void {}

  /** Called once, when the browser has let go of the page. */
  end(): void {
    if (this.isGone) return;
    // Set before the link closes and listeners hear of the end, so they already see isDestroyed as
    // true and a send from them is dropped.
    this.isGone = true;
    this.link.close();
    this.destroyed.emit();
  }

  private command<Method extends 'Page.reload'>(
    method: Method,
    parameters: Protocol.Page.ReloadRequest,
  ): void {
    // The caller gets no promise, so a failure, such as a page that is already gone, is dropped
    // here.
    this.attached.then((session) => session.send(method, parameters)).catch(() => undefined);
  }

  private async attach({ session, targetId }: NewPage): Promise<CDPSession> {
    // The target of a page and its main frame share one identifier in Chromium, so the main frame
    // is known before any frame event arrives.
    this.mainFrameId = targetId;
    this.frames.set(targetId, { url: '', parentId: undefined });
    // Comes before the commands below, as enabling a domain can bring events at once.
    this.listen(session);
    this.link.connect(session, targetId);
    // Sent in this order without waiting in between. The last command releases the paused page, so
    // the binding and the request filter are asked for before its first script can run. The filter
    // covers documents, including those of child frames; images, scripts and other requests pass
    // without a pause.
    const steps = [
      session.send('Page.enable'),
      session.send('Page.setLifecycleEventsEnabled', { enabled: true }),
      session.send('Runtime.enable'),
      session.send('Runtime.addBinding', { name: this.link.bindingName }),
      session.send('Fetch.enable', { patterns: [{ urlPattern: '*', resourceType: 'Document' }] }),
      session.send('Runtime.runIfWaitingForDebugger'),
    ];
    await Promise.all(steps);
    return session;
  }

  private listen(session: CDPSession): void {
    session.on('Page.frameAttached', ({ frameId, parentFrameId }) => {
      this.frames.set(frameId, { url: '', parentId: parentFrameId });
    });
    session.on('Page.frameNavigated', ({ frame }) => {
      // The protocol reports the fragment apart from the address, with its "#", so joining both
      // gives the full address.
      this.frames.set(frame.id, { url: frame.url + (frame.urlFragment ?? ''), parentId: frame.parentId });
    });
    session.on('Page.navigatedWithinDocument', ({ frameId, url }) => {
      const frame = this.frames.get(frameId);
      if (frame) frame.url = url;
    });
    session.on('Page.frameDetached', ({ frameId, reason }) => {
      // The other reason, a swap, means that the frame moves to another process and lives on, so
      // its record has to stay.
      if (reason === 'remove') this.frames.delete(frameId);
    });
    // Reports navigations of every frame and can't stop them; preventing happens where the request
    // is paused.
    session.on('Page.frameStartedNavigating', ({ frameId, url, navigationType }) => {
      this.navigationStarted.emit({
        url,
        isMainFrame: frameId === this.mainFrameId,
        isSameDocument: navigationType === 'sameDocument' || navigationType === 'historySameDocument',
      });
    });
    session.on('Page.loadEventFired', () => this.loaded.emit());
    session.on('Page.windowOpen', ({ url }) => this.newWindowRequested.emit(url));
    session.on('Inspector.targetCrashed', () => this.processGone.emit('crashed'));
    session.on('Fetch.requestPaused', (request) => this.decide(session, request));
  }

  /** Lets a request of the page go on or, for a navigation that a listener prevents, ends it. */
  private decide(session: CDPSession, request: Protocol.Fetch.RequestPausedEvent): void {
    // Each paused request needs exactly one answer, or it would hang. The listeners' verdict is
    // therefore turned into either a continue or an abort.
    const isAllowed = this.allowsNavigation(request);
    const answer = isAllowed
      ? session.send('Fetch.continueRequest', { requestId: request.requestId })
      : session.send('Fetch.failRequest', { requestId: request.requestId, errorReason: 'Aborted' });
    answer.catch(() => undefined);
  }

  /**
   * For the main frame navigationRequested is asked first, and frameNavigationRequested only if
   * nobody has prevented it; a child frame goes straight to the second. Listeners must prevent
   * synchronously, because the verdict is read as soon as the emitting returns.
   */
  private allowsNavigation({ frameId, request }: Protocol.Fetch.RequestPausedEvent): boolean {
    const isMainFrame = frameId === this.mainFrameId;
    const url = request.url + (request.urlFragment ?? '');
    // Only the main frame gets this pass: a child frame that heads for the same address is still
    // put to the listeners.
    if (isMainFrame && this.hostNavigation === request.url) return true;
    // frameUrl is where the frame is now, url where it wants to go. A frame without a record
    // counts as having an empty address.
    const navigation = { url, frameUrl: this.frames.get(frameId)?.url ?? '', isMainFrame };
    const event = new PreventableEvent();
    if (isMainFrame) this.navigationRequested.emit(event, navigation);
    if (!event.isPrevented) this.frameNavigationRequested.emit(event, navigation);
    return !event.isPrevented;
  }

  private createBridgeEvent(frameId: string | undefined): BridgeEvent {
    // A message may name no frame, or one that has since been removed; the event then carries an
    // undefined frame, and receivers have to allow for that.
    const frame = frameId === undefined ? undefined : this.frames.get(frameId);
    return {
      page: this,
      frame: frame && { url: frame.url, isTopFrame: frameId === this.mainFrameId },
    };
  }

  private getOrigin(): string {
    // The URL standard gives file addresses the opaque origin "null", so they get a fixed text
    // instead. Other addresses must be parseable, or the constructor throws.
    return this.url.startsWith('file:') ? 'file://' : new URL(this.url).origin;
  }

  /** Gives documents at the address a bridge. Completes when the browser will surely do so. */
  private async allowBridgeAt(session: CDPSession, url: string): Promise<void> {
    const { protocol, origin } = new URL(url);
    const isServer = protocol === 'http:' || protocol === 'https:';
    if (!isServer && protocol !== 'file:') return;
    // A server is admitted with its whole origin, a file only by itself: "index.html?x=1#y" is
    // noted as "index.html", so another query needs no new script.
    const own = isServer ? `${origin}/` : (url.split(/[?#]/, 1)[0] ?? '');
    if (this.ownAddresses.has(own)) return;
    this.ownAddresses.add(own);
    const source = this.link.buildScript(
      [...this.ownAddresses],
      readFileSync(this.options.bridgeScriptPath, 'utf8'),
    );
    // The wider script is registered before the old one is removed, so a document created in
    // between still finds a bridge.
    const { identifier } = await session.send('Page.addScriptToEvaluateOnNewDocument', { source });
    if (this.pageScript)
      await session.send('Page.removeScriptToEvaluateOnNewDocument', { identifier: this.pageScript });
    this.pageScript = identifier;
  }

  private waitForLoad(session: CDPSession): { of(loaderId: string): Promise<void>; stop(): void } {
    // Collects every loader that finishes from now on, since the caller learns only later which
    // one is its own.
    const loadedIds = new Set<string>();
    let check = () => {};
    // Depends on the lifecycle events switched on while attaching. They come from all frames,
    // which is why loads are told apart by loader.
    const onEvent = (event: Protocol.Page.LifecycleEventEvent) => {
      if (event.name !== 'load') return;
      loadedIds.add(event.loaderId);
      check();
    };
    session.on('Page.lifecycleEvent', onEvent);
    return {
      of: (loaderId) =>
        new Promise((resolve) => {
          check = () => loadedIds.has(loaderId) && resolve();
          // Covers a load that finished before the caller asked: its loader is already in the set,
          // and the promise resolves at once.
          check();
        }),
      stop: () => session.off('Page.lifecycleEvent', onEvent),
    };
  }
}
