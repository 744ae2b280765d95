/*
 * Checks the exception log and the console wrapper against real files, in a folder made afresh for
 * each test and removed after it. The fake app answers that folder for its data, and the
 * environment names the same one for temporary files, so a record lands in one place whether the
 * app is ready or not. The tests then read the labels back from the log itself.
 */
import { mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { PRIVATE_FILE_MODE } from '../../common/testing/private_file_mode';
import { createExceptionHandlers, wrapConsoleSafely } from './epipe_guard';

let folder: string;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'guard-'));
  // Must follow `mkdtempSync`, which still needs the real temporary folder. Node's `tmpdir` reads
  // TMPDIR or, on Windows, TEMP at each call.
  vi.stubEnv('TMPDIR', folder);
  vi.stubEnv('TEMP', folder);
  vi.spyOn(console, 'error').mockImplementation(() => {});
});

afterEach(() => {
  vi.restoreAllMocks();
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true, force: true });
});

const appIn = (isReady: boolean) => ({ isReady, getPath: () => folder });

const recordedLabels = () =>
  [...readFileSync(join(folder, 'tessarin-exceptions.log'), 'utf8').matchAll(/^\[.+Z\] \[(.+?)\] /gm)].map(
    (match) => match[1],
  );

test.each([
  ['a broken pipe before ready', Object.assign(new Error('x'), { code: 'EPIPE' }), false, false],
  ['a page that went away before ready', new TypeError('Object has been destroyed'), false, false],
  ['a fault before ready', new Error('no migration'), false, true],
  ['nothing thrown before ready', undefined, false, true],
  ['a fault while running', new Error('fault'), true, false],
])('%s', (_name, error, isReady, isFatal) => {
  const exit = vi.fn();
  createExceptionHandlers(appIn(isReady), exit).uncaughtException(error, 'uncaughtException');
  // The first record is written even for a recoverable error; only a fatal one adds the second
  // label and the exit code 1.
  expect(recordedLabels()).toEqual([
    'uncaughtException:uncaughtException',
    ...(isFatal ? ['fatal-startup-crash'] : []),
  ]);
  expect(exit.mock.calls).toEqual(isFatal ? [[1]] : []);
});

test('records are their owner’s, for two weeks', () => {
  const file = join(folder, 'tessarin-exceptions.log');
  const record = (time: number) => `[${new Date(time).toISOString()}] [${time}] Error: x\n  at y\n\n`;
  const recent = record(Date.now() - 1000);
  // Two records from 1970 come before one that is a second old. Old records are dropped once for
  // each path in a process, so this needs the test's own fresh folder.
  writeFileSync(file, record(0) + record(1) + recent, { mode: 0o644 });
  createExceptionHandlers(appIn(true), vi.fn()).unhandledRejection(new Error('new'));
  expect(readFileSync(file, 'utf8').startsWith(recent)).toBe(true);
  expect([recordedLabels().at(-1), statSync(file).mode & 0o777]).toEqual([
    'unhandledRejection',
    PRIVATE_FILE_MODE,
  ]);
});

test('printing never throws, and only a real failure is recorded', () => {
  const failWith = (error: Error) => () => {
    throw error;
  };
  const output = {
    debug: vi.fn(),
    info: vi.fn(),
    log: failWith(new Error('log')),
    warn: failWith(new Error('warn')),
    error: failWith(Object.assign(new Error('gone'), { code: 'EPIPE' })),
  };
  wrapConsoleSafely(appIn(true), output);
  output.log();
  output.warn();
  output.error();
  output.error = failWith(new Error('full'));
  wrapConsoleSafely(appIn(true), output);
  output.error();
  expect(recordedLabels()).toEqual(['console.error failed']);
});
