import type { CDPSession, Protocol } from 'puppeteer-core';
import { sum } from '../../../shared/sum';
import { Emitter, PreventableEvent } from '../../signal';
import { within } from '../../time_limit';
import type { ViewLoadFailure, ViewPort } from '../../view_port';
import { LOAD_ERROR_CODES } from './load_errors';
import { cutAddress, EMPTY_PAGE, LONGEST_TEXT } from './page_limits';

/** The error of a load that has failed, for its caller. */
export function loadError(name: string, url: string): Error {
  const { description, code } = toFailure(name);
  return new Error(`${description} (${code}) loading '${url}'`);
}

function toFailure(name: string): ViewLoadFailure {
  // While the browser still looks for the reason, its page names that search.
  const description = name.replace(/^net::/, '').replace(/^DNS_PROBE_\w+/, 'ERR_NAME_NOT_RESOLVED');
  return { description, code: LOAD_ERROR_CODES[description] ?? -2 };
}

/** So many pages a browser keeps for the way back. */
const HISTORY_LENGTH = 50;
/** More than this, in letters, the host doesn't read of them. */
const LONGEST_HISTORY = 400_000;
/** A page can move faster than the browser tells its history: then only the last moves come with theirs. */
const MOST_HISTORIES = 3;
const ENDING_LIMIT_MS = 2_000;

interface PendingNavigation {
  url: string;
  /** The answer to the order that has taken the place of the first one. */
  repetition: Promise<Protocol.Page.NavigateResponse> | undefined;
}

/** A view's address, its navigation and its history. */
export class ViewNavigation {
  readonly loadingStarted = new Emitter<[]>();
  readonly loadingStopped = new Emitter<[]>();
  readonly loaded = new Emitter<[]>();
  readonly loadFailed = new Emitter<[ViewLoadFailure]>();
  readonly redirected = new Emitter<[url: string]>();
  readonly navigated: Emitter<Parameters<Parameters<ViewPort['navigated']['subscribe']>[0]>> = new Emitter();
  readonly titleChanged = new Emitter<[title: string]>();
  readonly navigationRequested = new Emitter<[PreventableEvent, url: string]>();
  url = '';
  title = '';
  isLoading = false;
  canGoBack = false;
  canGoForward = false;
  /** A server has been asked for the next document. Until it answers, the browser lets no script of the host's run. */
  isAwaitingServer = false;
  /** How many documents the page has shown. */
  arrivals = 0;
  /** The address to which the request for the next document has sent something. */
  private sentTo: string | undefined;
  /** The document that is there is the answer to a form, and the browser would send that again for it. */
  private isAnswerToForm = false;
  private session: CDPSession | undefined;
  private history: Protocol.Page.GetNavigationHistoryResponse = { currentIndex: 0, entries: [] };
  /** The page asked for the navigation that comes next, not the host. */
  private isPageLeaving = false;
  private isFailed = false;
  private isTitleTold = false;
  /** The host has ended the page, which had stopped to answer. */
  private wasStuck = false;
  /** How long the addresses were at which the page was last. */
  private addressLengths: number[] = [];
  /** The host's own navigation, until the server has answered. */
  private pending: PendingNavigation | undefined;
  /** The address that the host has asked for last, while the page is not there. */
  private orderedUrl: string | undefined;
  /** Events are told in their order, each with the history of that moment. */
  private reports: Promise<void> = Promise.resolve();
  /** How many of them are still to come with a history. */
  private waitingHistories = 0;
  private readonly settled = new Emitter<[]>();

  watch(session: CDPSession, mainFrameId: string): void {
    this.session = session;
    const isMain = ({ frameId }: { frameId: string }) => frameId === mainFrameId;
    session.on('Page.frameStartedLoading', (event) => {
      if (!isMain(event) || this.isLoading) return;
      this.isLoading = true;
      this.isFailed = false;
      this.report(() => this.loadingStarted.emit());
    });
    session.on('Page.frameStoppedLoading', (event) => {
      if (isMain(event)) this.stopLoading();
    });
    session.on('Page.frameRequestedNavigation', (event) => {
      if (isMain(event) && event.disposition === 'currentTab') this.leave(event.url);
    });
    session.on('Page.frameNavigated', ({ frame }) => {
      if (frame.id === mainFrameId) this.arrive(frame);
    });
    session.on('Page.navigatedWithinDocument', (event) => {
      if (!isMain(event)) return;
      if (event.navigationType === 'historyApi') this.isAnswerToForm = false;
      const url = this.moveTo(event.url);
      this.report(() => this.navigated.emit(url, true), true);
    });
    session.on('Page.lifecycleEvent', (event) => {
      if (!isMain(event) || event.name !== 'load' || this.url === '') return;
      if (this.isFailed) this.report(async () => this.loadFailed.emit(await this.readFailure()));
      else this.report(() => this.loaded.emit());
    });
    session.on('Inspector.targetCrashed', () => {
      const description = this.wasStuck ? 'The page did not respond' : 'The page has crashed';
      this.wasStuck = false;
      this.report(() => this.loadFailed.emit({ description, code: -1 }));
      this.stopLoading();
    });
  }

  /**
   * Completes when the page has loaded, and so have those to which it has sent the browser on meanwhile. When the
   * time is up before, it does with what is there; without any answer of the server it fails.
   */
  async load(session: CDPSession, url: string, limitMs?: number): Promise<void> {
    let isLate = false;
    const limit =
      limitMs !== undefined &&
      setTimeout(() => {
        isLate = true;
        this.settled.emit();
        if (this.pending?.url === url) session.send('Page.stopLoading').catch(() => undefined);
      }, limitMs);
    try {
      const { errorText, loaderId, isDownload } = await this.travel(session, url);
      // Without one only the fragment has changed.
      if (loaderId) await this.settle(() => isLate);
      if (errorText && !isDownload) throw loadError(isLate ? 'ERR_TIMED_OUT' : errorText, url);
    } finally {
      if (limit) clearTimeout(limit);
    }
  }

  /** The page was on its way to this address before anybody watched it. */
  join(url: string): void {
    this.orderedUrl = url;
    if (this.isLoading) return;
    this.isLoading = true;
    this.report(() => this.loadingStarted.emit());
  }

  /** The page was there before anybody watched it. */
  begin(url: string): void {
    this.url = cutAddress(url);
    this.report(() => this.navigated.emit(this.url, false), true);
    this.report(() => this.loadingStopped.emit());
  }

  private async travel(session: CDPSession, url: string): Promise<Protocol.Page.NavigateResponse> {
    this.isPageLeaving = false;
    const pending: PendingNavigation = { url, repetition: undefined };
    this.pending = pending;
    this.orderedUrl = url;
    try {
      let answer = await session.send('Page.navigate', { url });
      while (pending.repetition) {
        const { repetition } = pending;
        pending.repetition = undefined;
        answer = await repetition;
      }
      return answer;
    } finally {
      if (this.pending === pending) {
        this.pending = undefined;
        this.orderedUrl = undefined;
      }
    }
  }

  get wouldSendAgain(): boolean {
    return this.isAnswerToForm && !this.pending;
  }

  async reload(session: CDPSession): Promise<void> {
    const { pending } = this;
    this.isPageLeaving = false;
    if (!pending) {
      this.orderedUrl = this.url || undefined;
      await session.send('Page.reload', {});
      return;
    }
    // The browser would load again what it shows, and give up where it was going. A second order for the same
    // address counts only once the first one has ended.
    const stopping = session.send('Page.stopLoading');
    pending.repetition = stopping.then(() => session.send('Page.navigate', { url: pending.url }));
    await pending.repetition;
  }

  /** Goes some steps through the history, where it has them. */
  async go(session: CDPSession, steps: number): Promise<void> {
    const entry = this.history.entries[this.history.currentIndex + steps];
    this.isPageLeaving = false;
    this.orderedUrl = entry?.url;
    if (entry) await session.send('Page.navigateToHistoryEntry', { entryId: entry.id });
  }

  /** Whether the request for the page's next document is the host's. */
  isOrdered(url: string): boolean {
    const { orderedUrl } = this;
    return orderedUrl !== undefined && new URL(orderedUrl).href.split('#', 1)[0] === url;
  }

  /** Answers whether a request for the main document may leave. */
  admit({ request, redirectedRequestId }: Protocol.Fetch.RequestPausedEvent): boolean {
    this.sentTo = request.method === 'GET' ? undefined : request.url;
    const url = cutAddress(request.url + (request.urlFragment ?? ''));
    const isAskedByPage = this.isPageLeaving;
    if (redirectedRequestId) {
      this.report(() => this.redirected.emit(url));
      return true;
    }
    this.isPageLeaving = false;
    // What is sent along would be lost anywhere else.
    return !isAskedByPage || request.method !== 'GET' || this.allows(url);
  }

  /** Ends a page whose scripts never pause, and with it whatever waits for them. */
  async endStuckPage(session: CDPSession): Promise<void> {
    this.wasStuck = true;
    const ended = new Promise<void>((resolve) => session.once('Inspector.targetCrashed', () => resolve()));
    // The browser spares a page that is on its way.
    await session.send('Page.stopLoading').catch(() => undefined);
    session.send('Page.crash').catch(() => undefined);
    await within(ended, ENDING_LIMIT_MS, 'The page does not end.');
  }

  /** The document that is there now tells its title, for the first time or again. */
  setTitle(title: string): void {
    this.isTitleTold = true;
    this.title = title;
    this.report(() => this.titleChanged.emit(title));
  }

  end(): void {
    this.stopLoading();
  }

  /** Completes when nothing loads any more, or nobody waits for it, and everybody knows how it went. */
  private async settle(isOver: () => boolean): Promise<void> {
    while (this.isLoading && !isOver())
      await new Promise<void>((resolve) => {
        const stop = this.settled.subscribe(() => {
          stop();
          resolve();
        });
      });
    await this.reports;
  }

  private allows(url: string): boolean {
    const event = new PreventableEvent();
    this.navigationRequested.emit(event, url);
    return !event.isPrevented;
  }

  /**
   * Addresses of the web are decided when they are requested; nothing else ever comes by there. What a page has made
   * itself leads nowhere else.
   */
  private leave(url: string): void {
    this.isPageLeaving = /^https?:/i.test(url);
    if (this.isPageLeaving || /^(javascript|blob):/i.test(url) || this.allows(cutAddress(url))) return;
    this.session?.send('Page.stopLoading').catch(() => undefined);
  }

  private arrive(frame: Protocol.Page.Frame): void {
    this.arrivals += 1;
    const address = frame.unreachableUrl ?? frame.url + (frame.urlFragment ?? '');
    this.isAnswerToForm = this.sentTo === address.split('#', 1)[0];
    this.sentTo = undefined;
    if (this.url === '' && address === EMPTY_PAGE) return;
    const url = this.moveTo(address);
    this.isTitleTold = false;
    this.orderedUrl = undefined;
    this.isFailed = frame.unreachableUrl !== undefined;
    this.report(() => this.navigated.emit(url, false), true);
  }

  private moveTo(url: string): string {
    this.isAwaitingServer = false;
    this.addressLengths = [...this.addressLengths, url.length].slice(-HISTORY_LENGTH);
    this.url = cutAddress(url);
    return this.url;
  }

  /** The browser's own page about a failure holds its name. */
  private async readFailure(): Promise<ViewLoadFailure> {
    const answer = await this.session?.send('Runtime.evaluate', {
      expression: 'loadTimeDataRaw.errorCode',
      returnByValue: true,
    });
    const name: unknown = answer?.result.value;
    return toFailure(typeof name === 'string' ? name : 'ERR_FAILED');
  }

  private stopLoading(): void {
    this.isAwaitingServer = false;
    if (!this.isLoading) return;
    this.isLoading = false;
    this.settled.emit();
    this.report(() => this.loadingStopped.emit(), true);
  }

  private report(tell: () => unknown, changesHistory = false): void {
    if (changesHistory) this.waitingHistories += 1;
    this.reports = this.reports
      .then(async () => {
        if (changesHistory) this.waitingHistories -= 1;
        if (changesHistory && this.waitingHistories < MOST_HISTORIES) await this.readHistory();
        await tell();
      })
      .catch(() => undefined);
  }

  private async readHistory(): Promise<void> {
    // The browser would tell all addresses at once. As long as they are that long, the way back leads past them.
    if (sum(this.addressLengths) > LONGEST_HISTORY) return;
    const ask = () => this.session?.send('Page.getNavigationHistory').catch(() => undefined);
    let history = await ask();
    if (
      history?.currentIndex === 1 &&
      history.entries.length === 2 &&
      history.entries[0]?.url === EMPTY_PAGE
    ) {
      // The page itself could go back there. While the browser changes the page's process, it refuses.
      await this.session?.send('Page.resetNavigationHistory').catch(() => undefined);
      history = await ask();
    }
    if (!history) return;
    const { currentIndex, entries } = history;
    this.history = history;
    // The browser may know it sooner.
    const title = entries[currentIndex]?.title.slice(0, LONGEST_TEXT) ?? '';
    if (!this.isTitleTold && title !== this.title) {
      this.title = title;
      this.titleChanged.emit(title);
    }
    this.canGoBack = currentIndex > (entries[0]?.url === EMPTY_PAGE ? 1 : 0);
    this.canGoForward = currentIndex < entries.length - 1;
  }
}
