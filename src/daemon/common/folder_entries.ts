import type { Dirent } from 'node:fs';
import { lstat, readdir } from 'node:fs/promises';
import { join } from 'node:path';

export type FolderEntry = Pick<Dirent, 'name' | 'isFile' | 'isDirectory'>;

const listFolder = (folder: string): Promise<Dirent[]> => readdir(folder, { withFileTypes: true });

/**
 * What lies in a folder; a link is neither a file nor a folder. On Windows all that a cloud service such as OneDrive
 * keeps there is listed as links, and only `lstat` knows better.
 */
export async function readEntries(folder: string, list = listFolder): Promise<FolderEntry[]> {
  const lookUp = async (entry: Dirent) => {
    const found = await lstat(join(folder, entry.name)).catch(() => null);
    return found ? Object.assign(found, { name: entry.name }) : entry;
  };
  return Promise.all((await list(folder)).map((entry) => (entry.isSymbolicLink() ? lookUp(entry) : entry)));
}
