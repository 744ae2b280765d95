import { renameSync } from 'node:fs';
import { rename } from 'node:fs/promises';
import { setTimeout as wait } from 'node:timers/promises';

/*
 * Renames that put something new in its place. On Windows a program that only reads what is there, such as a virus
 * scanner or a backup, keeps it from being moved or replaced. Most let go within a second.
 */

const HELD_CODES = ['EPERM', 'EACCES', 'EBUSY'];
const PAUSES_MS = process.platform === 'win32' ? [10, 20, 50, 100, 200, 400, 800] : [];

const isHeld = (error: unknown): boolean =>
  error instanceof Error && 'code' in error && HELD_CODES.includes(String(error.code));

export async function move(from: string, to: string): Promise<void> {
  for (const pause of PAUSES_MS) {
    try {
      return await rename(from, to);
    } catch (error) {
      if (!isHeld(error)) throw error;
    }
    await wait(pause);
  }
  await rename(from, to);
}

/** For callers that can't wait for an answer: nothing else happens in this process meanwhile. */
export function moveSync(from: string, to: string): void {
  for (const pause of PAUSES_MS) {
    try {
      renameSync(from, to);
      return;
    } catch (error) {
      if (!isHeld(error)) throw error;
    }
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, pause);
  }
  renameSync(from, to);
}
