/*
 * Runs the restoring twice in a folder whose cookie link beside the socket is missing. The first
 * call must make the link with the profile's value, 123, and the second, which finds it there,
 * must pass without an error.
 */
import { mkdirSync, mkdtempSync, readlinkSync, rmSync, symlinkSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { restoreSingletonCookie } from './singleton_cookie';

it.skipIf(process.platform === 'win32')('puts back the link that the system has tidied away', () => {
  const folder = mkdtempSync(join(tmpdir(), 'singleton-'));
  const sockets = join(folder, 'sockets');
  mkdirSync(sockets);
  symlinkSync(join(sockets, 'SingletonSocket'), join(folder, 'SingletonSocket'));
  symlinkSync('123', join(folder, 'SingletonCookie'));
  restoreSingletonCookie(folder);
  restoreSingletonCookie(folder);
  expect(readlinkSync(join(sockets, 'SingletonCookie'))).toBe('123');
  rmSync(folder, { recursive: true });
});
