import { readlinkSync, renameSync, rmSync, statfsSync, symlinkSync } from 'node:fs';
import { hostname } from 'node:os';
import { join } from 'node:path';

/** The file systems of Linux that one computer has for itself: ext4, btrfs, XFS, F2FS, ZFS, bcachefs, overlayfs, tmpfs. */
const OWN_FILE_SYSTEMS = [
  0xef53, 0x9123683e, 0x58465342, 0xf2f52010, 0x2fc12fc1, 0xca451a4e, 0x794c7630, 0x01021994,
];

/**
 * The browser's lock names the computer and the process. When the computer has got another name, the browser takes its
 * own lock for that of a stranger, for ever after a power cut. Under the new name it looks for the process.
 */
export function renameSingletonLock(profilePath: string, computer = hostname()): void {
  const path = join(profilePath, 'SingletonLock');
  try {
    const [, owner, processId] = /^(.+)-(\d+)$/.exec(readlinkSync(path)) ?? [];
    // A home folder on the network may really be in use elsewhere.
    if (!owner || owner === computer || !OWN_FILE_SYSTEMS.includes(statfsSync(profilePath).type)) return;
    rmSync(`${path}.new`, { force: true });
    symlinkSync(`${computer}-${processId}`, `${path}.new`);
    renameSync(`${path}.new`, path);
  } catch {
    // There is none, as nearly always.
  }
}
