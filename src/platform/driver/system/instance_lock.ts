import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { accessSync, constants, mkdirSync, readdirSync, rmSync } from 'node:fs';
import { createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { basename, dirname, join } from 'node:path';

/** The systems cut longer socket names off. */
const LONGEST_SOCKET_PATH = 100;
const ATTEMPTS = 5;

function socketPathOf(userDataPath: string): string {
  const digest = createHash('sha256').update(userDataPath).digest('hex').slice(0, 32);
  if (process.platform === 'win32') return `\\\\.\\pipe\\instance-${digest}`;
  const path = join(userDataPath, 'instance.sock');
  return Buffer.byteLength(path) <= LONGEST_SOCKET_PATH ? path : join(tmpdir(), `instance-${digest}.sock`);
}

/**
 * Knocks at the first instance. A process of its own does so, because the answer is needed before the next
 * turn.
 */
function knock(path: string): boolean {
  const script = `require('node:net').connect(process.argv[1], () => process.exit(0)).on('error', () => process.exit(1))`;
  return (
    spawnSync(process.execPath, ['-e', script, path], { timeout: 10_000, windowsHide: true }).status === 0
  );
}

/*
 * Each instance has a socket of its own, with a number above that of the one before. A socket that a killed instance
 * has left behind is passed by and not cleared away first: whoever does that may hit the one that another start has
 * just put there. A pipe of Windows ends with its process.
 */
const numberedPath = (path: string, number: number) =>
  number === 0 ? path : path.replace(/\.sock$/, `.${number}.sock`);

/** The sockets that are there, the latest first. */
function listSockets(path: string): number[] {
  if (process.platform === 'win32') return [];
  const stem = basename(path, '.sock');
  return readdirSync(dirname(path))
    .flatMap((name) => {
      const [isSocket, number = '0'] = /^(?:\.(\d+))?\.sock$/.exec(name.slice(stem.length)) ?? [];
      return isSocket && name.startsWith(stem) ? [Number(number)] : [];
    })
    .sort((left, right) => right - left);
}

/**
 * Makes this process the one instance for the folder, until it ends. Answers false when another one is; that
 * one is told, and calls `onSecondInstance`.
 */
export function lockInstance(userDataPath: string, onSecondInstance: () => void): boolean {
  mkdirSync(userDataPath, { recursive: true });
  const path = socketPathOf(userDataPath);
  for (let attempt = 0; attempt < ATTEMPTS; attempt += 1) {
    const [latest = -1, ...older] = listSockets(path);
    if (latest >= 0 && knock(numberedPath(path, latest))) return false;
    const server = createServer((connection) => {
      connection.on('error', () => undefined).end();
      onSecondInstance();
    });
    // Whether the name was free is known at once; the event only repeats it.
    server.on('error', () => undefined).listen(numberedPath(path, latest + 1));
    if (server.listening) {
      server.unref();
      const remove = (number: number) => rmSync(numberedPath(path, number), { force: true });
      older.forEach(remove);
      process.once('exit', () => {
        server.close();
        // It stayed until now, to keep its number from whoever had seen no later one yet.
        remove(latest);
      });
      return true;
    }
    if (process.platform === 'win32' && knock(path)) return false;
  }
  // A profile that can't be written to is the likeliest reason, and the system says it best.
  accessSync(dirname(path), constants.W_OK);
  throw new Error(`The application can't tell whether it runs already: ${path} is of no use.`);
}
