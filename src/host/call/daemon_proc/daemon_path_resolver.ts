import { accessSync, constants, existsSync, rmSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { isNewerVersion } from '../../common/semver';
import { buildOutputFolder, type InstalledApp, readBundledBuildMeta } from '../install/build_meta';
import { readDaemonMeta, resolveDaemonMetaPath } from '../install/daemon_meta';

export interface DaemonCommand {
  command: string;
  args: string[];
}

interface DaemonSearchOptions {
  cwd?: string;
  dataDir?: string;
  environment?: NodeJS.ProcessEnv;
}

export const DAEMON_FILE_NAME = process.platform === 'win32' ? 'reraviziv.exe' : 'reraviziv';

/**
 * Searches anew each time, so a copy that an update installs serves from the next start on. Always answers
 * a path: when nothing is found, starting it fails and says so.
 */
export function resolveDaemonExecutable(app: InstalledApp, options: DaemonSearchOptions = {}): DaemonCommand {
  const { cwd = process.cwd(), environment = process.env } = options;
  const named = environment.TESSARIN_DAEMON_PATH?.trim();
  if (named && existsSync(resolve(cwd, named))) return { command: resolve(cwd, named), args: [] };
  const shipped = join(
    app.isPackaged ? app.resourcesPath : buildOutputFolder(app),
    'daemon',
    DAEMON_FILE_NAME,
  );
  const candidates = [join(app.resourcesPath, 'daemon', DAEMON_FILE_NAME), shipped];
  // An installed application must never run what happens to lie in the folder where it was started.
  if (!app.isPackaged) candidates.push(join(cwd, 'dist', 'daemon', DAEMON_FILE_NAME));
  const dataDir = options.dataDir ?? environment.TESSARIN_DATA_DIR?.trim();
  const installed = dataDir ? probeInstalledCopy(app, dataDir) : undefined;
  return { command: installed ?? candidates.find((path) => existsSync(path)) ?? shipped, args: [] };
}

/** The copy that an update installed. Deletes one that no longer fits the application. */
function probeInstalledCopy(app: InstalledApp, dataDir: string): string | undefined {
  const executable = resolve(dataDir, 'bin', DAEMON_FILE_NAME);
  const metaPath = resolveDaemonMetaPath(dataDir);
  if (!existsSync(executable)) {
    removeQuietly(metaPath);
    return undefined;
  }
  if (!fitsApplication(app, dataDir)) {
    removeQuietly(executable);
    removeQuietly(metaPath);
    return undefined;
  }
  return isExecutable(executable) ? executable : undefined;
}

function fitsApplication(app: InstalledApp, dataDir: string): boolean {
  const meta = readDaemonMeta(dataDir);
  if (!meta) return false;
  const { appVersion } = readBundledBuildMeta(app);
  return meta.baseAppVersion === appVersion || isNewerVersion(meta.version, appVersion);
}

function isExecutable(path: string): boolean {
  if (process.platform === 'win32') return true;
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

function removeQuietly(path: string): void {
  try {
    rmSync(path, { force: true });
  } catch {
    // It stays and is judged again at the next search.
  }
}
