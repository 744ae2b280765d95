import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { writeFileSync } from 'node:fs';
import { setTimeout as wait } from 'node:timers/promises';
import { fileURLToPath, pathToFileURL } from 'node:url';
import type { CDPSession, Protocol } from 'puppeteer-core';
import type { DownloadNotice } from '../../../shared/api/browser_view';
import { Emitter } from '../../signal';
import { within } from '../../time_limit';
import {
  type BrowserSettings,
  browserArguments,
  sharedArguments,
  startPathOf,
  windowArgument,
} from './browser_arguments';
import { type BrowserPage, createRefusal, LaunchedBrowser } from './launched_browser';
import { followDownloads } from './page_downloads';
import { PageZoom } from './page_zoom';
import { forbidPageHelp, forbidPredictions, setPageZoom } from './profile_settings';
import { restoreSingletonCookie } from './singleton_cookie';
import { renameSingletonLock } from './singleton_lock';

const OPENING_LIMIT_MS = 30_000;
const PAGES_CLOSING_LIMIT_MS = 1_000;
/** Where the browser has its user log in. */
const PROFILE_PAGE = 'chrome://profile-picker/';

function writeStartPage(settings: BrowserSettings): void {
  try {
    writeFileSync(startPathOf(settings), settings.buildStartPage());
  } catch {
    // On a full disk windows begin with the browser's page for a missing file, which nobody gets to see for long.
  }
}

/** The browser underneath: one process for all windows. */
export class BrowserProcess {
  /** A page or another part of the browser is gone. */
  readonly targetEnded = new Emitter<[targetId: string]>();
  readonly downloadEnded = new Emitter<[frameId: string, notice: DownloadNotice]>();
  /** A page has been closed for which neither the host nor another page had asked. */
  readonly strangerClosed = new Emitter<[url: string]>();
  /** Once true, no page may keep its window. */
  isClosing = false;
  /** On Wayland a minimised window is the user's to restore, and a program's order does nothing. */
  canRestoreWindows = true;
  private claim: ((page: BrowserPage) => void) | undefined;
  /** Pages for which nobody has asked, also when they are closed: a request may still be told of then. */
  private readonly strangerIds = new Set<string>();
  private lastOpening: Promise<unknown> = Promise.resolve();
  /** The one that the browser opens with its start, until somebody wants a page. */
  private firstPage: Promise<BrowserPage> | undefined;

  private readonly pageZoom: PageZoom;

  private constructor(
    private readonly settings: BrowserSettings,
    readonly browser: LaunchedBrowser,
    /** How large the browser draws its pages. */
    public zoom: number,
  ) {
    this.pageZoom = new PageZoom(() => browser.openHiddenPage());
  }

  static async start(settings: BrowserSettings, zoom: number): Promise<BrowserProcess> {
    const { browserPath, profilePath } = settings;
    forbidPredictions(profilePath);
    forbidPageHelp(profilePath);
    setPageZoom(profilePath, zoom);
    writeStartPage(settings);
    const browser = await LaunchedBrowser.start({
      browserPath,
      profilePath,
      arguments: browserArguments(settings),
    });
    const started = new BrowserProcess(settings, browser, zoom);
    started.firstPage = started.expectPage();
    await started.watchPages();
    const refusal = started.claim && (await started.findRefusal());
    if (refusal) {
      await browser.close();
      throw refusal;
    }
    return started;
  }

  get root(): CDPSession {
    return this.browser.root;
  }

  get ended(): LaunchedBrowser['ended'] {
    return this.browser.ended;
  }

  /** Fails where the browser can't change it while it runs. */
  async setZoom(zoom: number): Promise<void> {
    await this.pageZoom.set(zoom);
    this.zoom = zoom;
  }

  /** Opens an empty page in a window of its own. */
  openPage(): Promise<BrowserPage> {
    // Pages open one after another, because nothing else tells which page belongs to which request.
    const opening = this.lastOpening.then(() => this.openNextPage());
    this.lastOpening = opening.catch(() => undefined);
    return opening;
  }

  /** Whether the address is that of the page with which windows begin. */
  isStartPage(url: string): boolean {
    try {
      return url.startsWith('file:') && fileURLToPath(url) === startPathOf(this.settings);
    } catch {
      return false; // A file address of another computer, or with an encoded separator.
    }
  }

  /** The browser chooses it by itself, and then has it among its arguments. At its start it has better things to do. */
  async learnWindowSystem(): Promise<void> {
    if (process.platform !== 'linux') return;
    const { commandLine } = await this.root.send('SystemInfo.getInfo');
    this.canRestoreWindows = !commandLine.includes('--ozone-platform=wayland');
  }

  async close(): Promise<void> {
    this.isClosing = true;
    await within(this.closePages(), PAGES_CLOSING_LIMIT_MS, 'The pages do not close.').catch(() => undefined);
    await this.browser.close();
  }

  /** A page that is closed may still write down what it holds; one that ends with the browser may not. */
  private async closePages(): Promise<void> {
    const { targetInfos } = await this.root.send('Target.getTargets', { filter: [{ type: 'page' }] });
    const openIds = new Set(targetInfos.map(({ targetId }) => targetId));
    if (openIds.size === 0) return;
    const allEnded = new Promise<void>((resolve) => {
      this.ended.subscribe(() => resolve());
      this.targetEnded.subscribe((targetId) => {
        openIds.delete(targetId);
        if (openIds.size === 0) resolve();
      });
    });
    for (const targetId of openIds) this.root.send('Target.closeTarget', { targetId }).catch(() => undefined);
    await allEnded;
  }

  private expectPage(): Promise<BrowserPage> {
    return new Promise((resolve) => {
      this.claim = resolve;
    });
  }

  private async openNextPage(): Promise<BrowserPage> {
    const { firstPage } = this;
    this.firstPage = undefined;
    const page = firstPage ?? this.expectPage();
    const asking = new AbortController();
    let removeListener = () => {};
    const failure = new Promise<never>((_, reject) => {
      removeListener = this.ended.subscribe(() => reject(new Error('The browser has ended.')));
      if (!firstPage) this.askForWindow(asking.signal).catch(reject);
    });
    const limit = wait(OPENING_LIMIT_MS, undefined, { ref: false }).then(() => {
      throw new Error('The browser opened no window in time.');
    });
    try {
      return await Promise.race([page, failure, limit]);
    } catch (error) {
      asking.abort();
      throw error;
    } finally {
      removeListener();
      this.claim = undefined;
    }
  }

  private async askForWindow(signal: AbortSignal): Promise<void> {
    const { settings } = this;
    writeStartPage(settings);
    if (settings.isWindowless) {
      const { href: url } = pathToFileURL(startPathOf(settings));
      await this.root.send('Target.createTarget', { url, newWindow: true });
      return;
    }
    restoreSingletonCookie(settings.profilePath);
    renameSingletonLock(settings.profilePath);
    const parameters = [...sharedArguments(settings), windowArgument(settings)];
    await once(spawn(settings.browserPath, parameters, { stdio: 'ignore', signal }), 'exit');
  }

  private async watchPages(): Promise<void> {
    this.root.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => this.admit(sessionId, targetInfo));
    this.root.on('Target.targetDestroyed', ({ targetId }) => this.targetEnded.emit(targetId));
    this.root.on('Fetch.requestPaused', (request) => this.admitRequest(request));
    // Together, because a browser that opens its first window takes its time for each answer.
    await Promise.all([
      this.root.send('Target.setDiscoverTargets', { discover: true }),
      this.root.send('Target.setAutoAttach', {
        autoAttach: true,
        waitForDebuggerOnStart: true,
        flatten: true,
        filter: [{ type: 'page' }],
      }),
      this.root.send('Fetch.enable', { patterns: [{ urlPattern: 'http*', resourceType: 'Document' }] }),
      followDownloads(this.root, (frameId, notice) => this.downloadEnded.emit(frameId, notice)),
    ]);
  }

  /** Why no window will come: the browser shows a page of its own instead, or keeps its pages from the host. */
  private async findRefusal(): Promise<Error | undefined> {
    const { targetInfos } = await this.root.send('Target.getTargets', { filter: [{}] });
    if (targetInfos.some(({ url }) => url.startsWith(PROFILE_PAGE)))
      return createRefusal(
        'It opens windows only after a log-in to the browser: an administrator demands it.',
      );
    // All pages that it gives away are attached.
    return targetInfos.some(({ type, attached }) => type === 'page' && !attached)
      ? createRefusal()
      : undefined;
  }

  /** The address of a new page is asked for before the order to close the page can arrive. */
  private admitRequest({ requestId, frameId }: Protocol.Fetch.RequestPausedEvent): void {
    const answer = this.strangerIds.has(frameId)
      ? this.root.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
      : this.root.send('Fetch.continueRequest', { requestId });
    answer.catch(() => undefined);
  }

  private admit(sessionId: string, { targetId, type, url, openerId }: Protocol.Target.TargetInfo): void {
    const session = this.root.connection()?.session(sessionId);
    // Hidden pages are of another type, and were attached on purpose.
    if (!session || type !== 'page') return;
    const { claim } = this;
    if (claim && !openerId && this.isStartPage(url)) {
      this.claim = undefined;
      claim({ session, targetId });
    } else {
      // Opened by a page or by the browser's own keys. It ends before it has shown or asked for anything.
      this.strangerIds.add(targetId);
      this.root.send('Target.closeTarget', { targetId }).catch(() => undefined);
      if (!openerId) this.strangerClosed.emit(url);
    }
  }
}
