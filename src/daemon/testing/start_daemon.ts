/**
 * A real stand-in daemon for tests of the whole project:
 *
 *   const daemon = await startDaemon();
 *   await fetch(`${daemon.endpoint.daemonUrl}/api/v1/space/list`, { headers: daemon.headers });
 *   await daemon.stop();
 *
 * The daemon works in a temporary data directory, which a later run clears away; `startDaemon({ dataDir })` starts
 * another one on the same directory after `stop()` (a clean end) or `kill()` (a crash).
 * `startDaemon({ diskSize })` gives it a small disk that ends with it, where `canMountDisks()`; see `DaemonOptions`.
 * `bundleDaemon()` answers the path of the executable, for `TESSARIN_DAEMON_PATH`.
 * What daemons have written about their errors stands beside a test that fails.
 * The words that bring out tool calls, approvals and the like stand in src/daemon/README.md.
 */

import { execFile, spawn, spawnSync } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { mkdtempSync, readdirSync, rmSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { promisify } from 'node:util';
import { afterEach } from 'vitest';
import { HOUR_MS } from '../../shared/durations';

const root = resolve(dirname(fileURLToPath(import.meta.url)), '../../..');

export interface TestDaemon {
  endpoint: { daemonUrl: string; token: string };
  /** The authorisation that every request needs. */
  headers: { authorization: string };
  dataDir: string;
  pid: number;
  /** Closes the daemon's standard input and answers its exit code. */
  stop(): Promise<number | null>;
  /** Ends it at once, as a crash would. */
  kill(): Promise<void>;
}

let executable: Promise<string> | undefined;

/** Has the daemon built as it is for users, when its sources changed since the last time; answers the executable. */
export function bundleDaemon(): Promise<string> {
  executable ??= promisify(execFile)(process.execPath, ['scripts/build.mjs', '--test-daemon'], {
    cwd: root,
  }).then(({ stdout }) => stdout.trim().split('\n').at(-1) ?? '');
  return executable;
}

const FOLDER_PREFIX = 'tessarin-daemon-';

/** Test runners end their workers without notice, so each start clears away what old runs have left. */
function temporaryDataDir(): string {
  for (const name of readdirSync(tmpdir())) {
    if (!name.startsWith(FOLDER_PREFIX)) continue;
    const folder = join(tmpdir(), name);
    const age = Date.now() - (statSync(folder, { throwIfNoEntry: false })?.mtimeMs ?? Date.now());
    if (age > HOUR_MS) rmSync(folder, { recursive: true, force: true });
  }
  return mkdtempSync(join(tmpdir(), FOLDER_PREFIX));
}

/** Runs a program that alone sees a disk of its own in a folder, with what is there, and with no more room than that. */
function onDisk(folder: string, size: string, room?: string): string[] {
  const fill = `cat /dev/zero > "$0/filler" 2> /dev/null || truncate -s -${room} "$0/filler"`;
  const script = [
    `cd "$0" && mount -t tmpfs -o size=${size} tmpfs "$0" && cp -a . "$0" && cd /`,
    ...(room ? [fill] : []),
    'exec "$@"',
  ];
  return ['unshare', '-Urm', 'sh', '-ec', script.join('\n'), folder];
}

export function canMountDisks(): boolean {
  const [program = '', ...rest] = onDisk(temporaryDataDir(), '1m');
  return process.platform === 'linux' && spawnSync(program, [...rest, 'true']).status === 0;
}

interface DaemonOptions {
  dataDir?: string;
  /** As `mount` takes it. The test finds the disk in `/proc/PID/root`. */
  diskSize?: string;
  /** The free part of the disk; a file `filler` takes the rest. */
  diskRoom?: string;
}

/** What all daemons of a test file have written since its last test. */
let latestErrors = '';

afterEach(({ task }) => {
  if (task.result?.state === 'fail' && latestErrors) console.error(`From the daemon:\n${latestErrors}`);
  latestErrors = '';
});

/** Starts a daemon and waits until it is ready; fails with what it printed when it ends first. */
export async function startDaemon(options: DaemonOptions = {}): Promise<TestDaemon> {
  const dataDir = options.dataDir ?? temporaryDataDir();
  const token = randomBytes(32).toString('hex');
  const disk = options.diskSize ? onDisk(dataDir, options.diskSize, options.diskRoom) : [];
  const [program = '', ...rest] = [...disk, process.execPath, await bundleDaemon()];
  const child = spawn(program, rest, {
    // The first records are in the system's language, which must not depend on the machine.
    env: {
      ...process.env,
      LC_ALL: 'en_US.UTF-8',
      TESSARIN_DAEMON_TOKEN: token,
      TESSARIN_DATA_DIR: dataDir,
    },
  });
  const exited = once(child, 'exit');

  const daemonUrl = await new Promise<string>((resolveUrl, reject) => {
    let output = '';
    let errors = '';
    child.stderr.setEncoding('utf8').on('data', (text: string) => {
      errors += text;
      latestErrors += text;
    });
    child.stdout.setEncoding('utf8').on('data', (text: string) => {
      output += text;
      const [, url] = /TESSARIN_DAEMON_READY (\S+)\s/.exec(output) ?? [];
      if (url) resolveUrl(url);
    });
    child.once('error', reject);
    child.once('close', (code) => reject(new Error(`The daemon ended with ${code}: ${errors.trim()}`)));
  });

  return {
    endpoint: { daemonUrl, token },
    headers: { authorization: `Bearer ${token}` },
    dataDir,
    pid: child.pid ?? 0,
    async stop() {
      child.stdin.end();
      await exited;
      return child.exitCode;
    },
    async kill() {
      child.kill('SIGKILL');
      await exited;
    },
  };
}
