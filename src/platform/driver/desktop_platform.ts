/*
 * Builds the desktop platform around an application and a browser that have been started
 * elsewhere. Its parts are created without waiting for that browser: they receive functions that
 * await it when they need it. Windows, views and the page helpers share one byte server, and views
 * also use the hidden page. At the end the windows and views are handed to the application, which
 * can't become ready without them.
 */
import { basename, dirname } from 'node:path';
import type { Platform } from '../platform';
import { HiddenPage } from './browser/hidden_page';
import type { DesktopStart } from './desktop_start';
import { DriverSession } from './driver_session';
import { Bridge } from './page/bridge';
import { ByteServer } from './page/byte_server';
import { showSystemOpenDialog } from './system/open_dialog';
import { ProcessMeter } from './system/process_meter';
import { openWithSystem, revealWithSystem } from './system/system_shell';
import { DriverViews } from './view/driver_views';
import { DriverWindows } from './window/driver_windows';

const noDialog = () => new Error('Without a display there is no dialog to choose files.');

/** The desktop on Node and an installed browser, both of which start once the instance lock is taken. */
export function createDesktopPlatform(start: DesktopStart): Platform {
  const { app, isWindowless, getBrowser, getBrowserSettings } = start;
  // Asks for the browser on each call instead of keeping its root, because a crashed browser is
  // replaced and a kept root would belong to the ended process.
  const getRoot = async () => (await getBrowser()).root;

  const byteServer = new ByteServer();
  const hiddenPage = new HiddenPage(
    async () => (await getBrowser()).browser.openHiddenPage(),
    getRoot,
    byteServer,
  );
  // The key undefined stands for the default session, so getSession() and getSession(undefined)
  // give the same object.
  const sessions = new Map<string | undefined, DriverSession>();
  function getSession(partition?: string): DriverSession {
    const session =
      sessions.get(partition) ??
      new DriverSession(partition, { getRoot, getCookies: (url) => hiddenPage.getCookies(url) });
    sessions.set(partition, session);
    return session;
  }

  const bridge = new Bridge();
  const windows = new DriverWindows({
    bridge,
    byteServer,
    isWindowless,
    getBrowser,
    getSession,
    zoom: start.zoom,
    quit: () => app.quit(),
  });
  const views = new DriverViews({
    async getSettings() {
      const { browser } = await getBrowser();
      // Views present themselves like a browser with a window: "HeadlessChrome/1" becomes
      // "Chrome/1".
      return {
        ...getBrowserSettings('browser-views'),
        userAgent: browser.userAgent.replace('Headless', ''),
      };
    },
    byteServer,
    hiddenPage,
    runMenuKeys: (keys, window) => windows.runKeys(keys, window),
    async chooseFiles(kind) {
      if (isWindowless) throw noDialog();
      const properties = {
        file: ['openFile'],
        files: ['openFile', 'multiSelections'],
        folder: ['openDirectory'],
      } as const;
      const request = { properties: [...properties[kind]] };
      return (await showSystemOpenDialog(request, (field) => windows.chooseFiles(field))).filePaths;
    },
    getDownloadsFolder: () => app.getPath('downloads'),
    onSaved: (path) => app.notify({ title: basename(path), body: dirname(path) }),
    takeSystemRequest: (url, browserPath) => app.takeSystemRequest(url, browserPath),
  });
  const processMeter = new ProcessMeter(async () => [await getRoot(), ...(await views.getRoots())]);
  // Windows that close during an exit go unreported, so listeners don't respond to an exit already
  // under way.
  windows.allClosed.subscribe(() => {
    if (!app.isExiting) app.allWindowsClosed.emit();
  });
  // Must follow the creation of windows and views. The application emits its readiness in a later
  // turn of the event loop, so the caller has the returned platform by then.
  app.complete({ windows, views, measureProcesses: () => processMeter.measure() });

  return {
    app,
    windows,
    bridge,
    views,
    sessions: { default: getSession(), fromPartition: getSession },
    desktop: {
      clipboard: hiddenPage,
      async showOpenDialog(window, request) {
        if (isWindowless) throw noDialog();
        return showSystemOpenDialog(request, (field) => windows.chooseFiles(field, window));
      },
      async decodeImage(bytes) {
        const png = await hiddenPage.toPng(bytes);
        // Bytes that yield no picture are reported as empty rather than as an error, and toPng
        // then gives zero bytes.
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
