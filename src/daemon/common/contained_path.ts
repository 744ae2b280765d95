import { isAbsolute, relative, sep } from 'node:path';

/** Whether the path is the root or lies below it, as both are written. */
export function isInside(path: string, root: string): boolean {
  const way = relative(root, path);
  return way !== '..' && !way.startsWith(`..${sep}`) && !isAbsolute(way);
}
