import { createHash } from 'node:crypto';
import { closeSync, openSync, readSync } from 'node:fs';
import { homedir } from 'node:os';
import { join, relative } from 'node:path';

const SCRIPT_LENGTH = 8_000;

/** The beginning of a file, which may be a program of hundreds of megabytes. */
function readStart(path: string): string {
  const file = openSync(path, 'r');
  try {
    const start = Buffer.alloc(SCRIPT_LENGTH);
    return start.toString('utf8', 0, readSync(file, start, 0, start.length, 0));
  } finally {
    closeSync(file);
  }
}

/** Ubuntu has a script in front of the snap. */
function findSnapName(browserPath: string): string | undefined {
  const [, name] = /^\/snap\/bin\/([\w-]+)$/.exec(browserPath) ?? [];
  if (name) return name;
  try {
    const start = readStart(browserPath);
    return start.startsWith('#!') ? /^exec \/snap\/bin\/([\w-]+)/m.exec(start)?.[1] : undefined;
  } catch {
    return undefined; // A name that the system looks up.
  }
}

/**
 * The folder in which a browser that comes as a snap keeps what is its own; nothing for any other browser. Hidden folders
 * of the user's home and all outside of it are closed to a snap.
 */
export function findSnapFolder(browserPath: string, home = homedir()): string | undefined {
  const name = process.platform === 'linux' ? findSnapName(browserPath) : undefined;
  return name && join(home, 'snap', name, 'common', 'tessarin');
}

/** The profile's own place, or one in the snap's folder where the browser couldn't write there. */
export function reachableProfilePath(path: string, snapFolder: string | undefined, home = homedir()): string {
  if (!snapFolder || !relative(home, path).startsWith('.')) return path;
  return join(snapFolder, createHash('sha256').update(path).digest('hex').slice(0, 12));
}
