import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync } from 'node:fs';
import type { Readable, Writable } from 'node:stream';
import { setTimeout as wait } from 'node:timers/promises';
import type { CDPSession, Protocol } from 'puppeteer-core';
import { Emitter } from '../../signal';
import { type BrowserSettings, browserArguments, sharedArguments } from './browser_arguments';
import { PipeTransport } from './pipe_transport';

/** A page of the browser. Before its first script it waits until its session lets it run. */
export interface BrowserPage {
  session: CDPSession;
  targetId: string;
}

const OPENING_LIMIT_MS = 30_000;
const CLOSING_LIMIT_MS = 5_000;
const PROFILE_RETRY_MS = 250;
const PROFILE_RETRIES = 20;
/** The browser's answers when another one still holds the profile. */
const PROFILE_IN_USE_CODES = [0, 21];
const KEPT_ERROR_LENGTH = 2_000;

function startProcess(settings: BrowserSettings): ChildProcess {
  return spawn(settings.browserPath, browserArguments(settings), {
    // Commands go to its file descriptor 3 and come from 4.
    stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
    // In a group of its own, so that Ctrl+C in a terminal reaches the host alone, which then ends in order.
    detached: process.platform !== 'win32',
  });
}

/**
 * The browser underneath: one process for all windows, from its start until the host ends it. It also ends by
 * itself when the host is gone, because its debugging pipe closes.
 */
export class BrowserProcess {
  readonly ended = new Emitter<[]>();
  /** A page or another part of the browser is gone. */
  readonly targetEnded = new Emitter<[targetId: string]>();
  /** Once true, no page may keep its window. */
  isClosing = false;
  private claim: ((page: BrowserPage) => void) | undefined;
  private lastOpening: Promise<unknown> = Promise.resolve();

  private constructor(
    private readonly settings: BrowserSettings,
    private readonly child: ChildProcess,
    readonly root: CDPSession,
    readonly version: string,
  ) {
    child.once('exit', () => this.ended.emit());
  }

  static async start(settings: BrowserSettings): Promise<BrowserProcess> {
    mkdirSync(settings.profilePath, { recursive: true });
    for (let retries = PROFILE_RETRIES; ; retries -= 1) {
      const child = startProcess(settings);
      let errors = '';
      child.stderr?.setEncoding('utf8').on('data', (text: string) => {
        errors = (errors + text).slice(-KEPT_ERROR_LENGTH);
      });
      const exit = new Promise<number>((resolve, reject) => {
        child.once('error', reject);
        child.once('exit', (code) => resolve(code ?? -1));
      });
      const connection = BrowserProcess.connect(settings, child).catch((error) => {
        errors ||= String(error);
        child.kill();
        return exit;
      });
      const started = await Promise.race([connection, exit]);
      if (typeof started !== 'number') return started;
      // The browser of a host that was just killed needs a moment to end.
      if (!PROFILE_IN_USE_CODES.includes(started) || retries === 0)
        throw new Error(`The browser ended with code ${started}. ${errors.trim()}`);
      await wait(PROFILE_RETRY_MS);
    }
  }

  private static async connect(settings: BrowserSettings, child: ChildProcess): Promise<BrowserProcess> {
    // Loaded while the browser starts, which takes longer.
    const { connect } = await import('puppeteer-core');
    const browser = await connect({
      transport: new PipeTransport(child.stdio[3] as Writable, child.stdio[4] as Readable),
      defaultViewport: null,
      protocolTimeout: 0,
      // Pages are driven through sessions of our own.
      targetFilter: () => false,
    });
    const root = await browser.target().createCDPSession();
    const { product } = await root.send('Browser.getVersion');
    const started = new BrowserProcess(settings, child, root, product);
    await started.watchPages();
    return started;
  }

  /** Opens an empty page in a window of its own. */
  openPage(): Promise<BrowserPage> {
    // One after another, because nothing else tells which page belongs to which request.
    const opening = this.lastOpening.then(() => this.openNextPage());
    this.lastOpening = opening.catch(() => undefined);
    return opening;
  }

  /** Opens a page that no window shows. It ends with the browser. */
  async openHiddenPage(): Promise<BrowserPage> {
    const { targetId } = await this.root.send('Target.createTarget', {
      url: 'about:blank',
      hidden: true,
      background: true,
    });
    const { sessionId } = await this.root.send('Target.attachToTarget', { targetId, flatten: true });
    const session = this.root.connection()?.session(sessionId);
    if (!session) throw new Error('The browser closed its hidden page.');
    return { session, targetId };
  }

  /** The empty page with which every window begins; the window system names the window's class after it. */
  get startUrl(): string {
    return `data:${this.settings.applicationName},`;
  }

  async close(): Promise<void> {
    this.isClosing = true;
    if (this.child.exitCode !== null || this.child.signalCode !== null) return;
    const exit = once(this.child, 'exit');
    this.root.send('Browser.close').catch(() => undefined);
    await Promise.race([exit, wait(CLOSING_LIMIT_MS, undefined, { ref: false })]);
    if (this.child.exitCode === null) this.child.kill('SIGKILL');
  }

  private async openNextPage(): Promise<BrowserPage> {
    const url = this.startUrl;
    const page = new Promise<BrowserPage>((resolve) => {
      this.claim = resolve;
    });
    let removeListener = () => {};
    const failure = new Promise<never>((_, reject) => {
      removeListener = this.ended.subscribe(() => reject(new Error('The browser has ended.')));
      if (this.settings.isWindowless) {
        this.root.send('Target.createTarget', { url, newWindow: true }).catch(reject);
        return;
      }
      // The browser opens a window without controls only for another start of itself, which hands over and
      // ends.
      spawn(this.settings.browserPath, [...sharedArguments(this.settings), `--app=${url}`], {
        stdio: 'ignore',
      }).once('error', reject);
    });
    const limit = wait(OPENING_LIMIT_MS, undefined, { ref: false }).then(() => {
      throw new Error('The browser opened no window in time.');
    });
    try {
      return await Promise.race([page, failure, limit]);
    } finally {
      removeListener();
      this.claim = undefined;
    }
  }

  private async watchPages(): Promise<void> {
    this.root.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => this.admit(sessionId, targetInfo));
    this.root.on('Target.targetDestroyed', ({ targetId }) => this.targetEnded.emit(targetId));
    await this.root.send('Target.setDiscoverTargets', { discover: true });
    await this.root.send('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      filter: [{ type: 'page' }],
    });
  }

  private admit(sessionId: string, { targetId, type, url, openerId }: Protocol.Target.TargetInfo): void {
    const session = this.root.connection()?.session(sessionId);
    // Hidden pages are of another type, and were attached on purpose.
    if (!session || type !== 'page') return;
    const { claim } = this;
    if (claim && !openerId && url === this.startUrl) {
      this.claim = undefined;
      claim({ session, targetId });
    } else {
      // Opened by a page or by the browser's own keys. It ends before it has shown or asked for anything.
      this.root.send('Target.closeTarget', { targetId }).catch(() => undefined);
    }
  }
}
