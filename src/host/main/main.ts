/*
 * Opens the desktop application and starts the host with it, passing the command line without the
 * executable and a function that imports the platform on demand.
 */
import { join } from 'node:path';
import { folderOf, openApplication } from './open_application';
import { startHost } from './start_host';

const codeFolder = folderOf(import.meta.url);
const desktop = openApplication(join(codeFolder, '../..'));
void startHost(desktop.app, {
  codeFolder,
  commandLine: process.argv.slice(1),
  async loadPlatform() {
    const { createDesktopPlatform } = await import('../../platform/driver/desktop_platform');
    return createDesktopPlatform(desktop);
  },
});
