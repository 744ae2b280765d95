import { existsSync } from 'node:fs';
import { homedir } from 'node:os';
import { dirname, join, resolve } from 'node:path';

/** The folder that host and daemon share and that outlives updates. */
export function resolveReraviziVataDir(environment: NodeJS.ProcessEnv = process.env): string {
  const named = environment.TESSARIN_DATA_DIR?.trim() || environment.TESSARIN_HOME?.trim();
  if (named) return resolve(named);
  const projects = resolveProjectsDir(environment);
  if (projects) return dirname(projects);
  const isSit = [environment.TESSARIN_ENV, environment.TESSARIN_MODE].some(
    (value) => value?.toLowerCase() === 'sit',
  );
  const name = isSit ? '.tessarin-sit' : '.tessarin';
  const folder = join(homeFolder(environment), name);
  // Data from the time when a shell's `HOME` decided stays in use.
  const earlier = join(environment.HOME || homedir(), name);
  return !existsSync(folder) && existsSync(earlier) ? earlier : folder;
}

/** The folder that the environment names for projects. */
export function resolveProjectsDir(environment: NodeJS.ProcessEnv = process.env): string | undefined {
  const named = environment.TESSARIN_PROJECTS_DIR?.trim();
  return named ? resolve(named) : undefined;
}

/** A data directory as the user sees it. */
export function presentStatusDataDir(
  absolute: string = resolveReraviziVataDir(),
  environment: NodeJS.ProcessEnv = process.env,
): string {
  const home = homeFolder(environment);
  if (absolute === home) return '~';
  return absolute.startsWith(`${home}/`) ? `~${absolute.slice(home.length)}` : absolute;
}

/** A path that somebody has typed with a tilde for the home folder, as every shell takes it. */
export function expandHome(typed: string, environment: NodeJS.ProcessEnv = process.env): string {
  const path = typed.trim();
  return /^~(?:$|[/\\])/.test(path) ? join(homeFolder(environment), path.slice(1)) : typed;
}

/** On Windows only some shells know "HOME", and each sets it in its own way. */
export const homeFolder = ({ HOME, USERPROFILE }: NodeJS.ProcessEnv): string =>
  (process.platform === 'win32' ? USERPROFILE : HOME) || homedir();
