/*
 * Finds the absolute place that a project path means and decides whether it belongs to the
 * project. resolveProjectSafePath works on the path as written and doesn't follow symbolic links.
 * The second check does account for them: loadProjectSandboxRoots gathers the folders as named and
 * as they really lie, and isInsideSandboxRoots judges a path whose links the caller has already
 * resolved. That check also keeps the application's own data out, even inside a project folder.
 */
import { realpath, stat } from 'node:fs/promises';
import { isAbsolute, relative, resolve, sep } from 'node:path';
import { isRecord, listOf } from '../../../shared/api/json_record';
import { isOpenData } from '../../../shared/open_data';
import { isInside } from '../../common/contained_path';

export interface LinkedDirectory {
  name: string;
  path: string;
  readOnly: boolean;
  isPrimary: boolean;
}

/** A project's folders: its own, the hub folder, and those that the user linked to it. */
export interface ProjectRoots {
  id: string;
  rootPath: string;
  linkedDirectories: LinkedDirectory[];
}

type ResolvedProjectPath =
  | { fullPath: string; isReadOnly: false; rootCategory: 'hub' }
  | { fullPath: string; isReadOnly: boolean; rootCategory: 'linked'; matchedDirectory: LinkedDirectory };

/**
 * Without a text for id and rootPath there is no project at all, while a linked folder without a
 * path is merely left out.
 */
export function readProjectRoots(project: unknown): ProjectRoots | undefined {
  if (!isRecord(project) || typeof project.id !== 'string' || typeof project.rootPath !== 'string')
    return undefined;
  const linked = listOf(project.linkedDirectories);
  return {
    id: project.id,
    rootPath: project.rootPath,
    linkedDirectories: linked.flatMap((directory: unknown) =>
      isRecord(directory) && typeof directory.path === 'string'
        ? [
            {
              name: String(directory.name ?? ''),
              path: directory.path,
              readOnly: directory.readOnly === true,
              isPrimary: directory.isPrimary === true,
            },
          ]
        : [],
    ),
  };
}

/**
 * Any failure of stat counts as absent, also a link whose target is gone.
 */
async function exists(path: string): Promise<boolean> {
  return stat(path).then(
    () => true,
    () => false,
  );
}

const inHub = (fullPath: string): ResolvedProjectPath => ({
  fullPath,
  isReadOnly: false,
  rootCategory: 'hub',
});
const inLinked = (fullPath: string, matchedDirectory: LinkedDirectory): ResolvedProjectPath => ({
  fullPath,
  isReadOnly: matchedDirectory.readOnly,
  rootCategory: 'linked',
  matchedDirectory,
});

/** The absolute place that a path of the project means, or null when that lies outside its folders. */
export async function resolveProjectSafePath(
  project: ProjectRoots,
  requestedPath: string,
): Promise<ResolvedProjectPath | null> {
  const path = requestedPath.trim();
  // An empty path would resolve to the folder itself, and Node's file functions throw on a null
  // character.
  if (path === '' || path.includes('\0')) return null;
  const hub = resolve(project.rootPath);
  const directories = project.linkedDirectories;
  const underHub = (subpath: string) => {
    // resolve lets an absolute subpath replace the hub and applies '..', so the check has to
    // follow it: under '/p', '../x' becomes '/x'.
    const target = resolve(hub, subpath);
    return isInside(target, hub) ? inHub(target) : null;
  };
  const underLinked = (directory: LinkedDirectory, subpath: string) => {
    const root = resolve(directory.path);
    const target = resolve(root, subpath);
    return isInside(target, root) ? inLinked(target, directory) : null;
  };

  if (path.startsWith('@')) {
    const end = path.includes('/') ? path.indexOf('/') : path.length;
    const alias = path.slice(1, end);
    const subpath = path.slice(end + 1);
    if (alias === 'hub') return underHub(subpath);
    // An unknown alias ends in null and is not tried as a relative path.
    const directory = directories.find(({ name }) => name === alias);
    return directory ? underLinked(directory, subpath) : null;
  }
  if (isAbsolute(path)) {
    const fromHub = underHub(path);
    if (fromHub) return fromHub;
    for (const directory of directories) {
      const found = underLinked(directory, path);
      if (found) return found;
    }
    return null;
  }

  const primary = directories.find(({ isPrimary }) => isPrimary);
  const others = directories.filter(({ isPrimary }) => !isPrimary);
  // The order is the precedence when several folders hold the same relative path: primary folder,
  // hub, then the others as listed.
  const candidates = [
    primary ? underLinked(primary, path) : null,
    underHub(path),
    ...others.map((directory) => underLinked(directory, path)),
  ];
  for (const candidate of candidates) {
    if (candidate && (await exists(candidate.fullPath))) return candidate;
  }
  // Nothing exists under that path, so it means a place still to be filled, in the primary folder
  // or else in the hub. It is null when the path leads out of that folder.
  return primary ? underLinked(primary, path) : underHub(path);
}

/** The application's own folders: the data that it shares with the daemon, and the windows' storage. */
export interface OwnFolders {
  dataDir: string;
  profileDir: string;
  /** The one that the environment names for projects, which may lie in the data directory. */
  projectsDir?: string;
}

/** A project's folders as named and as they really lie, for the check after symbolic links. */
export interface ProjectSandboxRoots {
  logical: string[];
  real: string[];
  own: OwnFolders;
}

/**
 * A path that cannot be resolved, such as one that doesn't exist yet, stays as it was given.
 */
const findReal = (path: string): Promise<string> => realpath(path).catch(() => path);

export async function loadProjectSandboxRoots(
  project: ProjectRoots,
  { dataDir, profileDir, projectsDir }: OwnFolders,
): Promise<ProjectSandboxRoots> {
  const logical = [project.rootPath, ...project.linkedDirectories.map(({ path }) => path)].map((path) =>
    resolve(path),
  );
  const own = {
    dataDir: await findReal(dataDir),
    profileDir: await findReal(profileDir),
    projectsDir: projectsDir && (await findReal(projectsDir)),
  };
  return { logical, real: await Promise.all(logical.map(findReal)), own };
}

/** The application's own data may lie in a folder that the user has made a project, as the home folder is. */
function isOwnData(realPath: string, { dataDir, profileDir, projectsDir }: OwnFolders): boolean {
  // Gives the steps below the data directory: for '/d', the place '/d/x/y' becomes 'x' and 'y'.
  const namesTo = (place: string) => relative(dataDir, place).split(sep);
  const named = projectsDir ? namesTo(projectsDir) : undefined;
  return (
    (isInside(realPath, dataDir) && !isOpenData(namesTo(realPath), named)) || isInside(realPath, profileDir)
  );
}

/**
 * With the home folder as project, a file in the data directory lies inside a root and still
 * passes only if isOpenData admits it; the profile directory is refused entirely.
 */
export function isInsideSandboxRoots(realPath: string, { logical, real, own }: ProjectSandboxRoots): boolean {
  return [...logical, ...real].some((root) => isInside(realPath, root)) && !isOwnData(realPath, own);
}
