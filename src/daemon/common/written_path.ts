import { existsSync, readdirSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';

/**
 * A path with the names that the disk has for it. A Mac writes "Ü" as two signs, keyboards and models as one, and only a
 * Mac finds one by the other. What isn't there under any spelling keeps its name.
 */
export function asWritten(path: string): string {
  const folder = dirname(path);
  if (folder === path || existsSync(path)) return path;
  const [place, name] = [asWritten(folder), basename(path)];
  const spelling = name.normalize();
  const hasOtherSpellings = spelling !== name.normalize('NFD');
  return join(
    place,
    (hasOtherSpellings && listNames(place).find((each) => each.normalize() === spelling)) || name,
  );
}

function listNames(folder: string): string[] {
  try {
    return readdirSync(folder);
  } catch {
    return [];
  }
}
