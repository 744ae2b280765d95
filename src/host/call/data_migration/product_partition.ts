import { lstatSync, readlinkSync, realpathSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';

/** The earlier product's browser partition, once it is certain that nothing uses it; nothing without one. */
export function inactiveProductPartition(source: string): string | undefined {
  const partitions = dirname(source);
  if (basename(source) !== 'yurn-desktop' || basename(partitions) !== 'Partitions') {
    throw new Error('Not a partition of the earlier product');
  }
  const profile = dirname(partitions);
  if (![profile, partitions, source].every(physicalDirectoryOrMissing)) return undefined;
  assertProfileIsIdle(profile);
  return join(realpathSync(dirname(profile)), basename(profile), 'Partitions', 'yurn-desktop');
}

/** True for a real folder, false when nothing is there; anything else, a link included, is refused. */
function physicalDirectoryOrMissing(directory: string): boolean {
  const entry = lstatSync(directory, { throwIfNoEntry: false });
  if (!entry) return false;
  if (!entry.isDirectory()) throw new Error(`Not a folder: ${directory}`);
  return true;
}

/** A browser marks its profile with a link whose target ends in its process id. */
function assertProfileIsIdle(profile: string): void {
  const lock = join(profile, 'SingletonLock');
  const entry = lstatSync(lock, { throwIfNoEntry: false });
  if (!entry) return;
  if (!entry.isSymbolicLink()) throw new Error('Unknown profile lock');
  const target = readlinkSync(lock);
  const processId = target.slice(target.lastIndexOf('-') + 1);
  if (!/^\d+$/.test(processId) || Number(processId) === 0) throw new Error('Unreadable profile lock');
  if (isProcessAlive(Number(processId))) throw new Error('The earlier product is running');
}

function isProcessAlive(processId: number): boolean {
  try {
    process.kill(processId, 0);
    return true;
  } catch (error) {
    if (error instanceof Error && 'code' in error && error.code === 'ESRCH') return false;
    throw error;
  }
}
