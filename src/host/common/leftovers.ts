import { readdir, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';

/** Where the host replaces files, inside the data directory. */
const FOLDERS = ['.', 'core', 'logs', 'bin', 'runtime', 'runtime/renderer', 'plugin/datas/@tessarin.core'];
const TEMPORARY = /\.[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}\.tmp$/;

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
      if (isOld) await rm(path, { force: true }).catch(console.error);
    }
  }
}
