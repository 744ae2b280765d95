import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { startHost } from './host_application';
import { createApplicationPlatform } from './open_application';

// The application as it is, and one channel more that sends back what a page sent.
const codeFolder = dirname(fileURLToPath(import.meta.url));
const platform = createApplicationPlatform(join(codeFolder, '../../..'));
platform.bridge.handle('test:echo', (_event, value) => {
  if (value instanceof Object && 'refuse' in value) throw new Error(String(value.refuse));
  return value;
});
void startHost(platform, { codeFolder, commandLine: process.argv.slice(1) });
