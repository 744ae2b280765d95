import { setTimeout as wait } from 'node:timers/promises';
import type { CDPSession, Protocol } from 'puppeteer-core';
import type { BrowserViewDisplay } from '../../../shared/api/browser_view';
import { Emitter } from '../../signal';
import type { BrowserPage, LaunchedBrowser } from '../browser/launched_browser';
import { OTHER_PROGRAM } from '../browser/profile_settings';
import { EMPTY_PAGE } from './page_limits';

/** Displays lie side by side, so that each has room for whole windows. */
const DISPLAY_DISTANCE = 20_000;
/** A page that has not ended by then has missed the order, or its scripts never pause. */
const ENDING_MS = 300;
/** Something must be watched from the start, or pages that are open by then would never be. */
const NO_ADDRESS = 'http://nowhere.invalid/';

/** A page may open a window first and send it to its address later: by then, or never. */
const ADDRESS_LIMIT_MS = 30_000;

/** A window that a page has opened. It waits with its first requests for whoever shows it. */
export interface OpenedWindow extends BrowserPage {
  /** Where it is going to, or where it is. */
  url: string;
  /** It shows something that came from no server. */
  isFilled: boolean;
  /** From now on whoever shows it answers them. */
  takeRequests(): Protocol.Fetch.RequestPausedEvent[];
}

const HAS_CONTENT = `new Promise((resolve) => {
  const look = () => (document.body ?? document.rootElement)?.hasChildNodes() && resolve();
  new MutationObserver(look).observe(document, { childList: true, subtree: true });
  look();
})`;

/** Completes when the page's document shows something; fails when another one takes its place. */
async function awaitContent({ session, targetId }: BrowserPage): Promise<void> {
  const world = { frameId: targetId, worldName: 'opened' };
  const { executionContextId: contextId } = await session.send('Page.createIsolatedWorld', world);
  await session.send('Runtime.evaluate', { expression: HAS_CONTENT, contextId, awaitPromise: true });
}

/** The browser behind the views of one partition: its pages, and the displays on which they believe to be. */
export class ViewBrowser {
  readonly targetEnded = new Emitter<[targetId: string]>();
  /** A page has been closed for which neither the host nor another page had asked. */
  readonly strangerClosed = new Emitter<[url: string]>();
  /**
   * A page has opened a window for this address of the web, or has filled one itself. It ends unless a listener takes it.
   * A unique one knows its opener, or was sent something, so that no other page with the address would do. For a bound
   * one no other browser would do either.
   */
  readonly windowRequested = new Emitter<
    [openerFrameId: string, url: string, take: () => OpenedWindow, isUnique: boolean, isBound: boolean]
  >();
  /** By window. One that a page has opened lies in the window of that page, where only one of them draws. */
  readonly frontPages = new Map<number, string>();
  /** Pages that have appeared and that nobody has claimed yet. */
  private readonly unclaimedPages = new Map<string, { session: CDPSession; url: string }>();
  /** Pages for which nobody has asked, also when they are closed: a request may still be told of then. */
  private readonly strangerIds = new Set<string>();
  /** By the pages that others have opened. */
  private readonly openerFrames = new Map<string, string>();
  private openings = 0;
  private spareWindow: Promise<unknown> | undefined;
  private readonly displays = new Map<string, Promise<number>>();
  private protectedPorts: ReadonlySet<string> = new Set();

  constructor(readonly browser: LaunchedBrowser) {}

  get root(): CDPSession {
    return this.browser.root;
  }

  /** The frame that has opened the page. */
  findOpener(targetId: string): string | undefined {
    return this.openerFrames.get(targetId);
  }

  async watchPages(): Promise<void> {
    const { root } = this;
    root.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => this.admit(sessionId, targetInfo));
    root.on('Target.targetDestroyed', ({ targetId }) => {
      this.openerFrames.delete(targetId);
      this.targetEnded.emit(targetId);
    });
    root.on('Fetch.requestPaused', (request) => this.refuse(request));
    await root.send('Target.setDiscoverTargets', { discover: true });
    await root.send('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      filter: [{ type: 'page' }],
    });
  }

  /** Refuses whatever any page or worker asks of these ports, under any name. */
  async protectPorts(ports: Iterable<number>): Promise<void> {
    this.protectedPorts = new Set([...ports].map(String));
    const addresses = [...this.protectedPorts].map((port) => `*:${port}/*`);
    const patterns: Protocol.Fetch.RequestPattern[] = [NO_ADDRESS, ...addresses].map((urlPattern) => ({
      urlPattern,
    }));
    // The system brings addresses there that are for another browser, and some work only once.
    if (process.platform === 'darwin') patterns.push({ urlPattern: 'http*', resourceType: 'Document' });
    await this.root.send('Fetch.enable', { patterns });
  }

  /**
   * For whoever is about to close a page: with its last window the browser would forget who is logged in, so an empty
   * one stays from then on.
   */
  async keepWindow(): Promise<void> {
    this.spareWindow ??= this.openPage()
      .then(({ session }) => session.send('Runtime.runIfWaitingForDebugger'))
      .catch(() => undefined);
    await this.spareWindow;
  }

  /** Completes when the page has ended. One that is just about to show a document misses the order. */
  async closePage({ session, targetId }: BrowserPage): Promise<void> {
    let stop = () => {};
    const ended = new Promise<boolean>((resolve) => {
      stop = this.targetEnded.subscribe((id) => id === targetId && resolve(true));
    });
    const endsSoon = () => Promise.race([ended, wait(ENDING_MS, false, { ref: false })]);
    for (;;) {
      const order = this.root.send('Target.closeTarget', { targetId }).then(endsSoon, () => true);
      if (await Promise.race([order, endsSoon()])) break;
      // Other pages may share its process, so it has to be one that holds them all up.
      const answer = session.send('Runtime.evaluate', { expression: '1' }).then(
        () => true,
        () => true,
      );
      const isAnswering = await Promise.race([answer, endsSoon()]);
      if (!isAnswering) session.send('Page.crash').catch(() => undefined);
    }
    stop();
  }

  /** Opens an empty page in a window that nobody sees. */
  async openPage(): Promise<BrowserPage> {
    this.openings += 1;
    try {
      const request = { url: EMPTY_PAGE, newWindow: true };
      const { targetId } = await this.root.send('Target.createTarget', request);
      const session = this.unclaimedPages.get(targetId)?.session;
      this.unclaimedPages.delete(targetId);
      if (!session) throw new Error('The browser closed its new page.');
      return { session, targetId };
    } finally {
      this.openings -= 1;
      if (this.openings === 0) for (const targetId of this.unclaimedPages.keys()) this.turnAway(targetId);
    }
  }

  /** Answers where the left edge of a display like this is; a browser that can't have one keeps to its first. */
  findDisplay({ width, height, pixelRatio }: BrowserViewDisplay, session: CDPSession): Promise<number> {
    const name = `${width} ${height} ${pixelRatio}`;
    const left = (this.displays.size + 1) * DISPLAY_DISTANCE;
    const display =
      this.displays.get(name) ??
      session
        .send('Emulation.addScreen', {
          left,
          top: 0,
          width: Math.round(width * pixelRatio),
          height: Math.round(height * pixelRatio),
          devicePixelRatio: pixelRatio,
        })
        .then(
          ({ screenInfo }) => screenInfo.left,
          () => 0,
        );
    this.displays.set(name, display);
    return display;
  }

  private admit(sessionId: string, target: Protocol.Target.TargetInfo): void {
    const { targetId, type, url, openerFrameId, canAccessOpener } = target;
    const session = this.root.connection()?.session(sessionId);
    // Hidden pages are of another type, and were attached on purpose.
    if (!session || type !== 'page') return;
    if (openerFrameId) {
      this.awaitAddress({ session, targetId }, openerFrameId, canAccessOpener);
      return;
    }
    this.unclaimedPages.set(targetId, { session, url });
    if (this.openings === 0) this.turnAway(targetId);
  }

  /** Ends a page for which nobody has asked. */
  private turnAway(targetId: string): void {
    const page = this.unclaimedPages.get(targetId);
    if (!page) return;
    const { session, url } = page;
    this.unclaimedPages.delete(targetId);
    this.strangerIds.add(targetId);
    session.send('Runtime.runIfWaitingForDebugger').catch(() => undefined);
    void this.closePage({ session, targetId });
    this.strangerClosed.emit(url);
  }

  /** Offers a page as soon as it asks for its address or shows something without one, and ends it if nobody takes it. */
  private awaitAddress(page: BrowserPage, openerFrameId: string, knowsOpener: boolean): void {
    const { session, targetId } = page;
    this.openerFrames.set(targetId, openerFrameId);
    let filledUrl = EMPTY_PAGE;
    let isOffered = false;
    const limit = setTimeout(() => void this.closePage(page), ADDRESS_LIMIT_MS).unref();
    const offer = (url: string, kind: { isFilled: boolean; isUnique: boolean; isBound: boolean }) => {
      if (isOffered) return;
      isOffered = true;
      clearTimeout(limit);
      let isTaken = false;
      const take = () => {
        isTaken = true;
        return { ...page, url, isFilled: kind.isFilled, takeRequests };
      };
      this.windowRequested.emit(openerFrameId, url, take, kind.isUnique, kind.isBound);
      if (!isTaken) void this.closePage(page);
    };
    const offerFilled = () => offer(filledUrl, { isFilled: true, isUnique: true, isBound: true });
    const requests: Protocol.Fetch.RequestPausedEvent[] = [];
    const collect = (paused: Protocol.Fetch.RequestPausedEvent) => {
      requests.push(paused);
      const { request, frameId } = paused;
      const isSent = request.method !== 'GET';
      const kind = { isFilled: false, isUnique: knowsOpener || isSent, isBound: isSent };
      if (frameId === targetId) offer(request.url + (request.urlFragment ?? ''), kind);
      // A frame that the opener has written into the window.
      else offerFilled();
    };
    function takeRequests() {
      session.off('Fetch.requestPaused', collect);
      return requests;
    }
    session.on('Fetch.requestPaused', collect);
    session.on('Page.frameNavigated', ({ frame }) => {
      if (isOffered || frame.id !== targetId) return;
      if (OTHER_PROGRAM.test(frame.unreachableUrl ?? '')) {
        isOffered = true;
        clearTimeout(limit);
        void this.closePage(page);
        return;
      }
      filledUrl = frame.url;
      // The page may go on to another address instead.
      awaitContent(page).then(offerFilled, () => undefined);
    });
    const documents = { urlPattern: '*', resourceType: 'Document' } as const;
    session
      .send('Fetch.enable', {
        patterns: [documents, { ...documents, requestStage: 'Response' }],
        handleAuthRequests: true,
      })
      .catch(() => undefined);
    // While the request waits, the page answers nothing, and whoever takes it would miss its first document.
    session.send('Page.enable').catch(() => undefined);
    session.send('Page.setLifecycleEventsEnabled', { enabled: true }).catch(() => undefined);
    // The page may share its opener's thread, so it must not go on waiting.
    session.send('Runtime.runIfWaitingForDebugger').catch(() => undefined);
  }

  private refuse({ requestId, request, frameId }: Protocol.Fetch.RequestPausedEvent): void {
    const isRefused = this.protectedPorts.has(new URL(request.url).port) || this.strangerIds.has(frameId);
    const answer = isRefused
      ? this.root.send('Fetch.failRequest', { requestId, errorReason: 'BlockedByClient' })
      : this.root.send('Fetch.continueRequest', { requestId });
    answer.catch(() => undefined);
  }
}
