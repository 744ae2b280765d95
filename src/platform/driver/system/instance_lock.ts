import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { accessSync, constants, existsSync, mkdirSync, readdirSync, rmSync } from 'node:fs';
import { connect, createServer, type Socket } from 'node:net';
import { join } from 'node:path';

/** The systems cut longer names of sockets off. */
const LONGEST_SOCKET_PATH = 100;
const ATTEMPTS = 5;
const SOCKET_NAME = 'instance';
const STAYS = 'stays';

/**
 * Knocks at the first instance. A process of its own does so, because the answer is needed before the next
 * turn.
 */
function knock(folder: string, name: string): boolean {
  const script = `require('node:net').connect(process.argv[1], () => process.exit(0)).on('error', () => process.exit(1))`;
  const options = { cwd: folder, timeout: 10_000, windowsHide: true };
  return spawnSync(process.execPath, ['-e', script, name], options).status === 0;
}

/**
 * Calls a socket by a name that the system takes. From within its folder each has a short one, so that none has to lie
 * where other users may put theirs.
 */
function callSocket(folder: string, name: string, act: (path: string) => void): void {
  const path = process.platform === 'win32' ? name : join(folder, name);
  if (Buffer.byteLength(path) <= LONGEST_SOCKET_PATH) {
    act(path);
    return;
  }
  const before = process.cwd();
  process.chdir(folder);
  try {
    act(name);
  } finally {
    process.chdir(before);
  }
}

/*
 * Each instance has a socket of its own, with a number above that of the one before. A socket that a killed instance
 * has left behind is passed by and not cleared away first: whoever does that may hit the one that another start has
 * just put there. A pipe of Windows ends with its process.
 */
function nameOf(userDataPath: string, number: number): string {
  if (process.platform !== 'win32') return `${SOCKET_NAME}${number === 0 ? '' : `.${number}`}.sock`;
  const digest = createHash('sha256').update(userDataPath).digest('hex').slice(0, 32);
  return `\\\\.\\pipe\\${SOCKET_NAME}-${digest}`;
}

/** The sockets that are there, the latest first. */
function listSockets(folder: string): number[] {
  if (process.platform === 'win32') return [];
  return readdirSync(folder)
    .flatMap((name) => {
      const [isSocket, number = '0'] = /^instance(?:\.(\d+))?\.sock$/.exec(name) ?? [];
      return isSocket ? [Number(number)] : [];
    })
    .sort((left, right) => right - left);
}

interface InstanceEvents {
  /** Another start found this instance. */
  onSecondInstance(): void;
  /** Another start would like to take this instance's place, and waits for its end or its refusal. */
  onSuccessor(build: string, refuse: () => void): void;
}

/** A start that only knocks leaves without a word; one that wants the place names its build and stays on the line. */
function hearNewcomer(connection: Socket, { onSecondInstance, onSuccessor }: InstanceEvents): void {
  let words = '';
  connection
    .setEncoding('utf8')
    .on('error', () => undefined)
    .on('data', (text: string) => {
      words += text;
      if (words.endsWith('\n')) onSuccessor(words.trim(), () => connection.end(STAYS));
    })
    .on('close', () => {
      if (words === '') onSecondInstance();
    });
}

/** Asks the instance for the folder to end for another build. Answers false when it stays. */
export async function replaceInstance(userDataPath: string, build: string): Promise<boolean> {
  const [latest = 0] = listSockets(userDataPath);
  return new Promise((resolve) => {
    callSocket(userDataPath, nameOf(userDataPath, latest), (path) => {
      const connection = connect(path, () => connection.write(`${build}\n`));
      connection
        .setEncoding('utf8')
        .on('error', () => undefined)
        .on('data', (answer: string) => resolve(answer !== STAYS))
        .on('close', () => resolve(true));
    });
  });
}

/**
 * Makes this process the one instance for the folder, until it ends. Answers false when another one is; that
 * one is told.
 */
export function lockInstance(userDataPath: string, events: InstanceEvents): boolean {
  mkdirSync(userDataPath, { recursive: true });
  for (let attempt = 0; attempt < ATTEMPTS; attempt += 1) {
    const [latest = -1, ...older] = listSockets(userDataPath);
    if (latest >= 0 && knock(userDataPath, nameOf(userDataPath, latest))) return false;
    const name = nameOf(userDataPath, latest + 1);
    const server = createServer((connection) => hearNewcomer(connection, events));
    // Whether the name was free is known at once; the event only repeats it.
    server.on('error', () => undefined);
    callSocket(userDataPath, name, (path) => server.listen(path));
    if (server.listening) {
      server.unref();
      const remove = (number: number) =>
        rmSync(join(userDataPath, nameOf(userDataPath, number)), { force: true });
      older.forEach(remove);
      process.once('exit', () => {
        // Closing removes it by the name that it was given.
        if (existsSync(userDataPath)) callSocket(userDataPath, name, () => server.close());
        // The socket before this one stayed until now, to keep its number from whoever had seen no later one yet.
        remove(latest);
      });
      return true;
    }
    if (process.platform === 'win32' && knock(userDataPath, name)) return false;
  }
  // A profile that can't be written to is the likeliest reason, and the system says it best.
  accessSync(userDataPath, constants.W_OK);
  throw new Error(`The application can't tell whether it runs already: ${userDataPath} is of no use.`);
}
