/*
 * Starts a desktop platform on an installed browser for tests and answers it once it is ready.
 */
import { join } from 'node:path';
import { findBrowser } from '../scripts/find_browser.mjs';
import { createDesktopPlatform } from '../src/platform/driver/desktop_platform';
import { startDesktop } from '../src/platform/driver/desktop_start';
import type { Platform } from '../src/platform/platform';

/** The real desktop with an installed browser, which shows no window and keeps everything in the folder. */
export async function openTestDesktop(folder: string, browserArguments?: string[]): Promise<Platform> {
  const platform = createDesktopPlatform(
    startDesktop({
      browserPath: findBrowser() ?? 'chromium',
      version: '1.0.0',
      isPackaged: false,
      applicationPath: folder,
      resourcesPath: folder,
      isWindowless: true,
      browserArguments,
    }),
  );
  // Set before the lock is asked for and before readiness is awaited, so the profile path already
  // points into the given folder, where each test can have its own.
  platform.app.setPath('userData', join(folder, 'profile'));
  platform.app.requestSingleInstanceLock();
  await new Promise<void>((resolve) => platform.app.ready.subscribe(resolve));
  return platform;
}
