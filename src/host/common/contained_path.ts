import { realpathSync } from 'node:fs';
import { isAbsolute, relative, resolve, sep } from 'node:path';

/** The absolute path, with symbolic links resolved when it exists. */
export function safeCanonicalPath(path: string): string {
  const absolute = resolve(path);
  try {
    return realpathSync(absolute);
  } catch {
    return absolute;
  }
}

/** Whether the target lies below the parent, links resolved. A folder isn't inside itself. */
export function isPathStrictlyInside(target: string, parent: string): boolean {
  const path = relative(safeCanonicalPath(parent), safeCanonicalPath(target));
  return path !== '' && path !== '..' && !path.startsWith(`..${sep}`) && !isAbsolute(path);
}
