import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync } from 'node:fs';
import type { Readable, Writable } from 'node:stream';
import { setTimeout as wait } from 'node:timers/promises';
import type { CDPSession } from 'puppeteer-core';
import { Emitter } from '../../signal';
import { browserEnvironment } from './browser_environment';
import { PipeTransport } from './pipe_transport';
import { findForeignLock, renameSingletonLock } from './singleton_lock';

/** A page of the browser. Before its first script it waits until its session lets it run. */
export interface BrowserPage {
  session: CDPSession;
  targetId: string;
}

interface BrowserLaunch {
  browserPath: string;
  profilePath: string;
  arguments: string[];
}

/** Several times what a first start takes with a thirteenth of one processor core. */
const ANSWER_LIMIT_MS = 120_000;
const CLOSING_LIMIT_MS = 5_000;
const PROFILE_RETRY_MS = 250;
const PROFILE_LIMIT_MS = 5_000;
/** The browser's answers when another one still holds the profile. With the first it has opened a window there. */
const [HANDED_OVER, PROFILE_IN_USE] = [0, 21];
const KEPT_ERROR_LENGTH = 2_000;

const CLOSED_WINDOWS =
  "It doesn't let tessarin into its windows: an administrator may have forbidden its developer tools.";
/** What a browser says that will never show a page, and why it won't. Not every system lets it be heard. */
const REFUSALS = [
  ['remote debugging is disallowed', CLOSED_WINDOWS],
  [
    'Headless mode is disallowed',
    'The browser may not run without a visible window: an administrator has forbidden it.',
  ],
] as const;

/** Why a browser is given up whose first window would stay empty, or never come. */
export const createRefusal = (reason: string = CLOSED_WINDOWS) =>
  new Error(`${reason} Name another browser in TESSARIN_BROWSER_PATH.`);

function startProcess(launch: BrowserLaunch): ChildProcess {
  return spawn(launch.browserPath, launch.arguments, {
    // Commands go to its file descriptor 3 and come from 4.
    stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
    env: browserEnvironment(process.env, process.platform),
    // In a group of its own, so that Ctrl+C in a terminal reaches the host alone, which then ends in order.
    detached: process.platform !== 'win32',
  });
}

/**
 * A browser that the host has started, from then until the host ends it. It also ends by itself when the host
 * is gone, because its debugging pipe closes.
 */
export class LaunchedBrowser {
  /**
   * By itself, unless the host has closed it, and with the reason if it crashed. When the user's session ends or the
   * display goes away, it ends in order.
   */
  readonly ended = new Emitter<[isByItself: boolean, crash: string | undefined]>();
  private isClosing = false;

  private constructor(
    private readonly child: ChildProcess,
    /** Speaks for the browser as a whole. */
    readonly root: CDPSession,
    readonly version: string,
    readonly userAgent: string,
    getErrors: () => string,
  ) {
    child.once('exit', (code, signal) => {
      const isByItself = !this.isClosing;
      const reasons = getErrors().match(/^.*:FATAL:.*$/gm) ?? [];
      const crash = [signal ?? `code ${code}`, ...reasons].join('\n');
      this.ended.emit(isByItself, isByItself && code !== 0 ? crash : undefined);
    });
  }

  static async start(launch: BrowserLaunch): Promise<LaunchedBrowser> {
    mkdirSync(launch.profilePath, { recursive: true });
    renameSingletonLock(launch.profilePath);
    let pause = PROFILE_RETRY_MS;
    let waited = 0;
    for (;;) {
      const child = startProcess(launch);
      // Before it listens to its pipe, it may not even notice that the host is gone.
      const endWithHost = () => child.kill('SIGKILL');
      process.once('exit', endWithHost);
      let errors = '';
      let limit: NodeJS.Timeout | undefined;
      const refusal = new Promise<never>((_, reject) => {
        limit = setTimeout(
          () => reject(findForeignLock(launch.profilePath) ?? createRefusal()),
          ANSWER_LIMIT_MS,
        );
        child.stderr?.setEncoding('utf8').on('data', (text: string) => {
          errors = (errors + text).slice(-KEPT_ERROR_LENGTH);
          for (const [said, reason] of REFUSALS) if (errors.includes(said)) reject(createRefusal(reason));
        });
      });
      const exit = new Promise<number>((resolve, reject) => {
        child.once('error', reject);
        child.once('exit', (code) => resolve(code ?? -1));
      });
      const connection = LaunchedBrowser.connect(child, () => errors).catch((error) => {
        errors ||= String(error);
        child.kill();
        return exit;
      });
      const started = await Promise.race([connection, exit, refusal])
        .catch((error) => {
          child.kill('SIGKILL');
          throw error;
        })
        .finally(() => {
          clearTimeout(limit);
          process.off('exit', endWithHost);
        });
      if (typeof started !== 'number') return started;
      // The browser of a host that was just killed needs a moment to end.
      const isInUse = started === HANDED_OVER || started === PROFILE_IN_USE;
      const foreignLock = started === PROFILE_IN_USE && findForeignLock(launch.profilePath);
      if (foreignLock) throw foreignLock;
      if (!isInUse || waited + pause > PROFILE_LIMIT_MS)
        throw new Error(`The browser ended with code ${started}. ${errors.trim()}`);
      await wait(pause);
      waited += pause;
      if (started === HANDED_OVER) pause *= 2;
    }
  }

  private static async connect(child: ChildProcess, getErrors: () => string): Promise<LaunchedBrowser> {
    // Loaded while the browser starts, and without the rest of the library, which is larger than the whole host.
    const { Connection } = await import('puppeteer-core/internal/cdp/Connection.js');
    const transport = new PipeTransport(child.stdio[3] as Writable, child.stdio[4] as Readable);
    const connection = new Connection('', transport, 0, 0);
    const { sessionId } = await connection.send('Target.attachToBrowserTarget');
    const root = connection.session(sessionId);
    if (!root) throw new Error('The browser has no session for itself.');
    const { product, userAgent } = await root.send('Browser.getVersion');
    return new LaunchedBrowser(child, root, product, userAgent, getErrors);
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

  async close(): Promise<void> {
    this.isClosing = true;
    if (this.child.exitCode !== null || this.child.signalCode !== null) return;
    const exit = once(this.child, 'exit');
    this.root.send('Browser.close').catch(() => undefined);
    await Promise.race([exit, wait(CLOSING_LIMIT_MS, undefined, { ref: false })]);
    if (this.child.exitCode === null) this.child.kill('SIGKILL');
  }
}
