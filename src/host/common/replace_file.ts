import { randomUUID } from 'node:crypto';
import { copyFileSync, linkSync, mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { copyFile, mkdir, open, rm, writeFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import { move, moveSync } from '../../platform/move';

/*
 * Each of these fills a file beside the target, has it written to the disk and then moves it into place: a crash or
 * a power cut leaves the old content or the new.
 */

export const isMissing = (error: unknown): boolean =>
  error instanceof Error && 'code' in error && error.code === 'ENOENT';

const nameBeside = (file: string): string => `${file}.${randomUUID()}.tmp`;

export async function replaceFile(
  file: string,
  content: string | Uint8Array | Iterable<string>,
  mode?: number,
): Promise<void> {
  const temporary = nameBeside(file);
  await mkdir(dirname(file), { recursive: true });
  try {
    await writeFile(temporary, content, { flag: 'wx', mode, flush: true });
    await move(temporary, file);
  } finally {
    await rm(temporary, { force: true });
  }
}

/** A private one is for its owner alone, and so are the folders that are made for it. */
export function replaceFileSync(file: string, text: string, { isPrivate = false } = {}): void {
  const temporary = nameBeside(file);
  mkdirSync(dirname(file), { recursive: true, mode: isPrivate ? 0o700 : undefined });
  try {
    writeFileSync(temporary, text, { flag: 'wx', mode: isPrivate ? 0o600 : undefined, flush: true });
    moveSync(temporary, file);
  } finally {
    rmSync(temporary, { force: true });
  }
}

/** A running program can't be written to, but another file can take its name. */
export async function replaceByCopy(source: string, target: string, { mode = 0o644 } = {}): Promise<void> {
  const temporary = nameBeside(target);
  await mkdir(dirname(target), { recursive: true });
  try {
    await copyFile(source, temporary);
    const copy = await open(temporary, 'r+');
    try {
      await copy.chmod(mode);
      await copy.sync();
    } finally {
      await copy.close();
    }
    await move(temporary, target);
  } finally {
    await rm(temporary, { force: true });
  }
}

/** Gives the file a second name, under which its content stays when another file takes the first one. */
export function replaceByLinkSync(source: string, target: string): void {
  const temporary = nameBeside(target);
  mkdirSync(dirname(target), { recursive: true });
  try {
    try {
      linkSync(source, temporary);
    } catch {
      copyFileSync(source, temporary); // Not every file system knows second names.
    }
    moveSync(temporary, target);
  } finally {
    rmSync(temporary, { force: true });
  }
}
