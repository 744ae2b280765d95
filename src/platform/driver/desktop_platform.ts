import { join } from 'node:path';
import type { PagePort } from '../page_port';
import type { Platform } from '../platform';
import { Emitter } from '../signal';
import type { WindowOptions, WindowPort, WindowsPort } from '../window_port';
import { Bridge } from './bridge';
import { BrowserProcess } from './browser_process';
import { ByteRoad } from './byte_road';
import { DriverApp } from './driver_app';
import { DriverPage } from './driver_page';
import { DriverWindow } from './driver_window';

export interface DesktopOptions {
  browserPath: string;
  version: string;
  isPackaged: boolean;
  /** The folder that holds the application's own files. */
  applicationPath: string;
  resourcesPath: string;
  /** Without a display: the browser draws nothing on a screen, everything else behaves the same. */
  isWindowless: boolean;
  /** Further arguments for the browser. */
  browserArguments?: string[];
}

/** The desktop on Node and an installed Chromium-family browser. It becomes ready after the current turn. */
export function createDesktopPlatform(options: DesktopOptions): Platform {
  const app = new DriverApp({
    version: options.version,
    isPackaged: options.isPackaged,
    applicationPath: options.applicationPath,
    resourcesPath: options.resourcesPath,
    sealer: {
      isAvailable: () => false,
      seal: notYet('sealing'),
      unseal: notYet('sealing'),
    },
  });
  const bridge = new Bridge();
  const byteRoad = new ByteRoad();
  const windows = new Set<DriverWindow>();
  const pageCreated = new Emitter<[PagePort]>();
  let browser: Promise<BrowserProcess> | undefined;
  let lastPageId = 0;

  function startBrowser(): Promise<BrowserProcess> {
    browser ??= BrowserProcess.start({
      browserPath: options.browserPath,
      profilePath: join(app.getPath('sessionData'), 'browser'),
      isWindowless: options.isWindowless,
      extraArguments: options.browserArguments ?? [],
    });
    return browser;
  }

  function createWindow(request: WindowOptions): WindowPort {
    lastPageId += 1;
    const opening = startBrowser().then((process) => process.openPage(request));
    const page = new DriverPage({
      id: lastPageId,
      bridge,
      byteRoad,
      bridgeScriptPath: request.bridgeScriptPath,
      opening,
    });
    const window = new DriverWindow({
      page,
      root: () => startBrowser().then((process) => process.root),
      targetId: opening.then(({ targetId }) => targetId),
      title: request.title,
      size: { width: request.width, height: request.height },
    });
    windows.add(window);
    window.closed.subscribe(() => {
      windows.delete(window);
      if (windows.size === 0) app.allWindowsClosed.emit();
    });
    pageCreated.emit(page);
    return window;
  }

  setImmediate(async () => {
    const process = await startBrowser();
    const { product } = await process.root.send('Browser.getVersion');
    app.becomeReady(product);
  });

  return {
    app,
    bridge,
    windows: {
      create: createWindow,
      getFocused: () => [...windows].find((window) => window.isFocused),
      getAll: () => [...windows],
      pageCreated,
    } satisfies WindowsPort,
    sessions: {
      default: createSession(undefined),
      fromPartition: createSession,
    },
    desktop: {
      clipboard: {
        writeText: notYet('clipboard'),
        readText: notYet('clipboard'),
        writePng: notYet('clipboard'),
        readPng: notYet('clipboard'),
      },
      showOpenDialog: notYet('dialogs'),
      decodeImage: notYet('images'),
      openExternal: notYet('openExternal'),
      openPath: notYet('openPath'),
      showItemInFolder: notYet('showItemInFolder'),
    },
  };
}

function notYet(name: string): () => never {
  return () => {
    throw new Error(`The desktop driver has no ${name} yet.`);
  };
}

function createSession(partition: string | undefined) {
  return {
    partition,
    setPermissionRequestRule() {},
    setPermissionCheckRule() {},
    setLoopbackHeaderRule() {},
    getCookies: notYet('cookies'),
  };
}
