import { realpath, stat } from 'node:fs/promises';
import { extname, join, relative, resolve, sep } from 'node:path';
import { foldText } from '../../shared/folded_text';
import { UNKNOWN_MEDIA_TYPE } from '../../shared/unknown_media_type';
import { requireAnswer } from '../common/answering_folder';
import { isInside } from '../common/contained_path';
import { type FolderEntry, readEntries } from '../common/folder_entries';
import { findFolder, findOwnData, ownData } from '../common/own_data';
import { Refusal } from '../common/refusal';
import { asWritten } from '../common/written_path';
import { passOverTemporary } from './contained_files';
import { isForWork } from './hidden_files';
import type { LinkedDirectory } from './project_store';

export interface ProjectFolders {
  rootPath: string;
  linkedDirectories: readonly Pick<LinkedDirectory, 'path' | 'isPrimary'>[];
  /** They are an extension's, which lie among the application's own data. */
  isExtension?: true;
}

/** A menu can show no more, and few models read so many. */
export const MOST_FILES = 500;
/** So many of them are hidden, however many others there are: who doesn't see one may write it anew. */
const MOST_HIDDEN = 50;
/** A project may be a whole disk, and nobody waits for its last corner. */
const MOST_FOLDERS = 5000;
const skippedFolders = new Set(['node_modules', 'dist', 'target', '__pycache__']);
/** Tools put files and folders of their own into a project, often far more than people do. */
export const isOfTools = (name: string): boolean => name.startsWith('.') || skippedFolders.has(name);

const mediaTypes: Readonly<Record<string, string>> = {
  '.md': 'text/markdown; charset=utf-8',
  '.txt': 'text/plain; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.html': 'text/html; charset=utf-8',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.jfif': 'image/jpeg',
  '.webp': 'image/webp',
  '.gif': 'image/gif',
  '.pdf': 'application/pdf',
};

export function mediaTypeOf(path: string): string {
  return mediaTypes[extname(path).toLowerCase()] ?? UNKNOWN_MEDIA_TYPE;
}

/** The project's folders, the primary one first. */
export function rootsOf(project: ProjectFolders): string[] {
  const linked = [...project.linkedDirectories].sort(
    (left, right) => Number(right.isPrimary) - Number(left.isPrimary),
  );
  const [primary, ...others] = linked.map((directory) => directory.path);
  return linked[0]?.isPrimary && primary
    ? [primary, project.rootPath, ...others]
    : [project.rootPath, ...linked.map((directory) => directory.path)];
}

const leadsOut = () =>
  new Refusal(
    'permission_denied',
    { zh: '路径超出了项目目录。', en: 'The path leads out of the project.' },
    'FORBIDDEN',
  );

/**
 * The real place of a project's file; refuses whatever leads out of the project's folders. That is asked of the text
 * first: to look up a path of the network is to log in there, with the user's name.
 */
export async function findProjectFile(project: ProjectFolders, path: string): Promise<string> {
  const roots = rootsOf(project);
  await requireAnswer(...roots);
  const realRoots = await Promise.all(roots.map((root) => realpath(root).catch(() => root)));
  const places = roots
    .map((root) => resolve(root, path))
    .filter((place) => [...roots, ...realRoots].some((root) => isInside(place, root)));
  if (places.length === 0) throw leadsOut();
  for (const place of places) {
    const found = await realpath(asWritten(place)).catch(() => null);
    if (found === null) continue;
    if (!realRoots.some((realRoot) => isInside(found, realRoot))) throw leadsOut();
    if (!project.isExtension && findOwnData()(found)) throw ownData('FORBIDDEN');
    return found;
  }
  throw new Refusal(
    'not_found',
    { zh: `项目中没有这个文件：${path}`, en: `No such file in the project: ${path}` },
    'NOT_FOUND',
  );
}

/** The images beside a file, the file itself among them. */
export async function listImagesBeside(
  folder: string,
): Promise<{ name: string; path: string; sizeBytes: number }[]> {
  const entries = await readEntries(folder);
  const images = entries.filter((entry) => entry.isFile() && mediaTypeOf(entry.name).startsWith('image/'));
  return Promise.all(
    images.map(async ({ name }) => {
      const path = join(folder, name);
      return { name, path, sizeBytes: (await stat(path)).size };
    }),
  );
}

const isPassedOver = (entry: FolderEntry): boolean =>
  isOfTools(entry.name) && !(entry.isDirectory() ? entry.name === '.github' : isForWork(entry.name));

/**
 * The project's files as paths below its folders, the upper ones first and hidden ones last; stops at a number that a menu
 * can show.
 */
export async function listProjectFiles(
  project: ProjectFolders,
  { subpath, query }: { subpath: string | null; query: string | null },
): Promise<string[]> {
  const found: string[] = [];
  const hidden: string[] = [];
  const wanted = foldText(query ?? '');
  const isOwn = findOwnData();
  const roots = rootsOf(project);
  await requireAnswer(...roots);
  for (const root of roots) {
    const place = resolve(root, subpath ?? '.');
    const realRoot = isInside(place, root) && findFolder(root);
    const start = realRoot && findFolder(place);
    if (!start || !isInside(start, realRoot)) continue;
    const folders = [start];
    for (const [count, folder] of folders.entries()) {
      if (found.length >= MOST_FILES || count === MOST_FOLDERS) break;
      const entries = await readEntries(folder).catch(() => []);
      for (const entry of entries) {
        const path = join(folder, entry.name);
        if (isPassedOver(entry) || isOwn(path) || passOverTemporary(path)) continue;
        if (entry.isDirectory()) folders.push(path);
        const shown = relative(realRoot, path).split(sep).join('/');
        if (!entry.isFile() || !foldText(shown).includes(wanted)) continue;
        const isHidden = /(^|[\\/])\./.test(relative(start, path));
        (isHidden ? hidden : found).push(shown);
      }
    }
  }
  const last = hidden.slice(0, Math.max(MOST_HIDDEN, MOST_FILES - found.length));
  return [...found.slice(0, MOST_FILES - last.length), ...last];
}
