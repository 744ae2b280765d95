import { constants, copyFileSync, linkSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { connect } from 'node:net';
import { join } from 'node:path';
import { isRecord } from '../shared/api/json_record';
import { inSystemLanguage } from './common/language';
import { hasErrorCode, isProcessAlive } from './common/process_state';

/** Another living daemon works on the data directory. */
export class LockConflict extends Error {}

const ATTEMPTS = 10;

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

/*
 * Each owner has a lock of its own, with a number above that of the one before. A lock that a crash has left behind is
 * passed by and not cleared away first: whoever does that may hit the lock that another starter has just put there.
 */
const pathOf = (folder: string, number: number) =>
  join(folder, number === 0 ? 'lock.json' : `lock.${number}.json`);

/** The locks that are there, the latest first. */
const listLocks = (folder: string): number[] =>
  readdirSync(folder)
    .flatMap((name) => {
      const [isLock, number = '0'] = /^lock(?:\.(\d+))?\.json$/.exec(name) ?? [];
      return isLock ? [Number(number)] : [];
    })
    .sort((left, right) => right - left);

const copyToFree = (from: string, to: string) => copyFileSync(from, to, constants.COPYFILE_EXCL);

async function hasOtherOwner(folder: string, path: string): Promise<boolean> {
  const others = listLocks(folder)
    .map((number) => pathOf(folder, number))
    .flatMap((other) => (other === path ? [] : (readOwner(other) ?? [])));
  return (await Promise.all(others.map(isAlive))).includes(true);
}

/** Takes the folder for this process; answers what gives it back. */
export async function lockFolder(folder: string, port: number): Promise<() => void> {
  let place: typeof copyToFree = linkSync;
  const own = join(folder, `lock.${process.pid}.tmp`);
  writeFileSync(own, JSON.stringify({ pid: process.pid, port } satisfies Owner));
  try {
    for (let attempt = 0; attempt < ATTEMPTS; attempt += 1) {
      const [latest = -1, ...older] = listLocks(folder);
      const owner = readOwner(pathOf(folder, latest));
      if (owner && (await isAlive(owner))) {
        throw new LockConflict(
          inSystemLanguage({
            zh: `数据目录正被进程 ${owner.pid} 使用。`,
            en: `The data directory is in use by process ${owner.pid}.`,
          }),
        );
      }
      const path = pathOf(folder, latest + 1);
      try {
        // Unlike a write, a link appears with its whole content, and fails when the name is taken.
        place(own, path);
      } catch (error) {
        if (hasErrorCode(error, 'EEXIST')) continue;
        if (place === copyToFree) throw error;
        // USB sticks and some network folders know no links.
        place = copyToFree;
        continue;
      }
      // A copy is empty for a moment, in which others pass it by. Of two who look around now, one at least sees the other.
      if (place === copyToFree && (await hasOtherOwner(folder, path))) {
        rmSync(path, { force: true });
        continue;
      }
      // The latest one stays: it keeps its number from whoever has seen no later one yet.
      for (const number of older) rmSync(pathOf(folder, number), { force: true });
      // So does this one, without an owner, or its number would be free for whoever has seen it for the last time.
      return () => writeFileSync(path, '');
    }
    throw new LockConflict(
      inSystemLanguage({
        zh: '数据目录正被另一个进程占用。',
        en: 'The data directory is being taken by another process.',
      }),
    );
  } finally {
    rmSync(own, { force: true });
  }
}
