import { readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { createDesktopPlatform } from '../../platform/driver/desktop_platform';
import { recordOf } from '../../shared/api/json_record';
import { startHost } from './host_application';

const codeFolder = dirname(fileURLToPath(import.meta.url));
const applicationPath = join(codeFolder, '../..');
const manifest = recordOf(JSON.parse(readFileSync(join(applicationPath, 'package.json'), 'utf8')));

const hasDisplay =
  process.platform !== 'linux' || Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY);
const isWindowless = process.env.TESSARIN_WINDOWLESS === '1' || !hasDisplay;
if (!hasDisplay) console.log('No display found: tessarin runs without a visible window.');

const platform = createDesktopPlatform({
  browserPath: process.env.TESSARIN_BROWSER_PATH ?? 'chromium',
  browserArguments: process.env.TESSARIN_BROWSER_ARGUMENTS?.split(' ').filter(Boolean),
  version: String(manifest.version ?? ''),
  isPackaged: false,
  applicationPath,
  resourcesPath: join(applicationPath, 'resources'),
  isWindowless,
});
startHost(platform, { codeFolder, commandLine: process.argv.slice(1) });
