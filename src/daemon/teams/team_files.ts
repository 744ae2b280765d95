import { statSync } from 'node:fs';
import { lstat, mkdir, realpath, rm } from 'node:fs/promises';
import { basename, dirname, join, posix, relative, sep } from 'node:path';
import type { TeamFileList, TeamWorkspaceEntry } from '../../shared/api/team_file_records';
import { foldText } from '../../shared/folded_text';
import { requireAnswer } from '../common/answering_folder';
import { isInside } from '../common/contained_path';
import { readEntries } from '../common/folder_entries';
import { findOwnData, holdsOwnData, ownData } from '../common/own_data';
import { notFound, Refusal } from '../common/refusal';
import { asWritten } from '../common/written_path';
import { passOverTemporary, writeAllContained } from '../projects/contained_files';
import { isOfTools, mediaTypeOf } from '../projects/project_files';
import { move } from '../state/replace_file';
import type { StoredTeam } from './team_store';

const MOST_ENTRIES = 5000;
const MOST_MATCHES = 500;
/** The folder may be a whole disk, and nobody waits for its last corner. */
const MOST_FOLDERS = 20_000;

interface UploadedFile {
  name: string;
  bytes: Uint8Array;
}

/** The user may have moved or deleted it. */
export function requireFolder({ assetFolder }: Pick<StoredTeam, 'assetFolder'>): void {
  if (statSync(assetFolder, { throwIfNoEntry: false })) return;
  throw new Refusal('not_found', {
    zh: `共享目录已不存在：${assetFolder}`,
    en: `The shared folder is gone: ${assetFolder}`,
  });
}

/** The shared folder of a project group. Paths are given inside it, and nothing is touched outside. */
export class TeamFiles {
  constructor(private readonly team: Pick<StoredTeam, 'id' | 'assetFolder'>) {}

  /**
   * Everything below a folder, or what matches a search in it; each folder before what it holds. Where that is too much,
   * folders are left out as a whole, so that what is listed of one is all that it holds.
   */
  async list(subpath: string, query = ''): Promise<TeamFileList> {
    const rootPath = await this.root();
    const start = subpath === '' ? rootPath : await this.occupiedPlace(subpath);
    const wanted = foldText(query.trim());
    const most = wanted === '' ? MOST_ENTRIES : MOST_MATCHES;
    const isMatch = (path: string) => foldText(pathWithin(rootPath, path)).includes(wanted);
    const paths: string[] = [];
    let folders = 0;
    let truncated = false;
    for await (const inside of walkFolders(start)) {
      folders += 1;
      const matches = wanted === '' ? inside : inside.filter(isMatch);
      truncated = paths.length + matches.length > most || folders === MOST_FOLDERS;
      const isDivisible = wanted !== '' || paths.length === 0;
      if (!truncated || isDivisible) paths.push(...matches.slice(0, most - paths.length));
      if (truncated) break;
    }
    const entries = await Promise.all(paths.map((path) => describe(rootPath, path).catch(() => [])));
    return { teamId: this.team.id, rootPath, truncated, entries: entries.flat() };
  }

  async makeFolder(path: string): Promise<TeamWorkspaceEntry> {
    const place = await this.freePlace(path);
    await mkdir(place);
    return this.entry(place);
  }

  async rename(path: string, newName: string): Promise<TeamWorkspaceEntry> {
    const place = await this.movablePlace(path);
    const next = await this.freePlace(posix.join(dirname(path), basename(newName)));
    move(place, next);
    return this.entry(next);
  }

  async remove(path: string): Promise<void> {
    await rm(await this.movablePlace(path), { recursive: true });
  }

  /** Stores all of the files or, when one of them is there already, none. */
  async store(
    folder: string,
    files: readonly UploadedFile[],
    mayReplace: boolean,
  ): Promise<TeamWorkspaceEntry[]> {
    const placed = await Promise.all(
      files.map(async ({ name, bytes }) => {
        const path = posix.join(folder, basename(name));
        return { path: await (mayReplace ? this.placeOf(path) : this.freePlace(path)), content: bytes };
      }),
    );
    writeAllContained(this.team.assetFolder, placed);
    return Promise.all(placed.map(({ path }) => this.entry(path)));
  }

  private async root(): Promise<string> {
    await requireAnswer(this.team.assetFolder);
    requireFolder(this.team);
    return realpath(this.team.assetFolder);
  }

  /** The place on the disk of something in the shared folder; the folder around it has to exist, itself it need not. */
  private async placeOf(path: string, spell = asWritten): Promise<string> {
    const rootPath = await this.root();
    const wanted = spell(join(rootPath, path));
    const folder = await realpath(dirname(wanted)).catch(() => null);
    if (folder === null) throw notFound({ zh: '文件夹', en: 'Folder' }, dirname(path));
    const place = join(folder, basename(wanted));
    if (place === rootPath || !isInside(await realpath(place).catch(() => place), rootPath)) {
      throw new Refusal('permission_denied', {
        zh: '路径超出了共享目录。',
        en: 'The path leads out of the shared folder.',
      });
    }
    if (findOwnData()(place)) throw ownData();
    return place;
  }

  private async freePlace(path: string): Promise<string> {
    const place = await this.placeOf(path);
    if (await exists(place))
      throw new Refusal('already_exists', { zh: `已经有 ${path} 了。`, en: `There is already a ${path}.` });
    return place;
  }

  private async occupiedPlace(path: string, spell = asWritten): Promise<string> {
    const place = await this.placeOf(path, spell);
    if (!(await exists(place))) throw notFound({ zh: '文件或文件夹', en: 'File or folder' }, path);
    return place;
  }

  private async movablePlace(path: string): Promise<string> {
    // Only the very name that the user has chosen: with another spelling it may be another file.
    const place = await this.occupiedPlace(path, (exact) => exact);
    if (holdsOwnData(place)) throw ownData();
    return place;
  }

  private async entry(place: string): Promise<TeamWorkspaceEntry> {
    return describe(await this.root(), place);
  }
}

const exists = (path: string): Promise<boolean> =>
  lstat(path).then(
    () => true,
    () => false,
  );

/** The contents of each folder, from the top, those of tools at the end; passes over what is locked or just gone. */
async function* walkFolders(start: string): AsyncGenerator<string[]> {
  const own = [start];
  const ofTools: string[] = [];
  const isOwn = findOwnData();
  for (const folders of [own, ofTools]) {
    for (const folder of folders) {
      const entries = await readEntries(folder).catch((error) => {
        if (folder === start) throw error;
        return [];
      });
      const inside = entries.filter(({ name }) => {
        const path = join(folder, name);
        return name !== '.DS_Store' && !isOwn(path) && !passOverTemporary(path);
      });
      for (const entry of inside) {
        if (entry.isDirectory()) (isOfTools(entry.name) ? ofTools : folders).push(join(folder, entry.name));
      }
      yield inside.map(({ name }) => join(folder, name));
    }
  }
}

const pathWithin = (rootPath: string, place: string): string =>
  relative(rootPath, place).split(sep).join('/');

async function describe(rootPath: string, place: string): Promise<TeamWorkspaceEntry> {
  const entry = await lstat(place);
  const path = pathWithin(rootPath, place);
  const isFolder = entry.isDirectory();
  return {
    path,
    parentPath: path.includes('/') ? dirname(path) : '',
    name: basename(path),
    kind: isFolder ? 'dir' : 'file',
    sizeBytes: isFolder ? 0 : entry.size,
    modifiedAtUnixMs: Math.trunc(entry.mtimeMs),
    ...(isFolder ? {} : { mimeType: mediaTypeOf(path) }),
  };
}
