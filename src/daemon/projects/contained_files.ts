import {
  accessSync,
  closeSync,
  constants,
  fchmodSync,
  fstatSync,
  fsyncSync,
  lstatSync,
  mkdirSync,
  openSync,
  readFileSync,
  realpathSync,
  rmSync,
  type Stats,
  writeFileSync,
} from 'node:fs';
import { basename, dirname, join, resolve } from 'node:path';
import { isInside } from '../common/contained_path';
import { findOwnData, ownData } from '../common/own_data';
import { hasErrorCode } from '../common/process_state';
import { Refusal } from '../common/refusal';
import { asWritten } from '../common/written_path';
import { followUp } from '../state/follow_up';
import { newId } from '../state/new_id';
import { move } from '../state/replace_file';

/*
 * Files below a folder for callers who may name any path. Nothing outside can be reached: where a path leads is found
 * out first, and looked at again once the file is open, so that a link put in its way meanwhile is noticed, too.
 */

export const noSuchFile = (path: string) =>
  new Refusal('not_found', { zh: `没有文件 ${path}。`, en: `There is no file ${path}.` });
const noFile = (path: string) =>
  new Refusal('failed_precondition', { zh: `${path} 不是文件。`, en: `${path} is no file.` });
const leadsOut = () =>
  new Refusal('permission_denied', { zh: '路径超出了文件夹。', en: 'The path leads out of the folder.' });

/** The real place of a path, also by a short name of Windows; a new file has to come into a folder that is there. */
function followLinks(path: string): string {
  try {
    return realpathSync.native(path);
  } catch (error) {
    const isMissing = hasErrorCode(error, 'ENOENT') && dirname(path) !== path;
    if (!isMissing) throw error;
    // A link to something that isn't there: nobody can say yet what it will lead to.
    if (lstatSync(path, { throwIfNoEntry: false })) throw leadsOut();
    return join(followLinks(dirname(path)), basename(path));
  }
}

export function findPlace(folder: string, path: string): string {
  try {
    const realFolder = realpathSync.native(folder);
    const wanted = resolve(folder, path);
    // Nothing outside is even looked up: it may lie in a network, where that is to log in with the user's name.
    if (isInside(wanted, resolve(folder)) || isInside(wanted, realFolder)) {
      const place = followLinks(asWritten(wanted));
      if (isInside(place, realFolder)) {
        if (findOwnData()(place)) throw ownData();
        return place;
      }
    }
  } catch (error) {
    if (error instanceof Refusal) throw error;
    // The system's own words would tell where on the disk the folder lies.
    throw new Refusal('invalid_argument', {
      zh: `无法使用路径 ${path}。`,
      en: `The path ${path} can’t be used.`,
    });
  }
  throw leadsOut();
}

function requireStillThere(place: string, opened: Stats): void {
  const { dev, ino } = lstatSync(place);
  // On Windows some versions of Node have two answers for one device.
  const isSameDevice = dev === opened.dev || process.platform === 'win32';
  if (realpathSync.native(place) !== place || !isSameDevice || ino !== opened.ino) throw leadsOut();
}

/** The content of a file below the folder. */
export function readContained(folder: string, path: string, mostBytes: number): Buffer {
  const place = findPlace(folder, path);
  const entry = lstatSync(place, { throwIfNoEntry: false });
  if (!entry) throw noSuchFile(path);
  if (!entry.isFile()) throw noFile(path);
  // Something else may stand there by now, and some things keep a reader waiting.
  const file = openSync(place, constants.O_RDONLY | constants.O_NOFOLLOW | constants.O_NONBLOCK);
  try {
    const opened = fstatSync(file);
    requireStillThere(place, opened);
    if (opened.size > mostBytes)
      throw new Refusal('resource_exhausted', { zh: `${path} 过大。`, en: `${path} is too large.` });
    return readFileSync(file);
  } finally {
    closeSync(file);
  }
}

interface ContainedFile {
  path: string;
  content: string | Uint8Array;
}

/** A file that is written, but doesn't have its name yet. */
interface FilledFile {
  temporary: string;
  place: string;
}

const TEMPORARY_PREFIX = 'new';

/** Whether the file is only being written. Removes it when that was broken off before this process began. */
export function passOverTemporary(path: string): boolean {
  if (!/^\.new_[\da-f]{32}$/.test(basename(path))) return false;
  followUp(() => {
    const { mtimeMs = Infinity } = lstatSync(path, { throwIfNoEntry: false }) ?? {};
    if (mtimeMs < performance.timeOrigin) rmSync(path, { force: true });
  });
  return true;
}

function fillBeside(folder: string, { path, content }: ContainedFile): FilledFile {
  const place = findPlace(folder, path);
  const old = lstatSync(place, { throwIfNoEntry: false });
  if (old && !old.isFile()) throw noFile(path);
  // To replace a file takes no right to write it, but its owner may have meant something by that.
  if (old) accessSync(place, constants.W_OK);
  mkdirSync(dirname(place), { recursive: true });
  const temporary = join(dirname(place), `.${newId(TEMPORARY_PREFIX)}`);
  try {
    const file = openSync(temporary, 'wx');
    try {
      requireStillThere(temporary, fstatSync(file));
      writeFileSync(file, content);
      if (old) fchmodSync(file, old.mode);
      fsyncSync(file);
    } finally {
      closeSync(file);
    }
    return { temporary, place };
  } catch (error) {
    rmSync(temporary, { force: true });
    throw error;
  }
}

/**
 * Writes files below the folder, with the folders that lead to them: all or, when one can't be written, none. Each has
 * its old content or the new.
 */
export function writeAllContained(folder: string, files: readonly ContainedFile[]): void {
  const filled: FilledFile[] = [];
  try {
    for (const file of files) filled.push(fillBeside(folder, file));
    for (const { temporary, place } of filled) move(temporary, place);
  } finally {
    for (const { temporary } of filled) rmSync(temporary, { force: true });
  }
}

export const writeContained = (folder: string, path: string, content: string | Uint8Array): void =>
  writeAllContained(folder, [{ path, content }]);
