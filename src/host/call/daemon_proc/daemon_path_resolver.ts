import { accessSync, closeSync, constants, existsSync, openSync, readSync, rmSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { isNewerVersion } from '../../common/semver';
import { buildOutputFolder, type InstalledApp, readBundledBuildMeta } from '../install/build_meta';
import { readDaemonMeta, resolveDaemonMetaPath } from '../install/daemon_meta';
import { digestFile } from '../install/file_digest';

export interface DaemonCommand {
  command: string;
  args: string[];
}

interface DaemonSearchOptions {
  cwd?: string;
  dataDir?: string;
  environment?: NodeJS.ProcessEnv;
}

const SCRIPT_NAME = 'reraviziv';
export const DAEMON_FILE_NAME = process.platform === 'win32' ? `${SCRIPT_NAME}.exe` : SCRIPT_NAME;

/** How to start the daemon that serves now. */
export function resolveDaemonExecutable(app: InstalledApp, options?: DaemonSearchOptions): DaemonCommand {
  const file = findDaemonFile(app, options);
  // Windows doesn't heed a script's first line.
  return process.platform === 'win32' && isScript(file)
    ? { command: process.execPath, args: [file] }
    : { command: file, args: [] };
}

/**
 * Searches anew each time, so a copy that an update installs serves from the next start on. Always answers
 * a path: when nothing is found, starting it fails and says so.
 */
export function findDaemonFile(app: InstalledApp, options: DaemonSearchOptions = {}): string {
  const { cwd = process.cwd(), environment = process.env } = options;
  const named = environment.TESSARIN_DAEMON_PATH?.trim();
  if (named && existsSync(resolve(cwd, named))) return resolve(cwd, named);
  const shipped = join(app.isPackaged ? app.resourcesPath : buildOutputFolder(app), 'daemon');
  const folders = [join(app.resourcesPath, 'daemon'), shipped];
  // An installed application must never run what happens to lie in the folder where it was started.
  if (!app.isPackaged) folders.push(join(cwd, 'dist', 'daemon'));
  // The build makes a script on every system.
  const candidates = folders.flatMap((folder) => [join(folder, DAEMON_FILE_NAME), join(folder, SCRIPT_NAME)]);
  const dataDir = options.dataDir ?? environment.TESSARIN_DATA_DIR?.trim();
  const installed = dataDir ? probeInstalledCopy(app, dataDir) : undefined;
  return installed ?? candidates.find((path) => existsSync(path)) ?? join(shipped, DAEMON_FILE_NAME);
}

/** The path of the daemon that an update has brought. */
export const resolveInstalledDaemon = (dataDir: string): string => resolve(dataDir, 'bin', DAEMON_FILE_NAME);

/** The copy that an update installed. Deletes one that no longer fits the application. */
function probeInstalledCopy(app: InstalledApp, dataDir: string): string | undefined {
  const executable = resolveInstalledDaemon(dataDir);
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

/** Removes the installed copy when it is no longer the file that was installed. Answers whether it has. */
export async function removeDamagedCopy(dataDir: string): Promise<boolean> {
  const executable = resolveInstalledDaemon(dataDir);
  const { sha256 } = readDaemonMeta(dataDir) ?? {};
  const digest = await digestFile(executable);
  // A copy that can't be read now is not known to be damaged.
  if (!sha256 || digest === '' || digest === sha256.toLowerCase()) return false;
  removeQuietly(executable);
  removeQuietly(resolveDaemonMetaPath(dataDir));
  return true;
}

function fitsApplication(app: InstalledApp, dataDir: string): boolean {
  const meta = readDaemonMeta(dataDir);
  if (!meta) return false;
  const { appVersion } = readBundledBuildMeta(app);
  return meta.baseAppVersion === appVersion || isNewerVersion(meta.version, appVersion);
}

function isScript(path: string): boolean {
  const start = Buffer.alloc(2);
  try {
    const file = openSync(path, 'r');
    try {
      readSync(file, start);
    } finally {
      closeSync(file);
    }
  } catch {
    // Whoever starts it hears why it can't be read.
  }
  return start.toString() === '#!';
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
    // The file stays, and is judged again at the next search.
  }
}
