import { spawn } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { mkdirSync } from 'node:fs';
import type { Browser, CDPSession, Protocol } from 'puppeteer-core';
import { Emitter } from '../signal';

export interface BrowserSettings {
  browserPath: string;
  profilePath: string;
  /** Without a display; windows behave the same otherwise. */
  isWindowless: boolean;
  extraArguments: string[];
}

export interface NewPageRequest {
  width: number;
  height: number;
  backgroundColor: string;
}

/** A page that has not run anything yet: it goes on when its session is told to. */
export interface NewPage {
  session: CDPSession;
  targetId: string;
}

const DISABLED_FEATURES = [
  'AutofillServerCommunication',
  'CertificateTransparencyComponentUpdater',
  'InterestFeedContentSuggestions',
  'MediaRouter',
  'OptimizationHints',
  'Translate',
];

function browserArguments(settings: BrowserSettings): string[] {
  return [
    `--user-data-dir=${settings.profilePath}`,
    // Interface pages are files, and module scripts load from files only with this.
    '--allow-file-access-from-files',
    '--no-first-run',
    '--no-default-browser-check',
    '--disable-background-networking',
    '--disable-breakpad',
    '--disable-client-side-phishing-detection',
    '--disable-component-extensions-with-background-pages',
    '--disable-component-update',
    '--disable-default-apps',
    '--disable-domain-reliability',
    '--disable-extensions',
    '--disable-search-engine-choice-screen',
    '--disable-sync',
    '--metrics-recording-only',
    '--no-pings',
    '--no-service-autorun',
    '--password-store=basic',
    // A hidden or covered window keeps receiving events and must stay quick.
    '--disable-background-timer-throttling',
    '--disable-backgrounding-occluded-windows',
    '--disable-renderer-backgrounding',
    `--disable-features=${DISABLED_FEATURES.join(',')}`,
    ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
    ...(settings.isWindowless ? ['--headless=new', '--hide-scrollbars'] : []),
    ...settings.extraArguments,
  ];
}

/** The browser underneath: one process for all windows, alive as long as the host wants it. */
export class BrowserProcess {
  readonly ended = new Emitter<[]>();
  /** A page that nobody here asked for: it waits, and whoever listens decides about it. */
  readonly strangerAppeared = new Emitter<[NewPage, Protocol.Target.TargetInfo]>();
  private readonly expected = new Map<string, (page: NewPage) => void>();

  private constructor(
    private readonly settings: BrowserSettings,
    private readonly browser: Browser,
    readonly root: CDPSession,
  ) {
    browser.on('disconnected', () => this.ended.emit());
  }

  static async start(settings: BrowserSettings): Promise<BrowserProcess> {
    mkdirSync(settings.profilePath, { recursive: true });
    const { launch } = await import('puppeteer-core');
    const browser = await launch({
      executablePath: settings.browserPath,
      pipe: true,
      ignoreDefaultArgs: true,
      // Without a first window the browser also stays when its last window closes.
      args: [...browserArguments(settings), '--no-startup-window'],
      userDataDir: settings.profilePath,
      defaultViewport: null,
      waitForInitialPage: false,
      handleSIGHUP: false,
      handleSIGINT: false,
      handleSIGTERM: false,
    });
    const root = await browser.target().createCDPSession();
    const started = new BrowserProcess(settings, browser, root);
    await started.watchPages();
    return started;
  }

  get processId(): number | undefined {
    return this.browser.process()?.pid;
  }

  async openPage(request: NewPageRequest): Promise<NewPage> {
    const mark = randomBytes(16).toString('hex');
    const address = `data:text/html,<!--${mark}--><body style="background:${encodeURIComponent(request.backgroundColor)}">`;
    const page = new Promise<NewPage>((resolve) => this.expected.set(mark, resolve));
    if (this.settings.isWindowless) {
      await this.root.send('Target.createTarget', {
        url: address,
        newWindow: true,
        width: request.width,
        height: request.height,
      });
    } else {
      this.openWindow(address);
    }
    return page;
  }

  /** The browser opens windows without controls only for another start of itself, which hands over and ends. */
  private openWindow(address: string): void {
    spawn(this.settings.browserPath, [...browserArguments(this.settings), `--app=${address}`], {
      stdio: 'ignore',
    });
  }

  async close(): Promise<void> {
    await this.browser.close();
  }

  private async watchPages(): Promise<void> {
    this.root.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
      const session = this.root.connection()?.session(sessionId);
      if (!session) return;
      const page = { session, targetId: targetInfo.targetId };
      const mark = /<!--([0-9a-f]+)-->/.exec(targetInfo.url)?.[1] ?? '';
      const claim = this.expected.get(mark);
      this.expected.delete(mark);
      if (claim) claim(page);
      else this.strangerAppeared.emit(page, targetInfo);
    });
    await this.root.send('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      filter: [{ type: 'page' }],
    });
  }
}
