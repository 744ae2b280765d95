import { realpathSync } from 'node:fs';
import { isAbsolute, relative, resolve, sep } from 'node:path';

/** The absolute path, as the system writes it when it exists: without links and short names. */
export function safeCanonicalPath(path: string): string {
  const absolute = resolve(path);
  try {
    return realpathSync.native(absolute);
  } catch {
    return absolute;
  }
}

/** Whether the path is the root or lies below it; also right for a root that ends in a separator. */
export function isInside(path: string, root: string): boolean {
  const way = relative(root, path);
  return way !== '..' && !way.startsWith(`..${sep}`) && !isAbsolute(way);
}

/** Whether the target lies below the parent, links resolved. A folder isn't inside itself. */
export function isPathStrictlyInside(target: string, parent: string): boolean {
  return isWrittenInside(safeCanonicalPath(target), safeCanonicalPath(parent));
}

/** The same as the paths are written, also for what doesn't exist yet. */
export function isWrittenInside(target: string, parent: string): boolean {
  return isInside(target, parent) && !isInside(parent, target);
}
