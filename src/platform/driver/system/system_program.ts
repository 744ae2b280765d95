import { spawn, spawnSync } from 'node:child_process';
import { accessSync, constants } from 'node:fs';
import { delimiter, join } from 'node:path';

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

/** Runs a program to its end. Its arguments are handed over as they are, never through a shell. */
export function runProgram(
  name: string,
  parameters: string[],
  environment: Record<string, string> = {},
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
    child.once('error', reject);
    child.once('close', (code) => resolve({ code: code ?? -1, output, errors }));
  });
}

/** The same for callers that can't wait; the input reaches the program without showing in a process list. */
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
