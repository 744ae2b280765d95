import { readFileSync, realpathSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { type DesktopStart, startDesktop } from '../../platform/driver/desktop_start';
import { recordOf } from '../../shared/api/json_record';
import { UserPrefsStorage } from '../call/storage/user_prefs_storage';
import { MAIN_WINDOW_SIZE } from '../common/constants/app_constants';
import { resolveReraviziVataDir } from '../common/data_dir';
import { buildStartPage } from './start_page';

/**
 * The folder of a module, as the system writes it: Windows and macOS take a path in capitals or small letters, while
 * addresses of pages are compared as text.
 */
export const folderOf = (moduleUrl: string): string => dirname(realpathSync.native(fileURLToPath(moduleUrl)));

/** The desktop for an application that runs from its own folder, with the settings of the environment. */
export function openApplication(
  applicationPath: string,
  environment: NodeJS.ProcessEnv = process.env,
): DesktopStart {
  const manifest = recordOf(JSON.parse(readFileSync(join(applicationPath, 'package.json'), 'utf8')));
  const hasDisplay =
    process.platform !== 'linux' || Boolean(environment.DISPLAY || environment.WAYLAND_DISPLAY);
  if (!hasDisplay) console.log('No display found: tessarin runs without a visible window.');
  return startDesktop({
    browserPath: environment.TESSARIN_BROWSER_PATH ?? 'chromium',
    browserArguments: environment.TESSARIN_BROWSER_ARGUMENTS?.split(' ').filter(Boolean),
    version: String(manifest.version ?? ''),
    isPackaged: false,
    applicationPath,
    resourcesPath: join(applicationPath, 'resources'),
    buildStartPage: () =>
      buildStartPage(new UserPrefsStorage(resolveReraviziVataDir(environment), environment).read().theme),
    firstWindowSize: MAIN_WINDOW_SIZE,
    isWindowless: environment.TESSARIN_WINDOWLESS === '1' || !hasDisplay,
  });
}
