import { readlinkSync, symlinkSync } from 'node:fs';
import { dirname, join } from 'node:path';

/**
 * Lets further starts find the browser that runs with the profile. For that its socket has a link beside it in the
 * temporary folder, which systems tidy after some days; without the link a start becomes a browser of its own.
 */
export function restoreSingletonCookie(profilePath: string): void {
  try {
    const socket = readlinkSync(join(profilePath, 'SingletonSocket'));
    const cookie = readlinkSync(join(profilePath, 'SingletonCookie'));
    symlinkSync(cookie, join(dirname(socket), 'SingletonCookie'));
  } catch {
    // The link is still there, as nearly always, or this system needs none.
  }
}
