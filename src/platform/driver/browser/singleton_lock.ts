import { readlinkSync, renameSync, rmSync, statfsSync, symlinkSync } from 'node:fs';
import { hostname } from 'node:os';
import { join } from 'node:path';

/** The file systems of Linux that one computer has for itself: ext4, btrfs, XFS, F2FS, ZFS, bcachefs, overlayfs, tmpfs. */
const OWN_FILE_SYSTEMS = [
  0xef53, 0x9123683e, 0x58465342, 0xf2f52010, 0x2fc12fc1, 0xca451a4e, 0x794c7630, 0x01021994,
];

const pathOf = (profilePath: string): string => join(profilePath, 'SingletonLock');
const readLock = (path: string): string[] => /^(.+)-(\d+)$/.exec(readlinkSync(path)) ?? [];

/**
 * The browser's lock names the computer and the process. When the computer has got another name, the browser takes its
 * own lock for that of a stranger, for ever after a power cut. Under the new name it looks for the process.
 */
export function renameSingletonLock(profilePath: string, computer = hostname()): void {
  const path = pathOf(profilePath);
  try {
    const [, owner, processId] = readLock(path);
    // A home folder on the network may really be in use elsewhere.
    if (!owner || owner === computer || !OWN_FILE_SYSTEMS.includes(statfsSync(profilePath).type)) return;
    rmSync(`${path}.new`, { force: true });
    symlinkSync(`${computer}-${processId}`, `${path}.new`);
    renameSync(`${path}.new`, path);
  } catch {
    // There is none, as nearly always.
  }
}

/** Why a browser didn't start whose profile another computer has locked. It may have asked its user before. */
export function findForeignLock(profilePath: string): Error | undefined {
  const path = pathOf(profilePath);
  try {
    const [, owner] = readLock(path);
    if (!owner || owner === hostname()) return undefined;
    return new Error(
      `The browser's profile is in use on another computer, "${owner}". Quit tessarin there, or delete ${path} if it no longer runs there.`,
    );
  } catch {
    return undefined;
  }
}
