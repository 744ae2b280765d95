import { accessSync, constants, existsSync, rmSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { isNewerVersion } from '../../common/semver';
import { buildOutputFolder, type InstalledApp, readBundledBuildMeta } from '../install/build_meta';
import { readDaemonMeta, resolveDaemonMetaPath } from '../install/daemon_meta';

export interface DaemonCommand {
  command: string;
  args: string[];
}

export interface DaemonSearchOptions {
  cwd?: string;
  dataDir?: string;
  /** Takes the copy that an update installed only when the application brings none. */
  preferLocalBuild?: boolean;
  environment?: NodeJS.ProcessEnv;
}

const DAEMON_NAME = 'reraviziv';

export const executableName = (stem: string): string => (process.platform === 'win32' ? `${stem}.exe` : stem);

/**
 * Searches anew each time, so a copy that an update installs serves from the next start on. Always answers
 * a path: when nothing is found, starting it fails and says so.
 */
export function resolveDaemonExecutable(app: InstalledApp, options: DaemonSearchOptions = {}): DaemonCommand {
  const { cwd = process.cwd(), environment = process.env } = options;
  const named = environment.TESSARIN_DAEMON_PATH?.trim();
  if (named && existsSync(resolve(cwd, named))) return { command: resolve(cwd, named), args: [] };
  const found = probeCandidates(app, DAEMON_NAME, options);
  return { command: found ?? shippedCopy(app, executableName(DAEMON_NAME)), args: [] };
}

/** The first usable executable of this name. Deletes an installed copy that no longer fits the application. */
function probeCandidates(
  app: InstalledApp,
  stem: string,
  options: DaemonSearchOptions = {},
): string | undefined {
  const { cwd = process.cwd(), environment = process.env, preferLocalBuild = false } = options;
  const name = executableName(stem);
  const dataDir = options.dataDir?.trim() || dataDirOf(environment);
  const installed = dataDir ? probeInstalledCopy(app, dataDir, name) : undefined;
  if (installed && !preferLocalBuild) return installed;
  const candidates = [join(app.resourcesPath, 'daemon', name), shippedCopy(app, name)];
  // An installed application must never run what happens to lie in the folder where it was started.
  if (!app.isPackaged) candidates.push(join(cwd, 'dist', 'daemon', name));
  return candidates.find((path) => existsSync(path)) ?? installed;
}

/** Where the daemon lies that came with the application. */
function shippedCopy(app: InstalledApp, name: string): string {
  return join(app.isPackaged ? app.resourcesPath : buildOutputFolder(app), 'daemon', name);
}

function dataDirOf(environment: NodeJS.ProcessEnv): string | undefined {
  const named = environment.TESSARIN_DATA_DIR?.trim();
  if (named) return named;
  return environment.HOME ? join(environment.HOME, '.tessarin') : undefined;
}

function probeInstalledCopy(app: InstalledApp, dataDir: string, name: string): string | undefined {
  const executable = resolve(dataDir, 'bin', name);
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
