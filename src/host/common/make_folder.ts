import { mkdirSync, statSync } from 'node:fs';
import { dirname } from 'node:path';
import { isMissing } from './replace_file';

/**
 * Makes a folder and those above it. For a path that somebody else has chosen: Node's own way of doing this never
 * comes to an end where the system refuses folders altogether, as below /proc.
 */
export function makeFolder(path: string): void {
  try {
    mkdirSync(path);
  } catch (error) {
    const parent = dirname(path);
    if (isMissing(error) && parent !== path) {
      makeFolder(parent);
      mkdirSync(path);
    } else if (!statSync(path, { throwIfNoEntry: false })?.isDirectory()) throw error;
  }
}
