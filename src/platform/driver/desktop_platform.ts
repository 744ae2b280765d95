import { basename, dirname, join } from 'node:path';
import { messageOf } from '../../shared/api/failure';
import type { Platform } from '../platform';
import type { BrowserSettings } from './browser/browser_arguments';
import { BrowserProcess } from './browser/browser_process';
import { Workshop } from './browser/workshop';
import { DriverApp } from './driver_app';
import { DriverSession } from './driver_session';
import { Bridge } from './page/bridge';
import { ByteRoad } from './page/byte_road';
import { showSystemOpenDialog } from './system/open_dialog';
import { ProcessMeter } from './system/process_meter';
import { openWithSystem, revealWithSystem } from './system/system_shell';
import { DriverViews } from './view/driver_views';
import { DriverWindows } from './window/driver_windows';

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
}

/** The desktop on Node and an installed browser, both of which start once the instance lock is taken. */
export function createDesktopPlatform(options: DesktopOptions): Platform {
  const { isWindowless } = options;
  let browser: Promise<BrowserProcess> | undefined;

  const getBrowserSettings = (profileName: string): BrowserSettings => ({
    browserPath: options.browserPath,
    profilePath: join(app.getPath('sessionData'), profileName),
    applicationName: app.getName().replace(/[^\w-]/g, '') || 'application',
    isWindowless,
    extraArguments: options.browserArguments ?? [],
  });

  function getBrowser(): Promise<BrowserProcess> {
    browser ??= BrowserProcess.start(getBrowserSettings('browser'));
    return browser;
  }
  const getRoot = async () => (await getBrowser()).root;

  const byteRoad = new ByteRoad();
  const workshop = new Workshop(async () => (await getBrowser()).browser.openHiddenPage(), getRoot, byteRoad);
  const sessions = new Map<string | undefined, DriverSession>();
  function getSession(partition?: string): DriverSession {
    const session =
      sessions.get(partition) ??
      new DriverSession(partition, { getRoot, getCookies: (url) => workshop.getCookies(url) });
    sessions.set(partition, session);
    return session;
  }

  const bridge = new Bridge();
  const windows = new DriverWindows({
    bridge,
    byteRoad,
    isWindowless,
    getBrowser,
    getSession,
    getZoomFile: () => join(app.getPath('userData'), 'zoom'),
    quit: () => app.quit(),
  });
  const views = new DriverViews({
    async getSettings() {
      const { browser } = await getBrowser();
      return {
        ...getBrowserSettings('browser-views'),
        userAgent: browser.userAgent.replace('Headless', ''),
      };
    },
    byteRoad,
    workshop,
    runMenuKeys: (keys, window) => windows.runKeys(keys, window),
    async chooseFiles(isMultiple) {
      if (isWindowless) return [];
      const properties = isMultiple ? (['openFile', 'multiSelections'] as const) : (['openFile'] as const);
      const request = { properties: [...properties] };
      return (await showSystemOpenDialog(request, (field) => windows.chooseFiles(field))).filePaths;
    },
    getDownloadsFolder: () => app.getPath('downloads'),
    onSaved: (path) => app.notify({ title: basename(path), body: dirname(path) }),
  });
  const processMeter = new ProcessMeter(async () => [await getRoot(), ...(await views.getRoots())]);
  const app: DriverApp = new DriverApp({
    version: options.version,
    isPackaged: options.isPackaged,
    applicationPath: options.applicationPath,
    resourcesPath: options.resourcesPath,
    isWindowless,
    start,
    async closeBrowser() {
      await Promise.allSettled([views.close(), browser?.then((started) => started.close())]);
    },
    measureProcesses: () => processMeter.measure(),
    focusWindow: () => windows.focusLast(),
    applyMenu: (menu) => windows.setMenu(menu),
    useMenuItem: (item, window) => windows.useMenuItem(item, window),
    setDockTile: (tile) => {
      getRoot()
        .then((root) => root.send('Browser.setDockTile', tile))
        .catch(() => undefined);
    },
  });
  windows.allClosed.subscribe(() => {
    if (!app.isExiting) app.allWindowsClosed.emit();
  });

  function start(): void {
    // At once: whatever else the application starts can start beside it.
    getBrowser().then(
      (started) => {
        app.runtimeVersion = started.browser.version;
        started.ended.subscribe(() => windows.endAll());
      },
      (error) => {
        console.error(`The browser could not be started. ${messageOf(error)}`);
        app.fail();
      },
    );
    setImmediate(() => {
      app.isReady = true;
      app.ready.emit();
    });
  }

  return {
    app,
    windows,
    bridge,
    views,
    sessions: { default: getSession(), fromPartition: getSession },
    desktop: {
      clipboard: workshop,
      async showOpenDialog(window, request) {
        if (isWindowless) throw new Error('Without a display there is no dialog to choose files.');
        return showSystemOpenDialog(request, (field) => windows.chooseFiles(field, window));
      },
      async decodeImage(bytes) {
        const png = await workshop.toPng(bytes);
        return { isEmpty: png === undefined, toPng: () => png ?? new Uint8Array() };
      },
      openExternal: openWithSystem,
      openPath: openWithSystem,
      showItemInFolder(path) {
        revealWithSystem(path).catch(() => undefined);
      },
    },
  };
}
