import { readdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { isProcessAlive } from '../common/process_state';

/** Removes what killed daemons had only half written when they ended. Never fails: what stays does no harm. */
export async function removeLeftovers(folder: string): Promise<void> {
  const names = await readdir(folder, { recursive: true }).catch(() => []);
  for (const name of names) {
    const [, pid] = /\.(\d+)\.tmp$/.exec(name) ?? [];
    if (pid && !isProcessAlive(Number(pid)))
      await rm(join(folder, name), { force: true }).catch(console.error);
  }
}
