import { join } from 'node:path';
import { messageOf } from '../../shared/api/failure';
import { type BrowserSettings, windowIdOf } from './browser/browser_arguments';
import { BrowserProcess } from './browser/browser_process';
import { findSnapFolder, reachableProfilePath } from './browser/snap_folder';
import { DriverApp } from './driver_app';
import { WindowZoom } from './window/window_zoom';

interface DesktopOptions {
  /** An installed browser of the Chromium family. */
  browserPath: string;
  version: string;
  isPackaged: boolean;
  /** The folder that holds the application's own files. */
  applicationPath: string;
  resourcesPath: string;
  /** Without a display: nothing is drawn on a screen, everything else behaves the same. */
  isWindowless: boolean;
  /** Further arguments for the browser. */
  browserArguments?: string[];
  /** Answers the source of what a window shows before its first page. */
  buildStartPage?(): string;
  firstWindowSize?: { width: number; height: number };
}

/** The application itself and its browser, which starts as soon as the application has its lock. */
export interface DesktopStart {
  readonly app: DriverApp;
  readonly isWindowless: boolean;
  getBrowser(): Promise<BrowserProcess>;
  getBrowserSettings(profileName: string): BrowserSettings;
  readonly zoom: WindowZoom;
}

/** A browser that crashes again so soon stays off. */
const REOPENING_PAUSE_MS = 60_000;

/** Kept small: everything else can load while the browser starts. */
export function startDesktop(options: DesktopOptions): DesktopStart {
  const { isWindowless } = options;
  const browserFolder = findSnapFolder(options.browserPath);
  let browser: Promise<BrowserProcess> | undefined;
  const getBrowserSettings = (profileName: string): BrowserSettings => ({
    browserPath: options.browserPath,
    profilePath: reachableProfilePath(join(app.getPath('sessionData'), profileName), browserFolder),
    applicationName: app.getName().replace(/[^\w-]/g, '') || 'application',
    isWindowless,
    extraArguments: options.browserArguments ?? [],
    buildStartPage: options.buildStartPage ?? (() => '<!doctype html>'),
    firstWindowSize: options.firstWindowSize,
  });
  const getBrowser = () => {
    browser ??= BrowserProcess.start(getBrowserSettings('browser'), zoom.factor);
    return browser;
  };
  const zoom = new WindowZoom(() => join(app.getPath('userData'), 'zoom'));

  let lastReopeningMs = Number.NEGATIVE_INFINITY;
  function leaveBrowser(crash: string | undefined): void {
    if (crash === undefined || app.isExiting) {
      app.endWindows();
      return;
    }
    const now = performance.now();
    const isRepeated = now - lastReopeningMs < REOPENING_PAUSE_MS;
    lastReopeningMs = now;
    console.error(`The browser with the windows has crashed${isRepeated ? ' again' : ''}: ${crash}`);
    if (isRepeated) {
      app.endWindows({ hasFailed: true });
      return;
    }
    browser = undefined;
    startBrowser();
    app.reopenWindows();
  }

  function startBrowser(): void {
    getBrowser().then(
      (started) => {
        app.runtimeVersion = started.browser.version;
        started.ended.subscribe((_, crash) => leaveBrowser(crash));
        if (process.platform === 'darwin')
          started.strangerClosed.subscribe((url) => app.takeSystemRequest(url, options.browserPath));
      },
      (error) => {
        console.error(`The browser could not be started. ${messageOf(error)}`);
        app.fail();
      },
    );
  }
  const app: DriverApp = new DriverApp({
    version: options.version,
    isPackaged: options.isPackaged,
    applicationPath: options.applicationPath,
    resourcesPath: options.resourcesPath,
    isWindowless,
    browserFolder,
    getWindowId: () => windowIdOf(getBrowserSettings('browser')),
    startBrowser,
    closeBrowser: async () => (await browser)?.close(),
    setDockTile(tile) {
      getBrowser()
        .then(({ root }) => root.send('Browser.setDockTile', tile))
        .catch(() => undefined);
    },
  });
  return { app, isWindowless, getBrowser, getBrowserSettings, zoom };
}
