import { spawn, spawnSync } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { accessSync, closeSync, constants, openSync, readSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';

const KEPT_ERROR_LENGTH = 4_000;

export interface ProgramResult {
  code: number;
  output: string;
  errors: string;
}

/** Whether the system has a program of this name. */
export function hasProgram(name: string): boolean {
  return (process.env.PATH ?? '').split(delimiter).some((folder) => {
    try {
      accessSync(join(folder, name), constants.X_OK);
      return true;
    } catch {
      return false;
    }
  });
}

/**
 * Runs a program to its end, or until the signal. Its arguments are handed over as they are, never through a shell.
 */
export function runProgram(
  name: string,
  parameters: string[],
  { environment, signal }: { environment?: Record<string, string>; signal?: AbortSignal } = {},
): Promise<ProgramResult> {
  return new Promise((resolve, reject) => {
    const child = spawn(name, parameters, {
      stdio: ['ignore', 'pipe', 'pipe'],
      env: { ...process.env, ...environment },
      windowsHide: true,
    });
    let output = '';
    let errors = '';
    child.stdout.setEncoding('utf8').on('data', (text: string) => {
      output += text;
    });
    child.stderr.setEncoding('utf8').on('data', (text: string) => {
      errors += text;
    });
    const end = () => child.kill();
    signal?.addEventListener('abort', end, { once: true });
    child.once('error', reject);
    child.once('close', (code) => {
      signal?.removeEventListener('abort', end);
      resolve({ code: code ?? -1, output, errors });
    });
  });
}

/** A file that is gone as soon as nobody writes or reads it any more. */
function openNamelessFile(): number {
  const path = join(tmpdir(), `tessarin-${randomUUID()}`);
  const file = openSync(path, 'wx+', 0o600);
  rmSync(path, { force: true });
  return file;
}

/**
 * Starts a program of the user's, which stays when the application ends: it shares neither the terminal's Ctrl+C nor a
 * pipe. Answers how it ended, or nothing when it still runs after the given time.
 */
export async function startProgram(
  name: string,
  parameters: string[],
  environment: Record<string, string>,
  limitMs: number,
): Promise<Omit<ProgramResult, 'output'> | undefined> {
  const errorFile = openNamelessFile();
  let timer: NodeJS.Timeout | undefined;
  try {
    const code = await new Promise<number | undefined>((resolve, reject) => {
      const child = spawn(name, parameters, {
        stdio: ['ignore', 'ignore', errorFile],
        env: { ...process.env, ...environment },
        windowsHide: true,
        // PowerShell does nothing without a console, and what it starts is on its own anyway.
        detached: process.platform !== 'win32',
      });
      child.unref();
      child.once('error', reject);
      child.once('exit', (exitCode) => resolve(exitCode ?? -1));
      timer = setTimeout(resolve, limitMs, undefined);
    });
    if (code === undefined) return undefined;
    const errors = Buffer.alloc(KEPT_ERROR_LENGTH);
    return { code, errors: errors.toString('utf8', 0, readSync(errorFile, errors, 0, errors.length, 0)) };
  } finally {
    clearTimeout(timer);
    closeSync(errorFile);
  }
}

/** As `runProgram`, for callers that can't wait; the input reaches the program without showing in a process list. */
export function runProgramNow(name: string, parameters: string[], input = ''): ProgramResult {
  const { status, stdout, stderr } = spawnSync(name, parameters, {
    input,
    encoding: 'utf8',
    timeout: 60_000,
    windowsHide: true,
  });
  return { code: status ?? -1, output: stdout ?? '', errors: stderr ?? '' };
}

/**
 * A script for Windows takes its values from the environment or its input, so they can't become part of it.
 */
export function powerShellArguments(script: string): string[] {
  return ['-NoProfile', '-NonInteractive', '-STA', '-Command', `$ErrorActionPreference = 'Stop'; ${script}`];
}
