import { readdir, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';

/** The folders in the data directory in which the host replaces files. */
const FOLDERS = ['.', 'core', 'logs', 'bin', 'runtime', 'runtime/renderer', 'plugin/datas/@tessarin.core'];
const ID = '[\\da-f]{8}(?:-[\\da-f]{4}){3}-[\\da-f]{12}';
/** Files that had not got their names yet, and folders in which an interface was unpacked. */
const TEMPORARY = new RegExp(`\\.${ID}\\.tmp$|^\\.(?:extract|backup)-${ID}$`);

/** Removes what killed hosts had only half written when they ended. Never fails: what stays does no harm. */
export async function removeLeftovers(dataDir: string): Promise<void> {
  for (const folder of FOLDERS) {
    const names = await readdir(join(dataDir, folder)).catch(() => []);
    for (const name of names.filter((entry) => TEMPORARY.test(entry))) {
      const path = join(dataDir, folder, name);
      // Younger ones may still be written to.
      const isOld = await stat(path).then(
        ({ mtimeMs }) => mtimeMs < performance.timeOrigin,
        () => false,
      );
      if (isOld) await rm(path, { recursive: true, force: true }).catch(console.error);
    }
  }
}
