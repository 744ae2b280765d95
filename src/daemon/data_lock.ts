import { linkSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { connect } from 'node:net';
import { join } from 'node:path';
import { isRecord } from '../shared/api/json_record';
import { hasErrorCode, isProcessAlive } from './common/process_state';

/** Another living daemon works on the data directory. */
export class LockConflict extends Error {}

interface Owner {
  pid: number;
  port: number;
}

function readOwner(path: string): Owner | null {
  try {
    const value: unknown = JSON.parse(readFileSync(path, 'utf8'));
    if (!isRecord(value) || typeof value.pid !== 'number' || typeof value.port !== 'number') return null;
    return { pid: value.pid, port: value.port };
  } catch {
    return null;
  }
}

/** A process id may have been given to another program meanwhile, so the owner's port must answer too. */
async function isAlive(owner: Owner): Promise<boolean> {
  if (!isProcessAlive(owner.pid)) return false;
  return new Promise((resolve) => {
    const socket = connect(owner.port, '127.0.0.1');
    const answer = (isOpen: boolean) => {
      socket.destroy();
      resolve(isOpen);
    };
    socket.once('connect', () => answer(true));
    socket.once('error', () => answer(false));
  });
}

/** Takes the folder for this process; answers what gives it back. */
export async function lockFolder(folder: string, port: number): Promise<() => void> {
  const path = join(folder, 'lock.json');
  const own = `${path}.${process.pid}`;
  writeFileSync(own, JSON.stringify({ pid: process.pid, port } satisfies Owner));
  try {
    for (let attempt = 0; attempt < 3; attempt += 1) {
      try {
        // Unlike a write, a link appears with its whole content, and fails when the name is taken.
        linkSync(own, path);
        return () => rmSync(path, { force: true });
      } catch (error) {
        if (!hasErrorCode(error, 'EEXIST')) throw error;
      }
      const owner = readOwner(path);
      if (owner && (await isAlive(owner))) {
        throw new LockConflict(`The data directory is in use by process ${owner.pid}.`);
      }
      // Another starter may have cleared the old lock and taken its own while we looked.
      if (readOwner(path)?.port === owner?.port) rmSync(path, { force: true });
    }
    throw new LockConflict('The data directory is being taken by another process.');
  } finally {
    rmSync(own, { force: true });
  }
}
