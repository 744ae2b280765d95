/*
 * Checks that a lock left under another computer name takes the given one and keeps its process
 * number, old-name-123 becoming new-name-123, and that a profile without a lock causes no error.
 */
import { mkdtempSync, readlinkSync, rmSync, symlinkSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { renameSingletonLock } from './singleton_lock';

it.skipIf(process.platform !== 'linux')('goes with the computer’s name', () => {
  const folder = mkdtempSync(join(tmpdir(), 'singleton-'));
  const lock = join(folder, 'SingletonLock');
  renameSingletonLock(folder, 'new-name');
  symlinkSync('old-name-123', lock);
  renameSingletonLock(folder, 'new-name');
  expect(readlinkSync(lock)).toBe('new-name-123');
  rmSync(folder, { recursive: true });
});
