/*
 * Replaces an installed folder by the content of a tar archive, in stages that must keep their
 * order. The names are listed and checked before anything is written; the files are unpacked into
 * a work folder and checked again there; only then does the folder with index.html take the place
 * of the target, whose former content waits in a backup. A failure on the way throws, and the work
 * folder is cleared away in either case.
 */
import { spawnSync } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { existsSync, lstatSync, mkdirSync, readdirSync, rmSync } from 'node:fs';
import { dirname, join, relative, resolve } from 'node:path';
import { moveSync } from '../../../platform/move';

/**
 * Holds for the listing as well: a longer one makes spawnSync report an error, which runTar
 * throws.
 */
const MAX_TAR_OUTPUT_BYTES = 16 * 1024 * 1024;

/** Unpacks an interface bundle in place of the target folder, which keeps its content when anything fails. */
export function extractRendererTarGz(archivePath: string, targetDir: string): void {
  const archive = resolve(archivePath);
  const target = resolve(targetDir);
  if (!existsSync(archive)) throw new Error(`Renderer archive not found: ${archive}`);
  const entries = runTar(['-tzf', archive])
    .split(/\r?\n/)
    .map((line) => line.trim())
    .filter((line) => line !== '');
  if (entries.length === 0) throw new Error('Renderer archive is empty');
  for (const entry of entries) assertSafeEntryName(entry);

  const parent = dirname(target);
  // Beside the target, so that the final moves normally stay within one volume; the random names
  // keep two runs apart.
  const work = join(parent, `.extract-${randomUUID()}`);
  const backup = join(parent, `.backup-${randomUUID()}`);
  mkdirSync(work, { recursive: true });
  try {
    runTar(['-xzf', archive, '-C', work]);
    // The listing shows names only, so links come to light only after unpacking.
    assertNoUnsafeExtractedEntries(work);
    moveIntoPlace(findBundleRoot(work), target, backup);
  } finally {
    removeQuietly(work);
  }
  // Reached only after success: a backup that could not be moved back stays on the disk.
  removeQuietly(backup);
}

function runTar(args: string[]): string {
  // On Windows another tar in PATH may take "C:" for the name of a host.
  const program =
    process.platform === 'win32'
      ? join(process.env.SystemRoot ?? 'C:\\Windows', 'System32', 'tar.exe')
      : 'tar';
  const { status, stdout, stderr, error } = spawnSync(program, args, {
    encoding: 'utf8',
    maxBuffer: MAX_TAR_OUTPUT_BYTES,
    stdio: ['ignore', 'pipe', 'pipe'],
  });
  if (error) throw error;
  // The first line tells what was wrong, those after it what came of that.
  if (status !== 0) throw new Error(stderr.trim().split('\n', 1)[0] || `tar ended with code ${status}`);
  return stdout;
}

function assertSafeEntryName(entry: string): void {
  if (entry.includes('\0')) throw new Error('Unsafe renderer archive entry (NUL byte)');
  const path = entry.replaceAll('\\', '/');
  if (path.startsWith('/') || /^[A-Za-z]:/.test(path)) {
    throw new Error(`Unsafe renderer archive entry (absolute path): ${entry}`);
  }
  // Compares whole segments: a\..\b is refused, while a..b passes.
  if (path.split('/').includes('..')) {
    throw new Error(`Unsafe renderer archive entry (path traversal): ${entry}`);
  }
}

function assertNoUnsafeExtractedEntries(folder: string): void {
  const refuse = (kind: string, path: string) => {
    throw new Error(`Unsafe renderer archive entry (${kind}): ${relative(folder, path)}`);
  };
  const walk = (directory: string) => {
    for (const name of readdirSync(directory)) {
      const path = join(directory, name);
      // lstat looks at the link itself; stat would follow it and report the file or folder behind
      // it.
      const entry = lstatSync(path);
      if (entry.isSymbolicLink()) refuse('symlink', path);
      if (entry.isDirectory()) walk(path);
      else if (!entry.isFile()) refuse('non-regular file', path);
      else if (entry.nlink > 1) refuse('hardlink', path);
    }
  };
  walk(folder);
}

/** The archive holds the bundle itself or one folder with it; macOS adds entries of its own. */
function findBundleRoot(work: string): string {
  const hasIndex = (folder: string) =>
    lstatSync(join(folder, 'index.html'), { throwIfNoEntry: false })?.isFile() ?? false;
  if (hasIndex(work)) return work;
  const names = readdirSync(work).filter((name) => name !== '__MACOSX' && !name.startsWith('._'));
  const [only] = names;
  // With two folders, or one beside a stray file, it isn't clear which is the bundle, so neither
  // is taken.
  if (names.length === 1 && only !== undefined) {
    const folder = join(work, only);
    if (lstatSync(folder).isDirectory() && hasIndex(folder)) return folder;
  }
  throw new Error('Renderer archive is missing index.html');
}

function moveIntoPlace(root: string, target: string, backup: string): void {
  const hasPrevious = existsSync(target);
  if (hasPrevious) moveSync(target, backup);
  try {
    moveSync(root, target);
  } catch (error) {
    // If something already stands at the target, the backup stays where it is instead of being
    // moved onto it.
    if (hasPrevious && !existsSync(target)) moveSync(backup, target);
    throw error;
  }
}

function removeQuietly(folder: string): void {
  try {
    rmSync(folder, { recursive: true, force: true });
  } catch {
    // A leftover costs space, not the installed bundle.
  }
}
