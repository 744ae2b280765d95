import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import type { CDPSession, Protocol } from 'puppeteer-core';
import type { BrowserViewNotice } from '../../../shared/api/browser_view';
import { messageOf } from '../../../shared/api/failure';
import type { Cookie } from '../../session_port';
import type {
  FileChoice,
  LoadedExtension,
  LoginChallenge,
  LoginCredentials,
  ProxyRules,
  ViewExtensionsPort,
  ViewPort,
  ViewSessionPort,
} from '../../view_port';
import type { WindowPort } from '../../window_port';
import { type ViewBrowserSettings, viewBrowserArguments } from '../browser/browser_arguments';
import { HiddenPage } from '../browser/hidden_page';
import { LaunchedBrowser } from '../browser/launched_browser';
import { catchMailAddresses, keepNoNotes, refuseOtherPrograms } from '../browser/profile_settings';
import type { ByteServer } from '../page/byte_server';
import { DriverView } from './driver_view';
import { writeLoginRefusal } from './login_refusal';
import { type OpenedWindow, ViewBrowser } from './view_browser';
import { ViewClipboard } from './view_clipboard';
import { findHeader, readMediaType, ViewDownloads } from './view_downloads';
import { loadError } from './view_navigation';
import type { WindowPicture } from './window_picture';

interface DriverViewSessionOptions {
  /** The settings of every browser for views, which also has to know when the host itself has ended. */
  getSettings(partition: string): Promise<ViewBrowserSettings>;
  byteServer: ByteServer;
  /** Holds the system's clipboard. */
  hiddenPage: HiddenPage;
  getPicture(window: WindowPort): WindowPicture;
  /** Ports of the own computer that no page may reach; see `protectPorts`. */
  protectedPorts: ReadonlySet<number>;
  answerLogin(challenge: LoginChallenge): LoginCredentials | undefined;
  chooseFiles(kind: FileChoice): Promise<string[]>;
  getDownloadsFolder(): string;
  onSaved(path: string): void;
  /** macOS has brought this to the browser behind the views. */
  takeSystemRequest(url: string, browserPath: string): void;
}

interface Started {
  browser: ViewBrowser;
  hiddenPage: HiddenPage;
  clipboard: ViewClipboard;
  downloads: ViewDownloads;
  /** The host's own, which is no user's; an older browser loads none. */
  ownExtensionId: string | undefined;
}

/** Without pages a browser still holds hundreds of megabytes. */
const UNUSED_LIMIT_MS = 5 * 60_000;

const noExtensions = (error: unknown) =>
  new Error(`This browser can't manage extensions; a newer version can. (${messageOf(error)})`);

/**
 * One partition: a browser of its own with its own profile, so that cookies, storage, proxy and extensions last
 * and touch no other partition. It runs from the first view on, and ends when it has had none for a while.
 */
export class DriverViewSession implements ViewSessionPort, ViewExtensionsPort {
  readonly extensions: ViewExtensionsPort = this;
  private proxy: ProxyRules | undefined;
  private running: Promise<Started> | undefined;
  private downloads: ViewDownloads | undefined;
  private ending: Promise<void> | undefined;
  private unusedTimer: NodeJS.Timeout | undefined;
  /** From the browser before, without a time at which they end. */
  private passingCookies: Protocol.Network.Cookie[] = [];
  private readonly views = new Set<DriverView>();

  constructor(
    readonly partition: string,
    private readonly options: DriverViewSessionOptions,
  ) {}

  get root(): Promise<CDPSession> | undefined {
    return this.running?.then(({ browser }) => browser.root);
  }

  createView(): ViewPort {
    return this.openView();
  }

  private openView(opened?: OpenedWindow): ViewPort {
    const { options } = this;
    const view: DriverView = new DriverView(
      {
        getBrowser: async () => (await this.start()).browser,
        getClipboard: async () => (await this.start()).clipboard,
        getPicture: options.getPicture,
        answerLogin: (challenge) => this.answerLogin(challenge),
        chooseFiles: options.chooseFiles,
        download: (url, from) => this.download(url, from),
        showOpened: (window) => this.openView(window),
      },
      opened,
    );
    this.views.add(view);
    view.destroyed.subscribe(() => {
      this.views.delete(view);
      this.endWhenUnused();
    });
    // The clipboard's first use takes long, and the user's first copy is not to wait for it.
    const stop = view.loaded.subscribe(() => {
      stop();
      this.running?.then(({ clipboard }) => clipboard.watch()).catch(() => undefined);
    });
    return view;
  }

  async setProxy(rules: ProxyRules | undefined): Promise<void> {
    const isSame = rules?.server === this.proxy?.server && rules?.bypass === this.proxy?.bypass;
    if (!isSame && this.running)
      throw new Error('The proxy of a session can change only before its first page.');
    this.proxy = rules;
  }

  async getCookies(url: string): Promise<Cookie[]> {
    if (!this.running) return [];
    return (await this.running).hiddenPage.getCookies(url);
  }

  /** Called when there are further ones. */
  protectPorts(): void {
    this.running
      ?.then(({ browser }) => browser.protectPorts(this.options.protectedPorts))
      .catch(() => undefined);
  }

  listDownloads(): string[] {
    return this.downloads?.listAwaited() ?? [];
  }

  async list(): Promise<LoadedExtension[]> {
    if (!this.running) return [];
    const { browser, ownExtensionId } = await this.running;
    const { extensions } = await browser.root.send('Extensions.getExtensions').catch((error) => {
      throw noExtensions(error);
    });
    return extensions
      .filter(({ id }) => id !== ownExtensionId)
      .map(({ id, name, version, path }) => ({ id, name, version, path }));
  }

  async load(path: string): Promise<LoadedExtension> {
    const { browser } = await this.start();
    const { id } = await browser.root.send('Extensions.loadUnpacked', { path });
    const loaded = (await this.list()).find((extension) => extension.id === id);
    return loaded ?? { id, path, name: '', version: '' };
  }

  async remove(id: string): Promise<void> {
    const { browser } = await this.start();
    await browser.root.send('Extensions.uninstall', { id });
  }

  async close(): Promise<void> {
    const started = await this.running?.catch(() => undefined);
    await started?.browser.browser.close();
  }

  /** The while begins anew with each call. */
  private endWhenUnused(): void {
    clearTimeout(this.unusedTimer);
    this.unusedTimer = setTimeout(async () => {
      const started = await this.running?.catch(() => undefined);
      if (!started || this.views.size > 0) return;
      if (started.downloads.isBusy) this.endWhenUnused();
      else
        this.ending ??= this.rest(started).finally(() => {
          this.ending = undefined;
        });
    }, UNUSED_LIMIT_MS).unref();
  }

  /** Cookies that last until the browser closes are kept as long as the application runs: nobody sees this one close. */
  private async rest({ browser }: Started): Promise<void> {
    const answer = await browser.root.send('Storage.getCookies').catch(() => undefined);
    this.passingCookies = answer?.cookies.filter(({ session }) => session) ?? [];
    await browser.browser.close();
  }

  private async start(): Promise<Started> {
    await this.ending;
    this.endWhenUnused();
    this.running ??= this.launch().catch((error) => {
      this.running = undefined;
      throw error;
    });
    return this.running;
  }

  private async launch(): Promise<Started> {
    const { options, partition, proxy } = this;
    const settings = await options.getSettings(partition);
    const { browserPath, profilePath } = settings;
    catchMailAddresses(profilePath);
    keepNoNotes(profilePath);
    refuseOtherPrograms(profilePath);
    const launched = await LaunchedBrowser.start({
      browserPath,
      profilePath,
      arguments: viewBrowserArguments({ ...settings, proxy }),
    });
    launched.ended.subscribe(() => {
      this.running = undefined;
      this.downloads = undefined;
    });
    const browser = new ViewBrowser(launched);
    if (process.platform === 'darwin')
      browser.strangerClosed.subscribe((url) => options.takeSystemRequest(url, browserPath));
    const folder = join(profilePath, 'unfinished-downloads');
    mkdirSync(folder, { recursive: true });
    const downloads = new ViewDownloads({
      root: launched.root,
      folder,
      announce: async (frameId, download) => {
        // A window that was there for a file alone may have shown nothing.
        const view = this.findView(frameId) ?? this.findView(browser.findOpener(frameId));
        return view?.offerDownload(frameId, download) ?? false;
      },
      getTargetFolder: options.getDownloadsFolder,
      onSlow: (name, frameId) => void this.tell(frameId, { kind: 'saving', name }),
      onBroken: (name, frameId) => void this.tell(frameId, { kind: 'unsaved', name }),
      onSaved: (path, frameId, name) => {
        // Who looks at the page is told there.
        if (!this.tell(frameId, { kind: 'saved', path, name })) options.onSaved(path);
      },
    });
    this.downloads = downloads;
    const ownExtension = launched.root
      .send('Extensions.loadUnpacked', { path: writeLoginRefusal(profilePath) })
      .catch(() => undefined);
    await Promise.all([
      ownExtension,
      browser.watchPages(),
      browser.protectPorts(options.protectedPorts),
      downloads.watch(),
      // Cookies go in one by one, because a refused one would take the others along.
      ...this.passingCookies
        .splice(0)
        .map((cookie) =>
          launched.root.send('Storage.setCookies', { cookies: [cookie] }).catch(() => undefined),
        ),
    ]);
    const hiddenPage = new HiddenPage(
      () => launched.openHiddenPage(),
      async () => launched.root,
      options.byteServer,
    );
    const clipboard = new ViewClipboard(options.hiddenPage, hiddenPage);
    return { browser, downloads, hiddenPage, clipboard, ownExtensionId: (await ownExtension)?.id };
  }

  private findView(frameId: string | undefined): DriverView | undefined {
    return [...this.views].find((view) => frameId !== undefined && view.hasFrame(frameId));
  }

  /** Answers whether somebody looks at the page. Of a window that was there for a file alone, its opener is left. */
  private tell(frameId: string, notice: BrowserViewNotice): boolean {
    const view = this.findView(frameId);
    return (view ? [view] : [...this.views]).some((one) => one.tell(notice));
  }

  private answerLogin({
    source,
    origin,
  }: Protocol.Fetch.AuthChallenge): Protocol.Fetch.AuthChallengeResponse {
    const { hostname, port, protocol } = new URL(origin);
    const credentials = this.options.answerLogin({
      partition: this.partition,
      isProxy: source === 'Proxy',
      host: hostname,
      port: Number(port) || (protocol === 'https:' ? 443 : 80),
    });
    return credentials ? { response: 'ProvideCredentials', ...credentials } : { response: 'CancelAuth' };
  }

  /** A page of its own takes the address, and the browser believes that the server wants it to be saved. */
  private async download(url: string, view: DriverView): Promise<void> {
    const { browser, downloads } = await this.start();
    const page = await browser.browser.openHiddenPage();
    const { session, targetId } = page;
    let status: number | undefined;
    session.on('Fetch.requestPaused', (answer) => {
      const { requestId, responseErrorReason, responseStatusCode, responseHeaders = [] } = answer;
      status = responseStatusCode;
      if (responseErrorReason) {
        session.send('Fetch.continueRequest', { requestId }).catch(() => undefined);
        return;
      }
      const disposition = (findHeader(answer, 'content-disposition') ?? '').replace(/^[^;]*/, 'attachment');
      downloads.expect(targetId, {
        mediaType: readMediaType(answer),
        announce: (download) => view.downloadStarted.emit(download),
      });
      const headers = responseHeaders.filter(({ name }) => name.toLowerCase() !== 'content-disposition');
      session
        .send('Fetch.continueResponse', {
          requestId,
          responseCode: responseStatusCode,
          responseHeaders: [...headers, { name: 'Content-Disposition', value: disposition }],
        })
        .catch(() => undefined);
    });
    try {
      await session.send('Fetch.enable', {
        patterns: [{ urlPattern: '*', resourceType: 'Document', requestStage: 'Response' }],
      });
      const { errorText, isDownload } = await session.send('Page.navigate', { url, referrer: view.url });
      // The browser gives the page up for the file.
      if (!isDownload || (errorText && errorText !== 'net::ERR_ABORTED'))
        throw status && status >= 400
          ? new Error(`The server answers with status ${status} for '${url}'`)
          : loadError(errorText ?? 'ERR_EMPTY_RESPONSE', url);
    } catch (error) {
      downloads.forget(targetId);
      throw error;
    } finally {
      void browser.closePage(page);
    }
  }
}
