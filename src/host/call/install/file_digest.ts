import { createHash } from 'node:crypto';
import { createReadStream, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { pipeline } from 'node:stream/promises';

/** The file's SHA-256 in hexadecimal digits; empty when it can't be read. */
export async function digestFile(path: string): Promise<string> {
  const digest = createHash('sha256');
  try {
    await pipeline(createReadStream(path), digest);
  } catch {
    return '';
  }
  return digest.digest('hex');
}

/** One SHA-256 for the names and contents of all files below a folder; empty when one can't be read or is none. */
export function digestFolder(folder: string): string {
  const digest = createHash('sha256');
  const add = (directory: string): void => {
    const entries = readdirSync(directory, { withFileTypes: true });
    for (const entry of entries.toSorted((left, right) => (left.name < right.name ? -1 : 1))) {
      const path = join(directory, entry.name);
      digest.update(`${entry.isDirectory() ? 'folder' : 'file'} ${entry.name}\0`);
      if (entry.isDirectory()) {
        add(path);
        digest.update('end\0');
      } else if (entry.isFile()) digest.update(createHash('sha256').update(readFileSync(path)).digest());
      else throw new Error(`${path} is no file.`);
    }
  };
  try {
    add(folder);
    return digest.digest('hex');
  } catch {
    return '';
  }
}
