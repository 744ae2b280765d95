import { mkdirSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';
import { hasErrorCode } from '../common/process_state';

const HELD_CODES = ['EPERM', 'EACCES', 'EBUSY'];
const PAUSES_MS = process.platform === 'win32' ? [10, 20, 50, 100, 200, 400, 800] : [];

/**
 * Moves a file or folder. On Windows a program that only reads it, or what it replaces, such as a virus scanner or a
 * backup, is in the way for a moment; most let go within a second.
 */
export function move(from: string, to: string): void {
  for (const pause of PAUSES_MS) {
    try {
      renameSync(from, to);
      return;
    } catch (error) {
      if (!HELD_CODES.some((code) => hasErrorCode(error, code))) throw error;
    }
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, pause);
  }
  renameSync(from, to);
}

/** Replaces a file as a whole: after a crash or a power cut it has the old content or the new. */
export function replaceFile(path: string, content: string | Uint8Array): void {
  mkdirSync(dirname(path), { recursive: true });
  const temporary = `${path}.${process.pid}.tmp`;
  try {
    writeFileSync(temporary, content, { mode: 0o600, flush: true });
    move(temporary, path);
  } finally {
    rmSync(temporary, { force: true });
  }
}
