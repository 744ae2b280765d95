import { join } from 'node:path';
import { folderOf, openApplication } from './open_application';
import { startHost } from './start_host';

// The application as it is, and one channel more that sends back what a page sent.
const codeFolder = folderOf(import.meta.url);
const desktop = openApplication(join(codeFolder, '../../..'));
void startHost(desktop.app, {
  codeFolder,
  commandLine: process.argv.slice(1),
  async loadPlatform() {
    const { createDesktopPlatform } = await import('../../platform/driver/desktop_platform');
    const platform = createDesktopPlatform(desktop);
    platform.bridge.handle('test:echo', (_event, value) => {
      if (value instanceof Object && 'refuse' in value) throw new Error(String(value.refuse));
      return value;
    });
    return platform;
  },
});
