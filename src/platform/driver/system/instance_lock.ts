import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { mkdirSync, rmSync, statSync } from 'node:fs';
import { createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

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

function fileNumberOf(path: string): bigint | undefined {
  return statSync(path, { bigint: true, throwIfNoEntry: false })?.ino;
}

/**
 * Makes this process the one instance for the folder, until it ends. Answers false when another one is; that
 * one is told, and calls `onSecondInstance`.
 */
export function lockInstance(userDataPath: string, onSecondInstance: () => void): boolean {
  mkdirSync(userDataPath, { recursive: true });
  const path = socketPathOf(userDataPath);
  for (let attempt = 0; attempt < ATTEMPTS; attempt += 1) {
    const server = createServer((connection) => {
      connection.on('error', () => undefined).end();
      onSecondInstance();
    });
    // Whether the name was free is known at once; the event only repeats it.
    server.on('error', () => undefined).listen(path);
    if (server.listening) {
      server.unref();
      process.once('exit', () => server.close());
      return true;
    }
    const fileNumber = fileNumberOf(path);
    if (knock(path)) return false;
    // Left behind by a killed instance, unless another start has just replaced it.
    if (process.platform !== 'win32' && fileNumberOf(path) === fileNumber) rmSync(path, { force: true });
  }
  throw new Error(`The application can't tell whether it runs already: ${path} is of no use.`);
}
