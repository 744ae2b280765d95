import { copyFileSync, existsSync, linkSync, rmSync, statSync } from 'node:fs';

/** Tells whether a file still holds what the daemon has last read or written there. */
export class KnownFile {
  private stamp: string | undefined;
  private known: number | undefined;

  constructor(
    private readonly path: string,
    /** Of what the file holds by now. */
    private readonly readChecksum: () => number | undefined,
  ) {}

  get checksum(): number | undefined {
    return this.known;
  }

  /** To be called after each reading, writing and removal. */
  note(checksum?: number): void {
    this.known = checksum;
    this.stamp = stampOf(this.path);
  }

  isReplaced(): boolean {
    const stamp = stampOf(this.path);
    if (stamp === this.stamp) return false;
    // Cloud folders and backups touch files without a change.
    if (stamp === undefined || this.readChecksum() !== this.known) return true;
    this.stamp = stamp;
    return false;
  }
}

function stampOf(path: string): string | undefined {
  try {
    const stats = statSync(path, { throwIfNoEntry: false });
    return stats && `${stats.size} ${stats.mtimeMs}`;
  } catch {
    return undefined;
  }
}

export const SET_ASIDE_ENDING = '.set-aside';

/** Gives what somebody else has put in a file's place a second name, so that it outlives the next write; the latest only. */
export function keepReplacement(path: string): string | undefined {
  if (!existsSync(path)) return undefined;
  const keptAs = path + SET_ASIDE_ENDING;
  rmSync(keptAs, { force: true });
  try {
    // Whoever is still copying goes on in the same file.
    linkSync(path, keptAs);
  } catch {
    // Not every disk has links.
    copyFileSync(path, keptAs);
  }
  return keptAs;
}
