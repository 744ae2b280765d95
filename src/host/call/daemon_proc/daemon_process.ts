import { type ChildProcessWithoutNullStreams, spawn } from 'node:child_process';
import { createServer } from 'node:net';
import { setTimeout as delay } from 'node:timers/promises';
import { messageOf } from '../../../shared/api/failure';
import type { DaemonCommand } from './daemon_path_resolver';

const MAX_OUTPUT_CHARS = 8192;
const KEPT_OUTPUT_CHARS = 4096;
const STARTUP_LIMIT_MS = 30_000;
/** Lines that a running daemon printed longer ago have nothing to do with its end. */
const LAST_WORDS_MS = 5000;
const TERMINATION_LIMIT_MS = 3000;
const KILL_LIMIT_MS = 1000;
const LAST_WORDS_LIMIT_MS = 200;

/** The white space behind the address shows that it has arrived whole. */
const readinessPattern = /(?:TESSARIN_DAEMON_READY|Tessarin host listening on)\s+(https?:\/\/\S+)\s/;

export type DaemonChild = ChildProcessWithoutNullStreams;

export function spawnDaemonProcess({ command, args }: DaemonCommand, env: NodeJS.ProcessEnv): DaemonChild {
  console.log(`Daemon launched: ${command}`);
  return spawn(command, args, { env, stdio: 'pipe', windowsHide: true });
}

/** Whether the child has ended or never ran. */
export const hasChildEnded = (child: DaemonChild): boolean =>
  child.pid === undefined || child.exitCode !== null || child.signalCode !== null;

/**
 * Follows a new child: answers the address that it announces, or fails with what went wrong. An exit after
 * that goes to `onExited`. Both pipes are read as long as the child lives, or it would block on a full one.
 */
export function followDaemonStart(
  child: DaemonChild,
  onExited: (message: string) => void,
  startupLimitMs = STARTUP_LIMIT_MS,
): Promise<string> {
  return new Promise((resolve, reject) => {
    let isSettled = false;
    let output = '';
    let errorOutput = '';
    let printedAt = 0;
    const forgetOldOutput = () => {
      if (isSettled && performance.now() - printedAt > LAST_WORDS_MS) errorOutput = '';
    };
    const describe = (message: string) => {
      forgetOldOutput();
      const detail = errorOutput.trim();
      return detail ? `${message} Details: ${detail}` : message;
    };
    const settle = (report: () => void) => {
      if (isSettled) return;
      isSettled = true;
      clearTimeout(timer);
      report();
    };
    const fail = (message: string) => settle(() => reject(new Error(message)));
    const timer = setTimeout(
      () => fail(describe(`Owned daemon startup timed out after ${startupLimitMs / 1000}s.`)),
      startupLimitMs,
    );

    child.stdout.setEncoding('utf8').on('data', (chunk: string) => {
      if (isSettled) return;
      output += chunk;
      const address = readinessPattern.exec(output)?.[1];
      if (address === undefined) {
        output = keepTail(output);
        return;
      }
      try {
        const daemonUrl = validateLocalDaemonUrl(address);
        errorOutput = '';
        settle(() => resolve(daemonUrl));
      } catch (error) {
        fail(`Daemon emitted invalid readiness URL: ${messageOf(error)}`);
      }
    });
    child.stderr.setEncoding('utf8').on('data', (chunk: string) => {
      forgetOldOutput();
      errorOutput = keepTail(errorOutput + chunk);
      printedAt = performance.now();
    });
    child.stdin.on('error', () => {}); // The child may close its end first.
    child.on('error', (error) => fail(`Failed to spawn owned daemon: ${error.message}`));
    child.on('exit', (code, signal) => {
      const ending = `with code=${code} signal=${signal}.`;
      if (isSettled) {
        onExited(describe(`Daemon process terminated unexpectedly ${ending}`));
        return;
      }
      // Its reasons may arrive after its end; a process that it has left behind can keep their pipe open for ever.
      const closed = new Promise((resolve) => child.once('close', resolve));
      void Promise.race([closed, delay(LAST_WORDS_LIMIT_MS, undefined, { ref: false })]).then(() =>
        fail(describe(`Owned daemon process exited prematurely ${ending}`)),
      );
    });
  });
}

const keepTail = (text: string) => (text.length > MAX_OUTPUT_CHARS ? text.slice(-KEPT_OUTPUT_CHARS) : text);

/** Asks the child to end, then makes it. Answers false when it still runs after both waits. */
export async function waitForChildExitWithDeadline(
  child: DaemonChild,
  termMs = TERMINATION_LIMIT_MS,
  killMs = KILL_LIMIT_MS,
): Promise<boolean> {
  if (hasChildEnded(child)) return true;
  const waiting = new AbortController();
  child.once('exit', () => waiting.abort());
  const waitUpTo = (limitMs: number) => delay(limitMs, undefined, { signal: waiting.signal }).catch(() => {});
  child.stdin.end();
  // On Windows this signal kills at once; there the closed input alone asks the daemon to end.
  if (process.platform !== 'win32') child.kill('SIGTERM');
  await waitUpTo(termMs);
  if (hasChildEnded(child)) return true;
  child.kill('SIGKILL');
  await waitUpTo(killMs);
  return hasChildEnded(child);
}

/** Whether a daemon could listen there now. */
export const isPortFree = (port: number): Promise<boolean> =>
  new Promise((resolve) => {
    const server = createServer().once('error', () => resolve(false));
    server.listen(port, '127.0.0.1', () => server.close(() => resolve(true)));
  });

/** The address without its path, if it is one of this machine's own. */
export function validateLocalDaemonUrl(text: string): string {
  if (!URL.canParse(text)) throw new Error(`Invalid daemon URL format: '${text}'`);
  const url = new URL(text);
  if (url.protocol !== 'http:' && url.protocol !== 'https:') {
    throw new Error(`Disallowed protocol '${url.protocol}'. Only http: and https: are allowed.`);
  }
  if (url.hostname !== '127.0.0.1' && url.hostname !== 'localhost') {
    throw new Error(
      `Disallowed host '${url.hostname}'. Only local loopback endpoints (127.0.0.1 / localhost) are allowed.`,
    );
  }
  if (url.username || url.password) throw new Error('Daemon URL must not contain user credentials.');
  if (url.search) throw new Error('Daemon URL must not contain query parameters.');
  if (url.hash) throw new Error('Daemon URL must not contain hash/fragment.');
  // Also refuses a scheme's default port, which parsing drops.
  if (!url.port || url.port === '0') {
    throw new Error(`Invalid daemon port '${url.port}'. Port must be between 1 and 65535.`);
  }
  return url.origin;
}
