import { setTimeout as wait } from 'node:timers/promises';
import type { CDPSession, Protocol } from 'puppeteer-core';
import type { BrowserViewArea, BrowserViewInput, BrowserViewNotice } from '../../../shared/api/browser_view';
import { messageOf } from '../../../shared/api/failure';
import { Emitter, PreventableEvent } from '../../signal';
import { within } from '../../time_limit';
import {
  type FileChoice,
  PageKeptError,
  type ViewAnswer,
  type ViewBounds,
  type ViewDownload,
  type ViewFileChooser,
  type ViewLoadOptions,
  type ViewObstacle,
  type ViewPoint,
  type ViewPort,
} from '../../view_port';
import type { WindowPort } from '../../window_port';
import type { BrowserPage } from '../browser/launched_browser';
import { OTHER_PROGRAM, readMailRequest } from '../browser/profile_settings';
import { PageFrames } from '../page/page_frames';
import { EMPTY_PAGE } from './page_limits';
import type { OpenedWindow, ViewBrowser } from './view_browser';
import { ViewCast } from './view_cast';
import type { ViewClipboard } from './view_clipboard';
import { ViewConsent } from './view_consent';
import { ViewDialogs } from './view_dialogs';
import { type DriverDownload, findHeader, readMediaType } from './view_downloads';
import { type PageInput, ViewInput } from './view_input';
import { describeKey, listWritingSteps } from './view_keys';
import { ViewNavigation } from './view_navigation';
import type { ViewReport } from './view_watch';
import { type OpenedPage, ViewWindow } from './view_window';
import { ViewWorld } from './view_world';
import type { PictureSource, WindowPicture } from './window_picture';

interface DriverViewOptions {
  getBrowser(): Promise<ViewBrowser>;
  getClipboard(): Promise<ViewClipboard>;
  getPicture(window: WindowPort): WindowPicture;
  answerLogin(challenge: Protocol.Fetch.AuthChallenge): Protocol.Fetch.AuthChallengeResponse;
  /** Asks the user for files or for a folder; nothing when there is no user. */
  chooseFiles(kind: FileChoice): Promise<string[]>;
  download(url: string, view: DriverView): Promise<void>;
  /** Shows a window that the page has opened. */
  showOpened(opened: OpenedWindow): ViewPort;
}

/** After so long a pause a user is no longer busy with a page. */
const USE_MS = 5_000;
/** With words in hand that he hasn't sent, he may only think. */
const THINKING_MS = 5 * 60_000;
/** A press in a page leads elsewhere this soon. */
const OWN_LINK_MS = 1_000;
/** How long a page may take until it asks whether it may be closed. */
const QUESTION_LIMIT_MS = 2000;
/** Has the page asked as if it were left. The browser itself would ask it only on the way out. */
const WARNS_OF_LEAVING = `(() => {
  const leaving = document.createEvent('BeforeUnloadEvent');
  leaving.initEvent('beforeunload', false, true);
  return !dispatchEvent(leaving) || leaving.returnValue !== '';
})()`;
/** A page that is busy for so long may be left without its word. */
const STUCK_MS = 2_000;

/** With a window of its own the browser would do it. A film's own buttons tell the page of no key. */
const LEAVE_FULL_SCREEN = 'document.fullscreenElement && document.exitFullscreen()';

const POINTER = { kind: 'pointer', button: -1, buttons: 0, clickCount: 0, modifiers: 0 } as const;

function strokeOf(name: string, modifiers: number): PageInput[] {
  const key = { kind: 'key', ...describeKey(name), location: 0, isRepeat: false, modifiers } as const;
  return [
    { ...key, action: 'down' },
    { ...key, action: 'up' },
  ];
}

/** One page of the web, in a window of a browser that nobody sees. */
export class DriverView implements ViewPort, PictureSource {
  readonly iconChanged = new Emitter<[url: string]>();
  readonly newWindowRequested: Emitter<
    Parameters<Parameters<ViewPort['newWindowRequested']['subscribe']>[0]>
  > = new Emitter();
  readonly raised = new Emitter<[]>();
  readonly downloadStarted = new Emitter<[ViewDownload]>();
  readonly destroyed = new Emitter<[isLost: boolean]>();
  isDestroyed = false;
  private readonly page: Promise<OpenedPage>;
  private readonly window: ViewWindow;
  private readonly input: ViewInput;
  private readonly navigation = new ViewNavigation();
  private readonly world = new ViewWorld();
  private readonly frames = new PageFrames();
  private readonly dialogs = new ViewDialogs({ getUrl: () => this.url, getPicture: () => this.shownIn });
  private readonly consent = new ViewConsent((fileName) => this.dialogs.askForFiles(fileName));
  private cast: ViewCast | undefined;
  private shownIn: WindowPicture | undefined;
  private chooserListener: ((chooser: ViewFileChooser) => void) | undefined;
  isWrittenIn = false;
  private isUsedByUser = false;
  private hasUnsentWords = false;
  private isOpen = false;
  /** The last document that a server has sent. It may turn out to be a file. */
  private lastAnswer: { url: string; mediaType: string | undefined } | undefined;
  private lastUseMs = Number.NEGATIVE_INFINITY;
  private lastPressMs = Number.NEGATIVE_INFINITY;
  /** Another page has written into it, maybe only until there is an address for it. */
  private isWrittenByOpener = false;
  private isGoingElsewhere = false;
  private closing: Promise<void> | undefined;
  private stopListening = () => {};

  readonly loadingStarted = this.navigation.loadingStarted;
  readonly loadingStopped = this.navigation.loadingStopped;
  readonly loaded = this.navigation.loaded;
  readonly loadFailed = this.navigation.loadFailed;
  readonly redirected = this.navigation.redirected;
  readonly navigated = this.navigation.navigated;
  readonly titleChanged = this.navigation.titleChanged;
  readonly navigationRequested = this.navigation.navigationRequested;

  constructor(
    private readonly options: DriverViewOptions,
    private readonly opened?: OpenedWindow,
  ) {
    this.world.reported.subscribe((report) => this.hear(report));
    this.navigated.subscribe((_url, isSameDocument) => {
      if (isSameDocument) return;
      this.consent.arrive(this.frames.mainFrameId);
      this.isGoingElsewhere = false;
      this.isWrittenIn = false;
      this.isUsedByUser = false;
      this.hasUnsentWords = false;
    });
    this.navigationRequested.subscribe((event) =>
      queueMicrotask(() => {
        if (event.isPrevented) this.endPlaceholder();
      }),
    );
    this.page = this.open(opened);
    this.window = new ViewWindow(this.page);
    this.input = new ViewInput({ wake: () => this.window.wake(), getClipboard: options.getClipboard });
    // A view without a page stays, and whoever wants to use it hears why.
    this.page.catch(() => undefined);
  }

  get url(): string {
    return this.navigation.url;
  }

  get title(): string {
    return this.navigation.title;
  }

  get isLoading(): boolean {
    return this.navigation.isLoading;
  }

  get canGoBack(): boolean {
    return this.navigation.canGoBack;
  }

  get canGoForward(): boolean {
    return this.navigation.canGoForward;
  }

  get isInUse(): boolean {
    return performance.now() - this.lastUseMs < USE_MS;
  }

  get holdsUser(): boolean {
    return performance.now() - this.lastUseMs < (this.hasUnsentWords ? THINKING_MS : USE_MS);
  }

  spendInput(): boolean {
    return this.consent.spendInput();
  }

  noteWriting(isKept: boolean): void {
    // Of what the user has written nobody knows whether it was sent.
    this.isWrittenIn = isKept || (this.isWrittenIn && this.isUsedByUser);
  }

  async loadUrl(url: string, options: ViewLoadOptions = {}): Promise<void> {
    const session = await this.window.wake();
    await this.endStuckPage();
    const isAllowed = !this.isUsedByUser;
    let isKept = false;
    const stop = options.keepsUnsaved
      ? this.dialogs.expectLeaving({ isAllowed, onAnswered: () => (isKept = !isAllowed) })
      : undefined;
    try {
      const load = () => this.navigation.load(session, url, options.limitMs);
      const loading = load();
      if (await this.isHeldBack(loading)) {
        await this.navigation.endStuckPage(session);
        await load();
      } else await loading;
    } catch (error) {
      throw isKept ? new PageKeptError() : error;
    } finally {
      stop?.();
    }
  }

  reload(): void {
    // What another page has written here would be gone.
    if (this.url === EMPTY_PAGE) return;
    const reload = () => this.travel((session) => this.navigation.reload(session));
    if (this.navigation.wouldSendAgain)
      void this.dialogs.askToSendAgain().then((isAllowed) => isAllowed && reload());
    else reload();
  }

  goBack(): void {
    this.travel((session) => this.navigation.go(session, -1));
  }

  goForward(): void {
    this.travel((session) => this.navigation.go(session, 1));
  }

  async findObstacle(limitMs: number): Promise<ViewObstacle | undefined> {
    if (!this.isOpen || this.isDestroyed) return undefined;
    const find = (): ViewObstacle | undefined => {
      if (this.world.absence) return 'crash';
      if (this.dialogs.isPageAsking) return 'question';
      return this.navigation.isAwaitingServer ? 'server' : undefined;
    };
    return find() ?? ((await this.isAnswering(limitMs)) ? undefined : (find() ?? 'scripts'));
  }

  async endStuckPage(): Promise<void> {
    if (!this.isOpen || this.world.absence || this.navigation.isAwaitingServer) return;
    // Whoever leaves a page leaves its questions, unless it never stops to ask.
    if (this.dialogs.isPageAsking) this.dialogs.refuseAll();
    if ((await this.isAnswering(STUCK_MS)) || this.navigation.isAwaitingServer) return;
    const { session } = await this.page;
    await this.navigation.endStuckPage(session).catch(() => undefined);
  }

  close(): void {
    this.end();
    this.closePage().catch(() => undefined);
  }

  async leave(onQuestion: () => void): Promise<void> {
    // The browser asks only for what somebody has done.
    if (!this.isUsedByUser) this.close();
    else if (this.closing) onQuestion();
    else
      this.closing = this.closeUnlessKept(onQuestion).finally(() => {
        this.closing = undefined;
      });
    await this.closing;
  }

  async warnsOfLeaving(): Promise<boolean> {
    // The browser, too, asks only for what somebody has done.
    if (!this.isUsedByUser || this.isDestroyed) return false;
    const answer = this.world.run(WARNS_OF_LEAVING).catch(() => false);
    return (await Promise.race([answer, wait(QUESTION_LIMIT_MS, false, { ref: false })])) === true;
  }

  takeUnseenAnswers(): ViewAnswer[] {
    return this.dialogs.takeUnseenAnswers();
  }

  showIn(window: WindowPort): void {
    const picture = this.options.getPicture(window);
    if (this.shownIn !== picture) this.shownIn?.hide(this);
    this.shownIn = picture;
    this.window.setShown(true);
    picture.show(this);
  }

  hide(): void {
    const picture = this.shownIn;
    this.shownIn = undefined;
    picture?.hide(this);
    this.window.setShown(false);
  }

  getBounds(): ViewBounds {
    return this.window.getBounds();
  }

  setBounds(bounds: ViewBounds): void {
    this.window.setBounds(bounds);
  }

  async runScript(expression: string): Promise<unknown> {
    this.dialogs.requireNone();
    await this.window.wake();
    return this.world.run(expression);
  }

  async movePointer(point: ViewPoint): Promise<void> {
    await this.use({ ...POINTER, ...point, action: 'move' });
  }

  async click(point: ViewPoint): Promise<void> {
    const press = { ...POINTER, ...point, button: 0, clickCount: 1 };
    await this.useUnlessAsked({ ...press, action: 'down', buttons: 1 });
    await this.useUnlessAsked({ ...press, action: 'up' });
  }

  async pressKey(name: string, modifiers: number): Promise<void> {
    for (const input of strokeOf(name, modifiers)) await this.useUnlessAsked(input);
  }

  async write(text: string, isInPlace: boolean, isPart = false): Promise<void> {
    const inputs = listWritingSteps(text, { isInPlace, isPart }, process.platform).flatMap(
      (step): PageInput[] =>
        'text' in step ? [{ kind: 'text', ...step }] : strokeOf(step.key, step.modifiers),
    );
    await this.useUnlessAsked(...inputs);
  }

  async capturePng(): Promise<Uint8Array> {
    this.dialogs.requireNone();
    const session = await this.window.wake();
    const { width, height } = this.window.getBounds();
    const { pixelRatio } = this.window;
    const capture = session.send('Page.captureScreenshot', {
      format: 'png',
      // In the page's own pixels, so that a place in the picture is the same place in the page.
      ...(pixelRatio !== 1 && { clip: { x: 0, y: 0, width, height, scale: 1 / pixelRatio } }),
    });
    const { data } = await this.world.unlessLeft(capture);
    return Buffer.from(data, 'base64');
  }

  async setFiles(expression: string, files: string[]): Promise<boolean> {
    await this.window.wake();
    const input = await this.world.find(expression);
    if (!input) return false;
    const { session, objectId } = input;
    try {
      await session.send('DOM.setFileInputFiles', { files, objectId });
      return true;
    } finally {
      session.send('Runtime.releaseObject', { objectId }).catch(() => undefined);
    }
  }

  takeFileChooser(listener: (chooser: ViewFileChooser) => void): () => void {
    this.chooserListener = listener;
    return () => {
      if (this.chooserListener === listener) this.chooserListener = undefined;
    };
  }

  download(url: string): Promise<void> {
    return this.options.download(url, this);
  }

  hasFrame(frameId: string): boolean {
    return frameId === this.frames.mainFrameId || this.frames.urlOf(frameId) !== undefined;
  }

  /** Answers whether the page may save the file when no listener has said where it goes. */
  async offerDownload(frameId: string, download: DriverDownload): Promise<boolean> {
    const { url, suggestedName } = download;
    const { lastAnswer } = this;
    download.mediaType = lastAnswer?.url === url ? lastAnswer.mediaType : /^data:([^;,]+)/i.exec(url)?.[1];
    this.downloadStarted.emit(download);
    if (download.path !== undefined || download.isRefused) return !download.isRefused;
    const isAllowed = await this.consent.allowFile(frameId, url, suggestedName);
    if (frameId === this.frames.mainFrameId) this.endPlaceholder();
    return isAllowed;
  }

  /** Answers whether somebody looks at the page and so hears of it. */
  tell(notice: BrowserViewNotice): boolean {
    if (!this.shownIn?.isWatched) return false;
    this.shownIn.notify(notice);
    return true;
  }

  startPicture(picture: WindowPicture): void {
    this.window.moveTo(picture.display);
    this.window.enqueue(() => {
      if (this.shownIn === picture && picture.isWatched) this.cast?.start(picture.display.pixelRatio);
    });
    this.dialogs.report();
  }

  stopPicture(): void {
    this.window.enqueue(() => {
      if (!this.shownIn?.isWatched) this.cast?.stop();
    });
    // Whoever could have answered has gone.
    this.dialogs.refuseAll();
  }

  takeInput(input: BrowserViewInput): void {
    switch (input.kind) {
      case 'drawn':
        this.cast?.drawn();
        break;
      case 'picked':
        this.consent.noteInput();
        this.world.pick(input.id, input.value);
        break;
      case 'answered':
        this.dialogs.answer(input);
        break;
      default:
        if (input.kind !== 'pointer' || input.action !== 'move') {
          this.lastUseMs = performance.now();
          this.isUsedByUser = true;
        }
        this.use(input).catch(() => undefined);
    }
  }

  end(isLost = false): void {
    if (this.isDestroyed) return;
    this.isDestroyed = true;
    this.window.end();
    this.stopListening();
    this.hide();
    this.navigation.end();
    this.world.leave('The page is closed.');
    this.destroyed.emit(isLost);
  }

  private async closePage(): Promise<void> {
    const { browser, ...page } = await this.page;
    await browser.keepWindow();
    await browser.closePage(page);
  }

  private async open(opened: OpenedWindow | undefined): Promise<OpenedPage> {
    const browser = await this.options.getBrowser();
    const page = opened ?? (await browser.openPage());
    const { targetId } = page;
    const listeners = [
      browser.targetEnded.subscribe((id) => {
        if (id === targetId) this.end();
      }),
      browser.browser.ended.subscribe((isByItself) => this.end(isByItself)),
      browser.windowRequested.subscribe((openerFrameId, url, take, ...kind) => {
        if (!this.hasFrame(openerFrameId) || readMailRequest(url)) return;
        this.newWindowRequested.emit(url, () => this.options.showOpened(take()), ...kind);
      }),
    ];
    this.stopListening = () => {
      for (const stop of listeners) stop();
    };
    try {
      const attached = this.attach(page);
      if (opened) {
        if (opened.isFilled) this.beginFilled(opened.url);
        else this.navigation.join(opened.url);
        for (const request of opened.takeRequests()) this.decide(opened.session, request);
      }
      await attached;
      this.isOpen = true;
    } catch (error) {
      void browser.closePage(page);
      // Its opener may have closed it again.
      if (opened) this.end();
      throw error;
    }
    return { ...page, browser };
  }

  /** The input that has led to the window may explain what is done in it at once. */
  private beginFilled(url: string): void {
    this.consent.noteInput();
    this.isWrittenByOpener = url === EMPTY_PAGE;
    this.navigation.begin(url);
  }

  /** Closes a window that another page has opened for an address alone, which has led to another program or to a file. */
  private endPlaceholder(): void {
    const isUnused = this.lastPressMs === Number.NEGATIVE_INFINITY;
    const isStillWritten = this.isWrittenByOpener && this.url === EMPTY_PAGE;
    const isEmpty = this.opened !== undefined && this.url === '';
    if (isEmpty || (isStillWritten && this.isGoingElsewhere && isUnused)) this.close();
  }

  private async attach({ session, targetId }: BrowserPage): Promise<void> {
    this.frames.mainFrameId = targetId;
    this.frames.watch(session);
    this.navigation.watch(session, targetId);
    this.cast = new ViewCast(session, (image, width, height) => {
      this.shownIn?.sendImage(image);
      this.window.checkSize(width, height);
    });
    this.dialogs.watch(session);
    session.on('Inspector.targetCrashed', () => this.world.leave('The page has crashed.'));
    await Promise.all([
      session.send('Page.setLifecycleEventsEnabled', { enabled: true }),
      this.adopt(session),
    ]);
  }

  /** Follows the frames of one of the page's processes and lets them run. */
  private async adopt(session: CDPSession): Promise<void> {
    session.on('Page.windowOpen', ({ url, userGesture }) => {
      // Addresses of the web are told when the window asks for them; nothing else ever comes by there.
      if (userGesture && !/^(https?|about|blob):/i.test(url)) this.newWindowRequested.emit(url);
    });
    session.on('Page.frameRequestedNavigation', ({ frameId, url, reason, disposition }) => {
      if (frameId === this.frames.mainFrameId && disposition === 'currentTab') this.isGoingElsewhere = true;
      if (disposition === 'newTab' || disposition === 'newWindow') this.newWindowRequested.emit(url);
      else if (frameId === this.frames.mainFrameId && /^(anchor|form|other)/.test(reason)) this.rise();
    });
    session.on('Page.documentOpened', ({ frame }) => {
      if (frame.id === this.frames.mainFrameId && this.isWrittenByOpener) this.rise();
    });
    session.on('Page.fileChooserOpened', (event) => this.offerChooser(session, event));
    session.on('Fetch.requestPaused', (request) => this.decide(session, request));
    session.on('Fetch.authRequired', ({ requestId, authChallenge }) => {
      const authChallengeResponse = this.options.answerLogin(authChallenge);
      session.send('Fetch.continueWithAuth', { requestId, authChallengeResponse }).catch(() => undefined);
    });
    session.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
      const frame = session.connection()?.session(sessionId);
      if (targetInfo.type === 'worker') frame?.send('Runtime.runIfWaitingForDebugger').catch(() => undefined);
      if (!frame || targetInfo.type === 'worker') return;
      this.frames.watch(frame);
      this.adopt(frame).catch(() => undefined);
    });
    await Promise.all([
      session.send('Page.enable'),
      session.send('Fetch.enable', {
        patterns: [
          { urlPattern: '*', resourceType: 'Document' },
          { urlPattern: '*', resourceType: 'Document', requestStage: 'Response' },
        ],
        handleAuthRequests: true,
      }),
      this.world.connect(session, this.frames.mainFrameId),
      session.send('Page.setInterceptFileChooserDialog', { enabled: true }),
      // Without it the browser asks for a passkey in a window that nobody sees.
      session.send('WebAuthn.enable'),
      session.send('Target.setAutoAttach', {
        autoAttach: true,
        waitForDebuggerOnStart: true,
        flatten: true,
        // Workers wait too, whether somebody attaches to them or not.
        filter: [{ type: 'iframe' }, { type: 'worker' }],
      }),
      session.send('Runtime.runIfWaitingForDebugger'),
    ]);
  }

  /** Unless an agent has just pressed a link in it, another page uses its name for this window. */
  private rise(): void {
    if (!this.shownIn && performance.now() - this.lastPressMs > OWN_LINK_MS) this.raised.emit();
  }

  private decide(session: CDPSession, paused: Protocol.Fetch.RequestPausedEvent): void {
    const { requestId, frameId, request, redirectedRequestId } = paused;
    const isMainFrame = frameId === this.frames.mainFrameId;
    if (paused.responseStatusCode !== undefined || paused.responseErrorReason) {
      this.lastAnswer = { url: request.url, mediaType: readMediaType(paused) };
      if (isMainFrame) this.navigation.isAwaitingServer = false;
      const isMoved = Math.floor((paused.responseStatusCode ?? 0) / 100) === 3;
      const isForOther = isMoved && OTHER_PROGRAM.test(findHeader(paused, 'location') ?? '');
      const answer = isForOther
        ? session.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
        : session.send('Fetch.continueRequest', { requestId });
      if (isForOther && isMainFrame) this.endPlaceholder();
      answer.catch(() => undefined);
      return;
    }
    let isAllowed = false;
    try {
      if (!redirectedRequestId)
        this.consent.noteRequest(frameId, isMainFrame && this.navigation.isOrdered(request.url));
      const mailAddress = readMailRequest(request.url);
      // The main frame's wish is known already.
      if (mailAddress && !isMainFrame) this.navigationRequested.emit(new PreventableEvent(), mailAddress);
      isAllowed = !mailAddress && (!isMainFrame || this.navigation.admit(paused));
      if (isMainFrame) this.navigation.isAwaitingServer = isAllowed;
    } finally {
      // Also when a listener fails, because a request without an answer would wait for ever.
      const answer = isAllowed
        ? session.send('Fetch.continueRequest', { requestId })
        : session.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
      answer.catch(() => undefined);
    }
  }

  private offerChooser(session: CDPSession, event: Protocol.Page.FileChooserOpenedEvent): void {
    const { backendNodeId, mode } = event;
    const choose = async (files: string[]) => {
      if (files.length > 0) await session.send('DOM.setFileInputFiles', { files, backendNodeId });
    };
    const listener = this.chooserListener;
    this.chooserListener = undefined;
    const readKind = async (): Promise<FileChoice> => {
      const { node } = await session.send('DOM.describeNode', { backendNodeId });
      if (node.attributes?.includes('webkitdirectory')) return 'folder';
      return mode === 'selectMultiple' ? 'files' : 'file';
    };
    if (listener) listener({ choose });
    else
      readKind()
        .then((kind) => this.options.chooseFiles(kind))
        .then(choose)
        .catch((error) => void this.tell({ kind: 'unchosen', reason: messageOf(error) }));
  }

  private hear(report: ViewReport): void {
    switch (report.kind) {
      case 'title':
        this.navigation.setTitle(report.title);
        break;
      case 'icon':
        this.iconChanged.emit(report.url);
        break;
      case 'writing':
        this.hasUnsentWords = report.isUnsent;
        break;
      case 'cursor':
      case 'tip':
        this.shownIn?.notify(report);
        break;
      case 'caret':
        this.shownIn?.notify({ kind: 'caret', area: this.locate(report.area, report.pointer) });
        break;
      case 'picker': {
        const area = this.locate(report.picker.area, report.pointer);
        this.shownIn?.notify({ kind: 'picker', picker: { ...report.picker, area } });
        break;
      }
      case 'suggestions': {
        const { suggestions, pointer } = report;
        const area = suggestions && this.locate(suggestions.area, pointer);
        this.shownIn?.notify({
          kind: 'suggestions',
          suggestions: suggestions && area && { ...suggestions, area },
        });
      }
    }
  }

  /** A frame counts from its own corner; both know where the pointer is. */
  private locate(area: BrowserViewArea, pointer: ViewPoint | null): BrowserViewArea {
    if (!pointer) return area;
    return {
      ...area,
      x: area.x + this.input.pointer.x - pointer.x,
      y: area.y + this.input.pointer.y - pointer.y,
    };
  }

  private use(input: PageInput): Promise<void> {
    if ('action' in input && input.action === 'down') {
      this.consent.noteInput();
      this.lastPressMs = performance.now();
    }
    if (input.kind === 'key' || input.kind === 'text' || input.kind === 'composition')
      this.isWrittenIn = true;
    const sending = this.world.unlessLeft(this.input.send(input));
    if (input.kind === 'key' && input.action === 'down' && input.key === 'Escape')
      sending.then(() => this.world.run(LEAVE_FULL_SCREEN)).catch(() => undefined);
    return sending;
  }

  /** Completes with the input, or as soon as the page asks its user something and stands still for it. */
  private async useUnlessAsked(...inputs: PageInput[]): Promise<void> {
    this.dialogs.requireNone();
    let stop = () => {};
    const asked = new Promise<void>((resolve) => {
      stop = this.dialogs.asked.subscribe(resolve);
    });
    await Promise.race([Promise.all(inputs.map((input) => this.use(input))), asked]).finally(stop);
  }

  /** Answers whether the page, by what it does when it is left, keeps the next one from coming. */
  private async isHeldBack(loading: Promise<void>): Promise<boolean> {
    const { arrivals } = this.navigation;
    const isOver = loading.then(
      () => true,
      () => true,
    );
    if (await Promise.race([isOver, wait(STUCK_MS, false, { ref: false })])) return false;
    const isWaiting = () =>
      this.navigation.arrivals !== arrivals ||
      this.navigation.isAwaitingServer ||
      this.dialogs.isPageAsking ||
      this.isDestroyed;
    return !isWaiting() && !(await this.isAnswering(STUCK_MS)) && !isWaiting();
  }

  /** Answers false when the page's scripts have kept it busy for this long. */
  private isAnswering(limitMs: number): Promise<boolean> {
    const answer = this.world.run('true').catch(() => true);
    return within(answer, limitMs, '').then(
      () => true,
      () => false,
    );
  }

  /** Goes elsewhere once the page is there. One that is closed meanwhile goes nowhere. */
  private travel(act: (session: CDPSession) => Promise<unknown>): void {
    this.window
      .wake()
      .then(async (session) => {
        await this.endStuckPage();
        if (!this.isDestroyed) await act(session);
      })
      .catch(() => undefined);
  }

  /** The browser itself knows which of the page's frames holds something, whoever wrote or drew it. */
  private async closeUnlessKept(onQuestion: () => void): Promise<void> {
    await this.page.then(({ browser }) => browser.keepWindow()).catch(() => undefined);
    let limit: NodeJS.Timeout | undefined;
    const removals: (() => void)[] = [];
    const isLeft = await new Promise<boolean>((onAnswered) => {
      limit = setTimeout(() => onAnswered(true), QUESTION_LIMIT_MS);
      const onAsked = () => {
        clearTimeout(limit);
        onQuestion();
      };
      removals.push(
        this.destroyed.subscribe(() => onAnswered(true)),
        this.dialogs.expectLeaving({ onAsked, onAnswered }),
      );
      this.page.then(({ session }) => session.send('Page.close')).catch(() => undefined);
    });
    clearTimeout(limit);
    for (const remove of removals) remove();
    if (isLeft) this.close();
  }
}
