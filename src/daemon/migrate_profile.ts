import { existsSync, mkdirSync, readlinkSync, rmSync } from 'node:fs';
import { cp } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { hasErrorCode, isProcessAlive } from './common/process_state';
import { move } from './state/replace_file';

/** A browser that uses the profile keeps a link there, named after its host and process. */
function ownerOfProfile(folder: string): number | null {
  try {
    const pid = Number(readlinkSync(join(folder, 'SingletonLock')).split('-').at(-1));
    return pid > 0 && isProcessAlive(pid) ? pid : null;
  } catch {
    return null;
  }
}

/** Moves an earlier profile to its new place; leaves both alone when the new place is taken. */
export async function migrateProfile({ from, to }: { from: string; to: string }): Promise<void> {
  if (!existsSync(from) || existsSync(to)) return;
  const owner = ownerOfProfile(from);
  if (owner !== null) throw new Error(`The earlier profile is in use by process ${owner}.`);

  mkdirSync(dirname(to), { recursive: true });
  try {
    move(from, to);
  } catch (error) {
    if (!hasErrorCode(error, 'EXDEV')) throw error;
    const partial = `${to}.partial`;
    rmSync(partial, { recursive: true, force: true });
    await cp(from, partial, { recursive: true, verbatimSymlinks: true });
    move(partial, to);
  }
}
