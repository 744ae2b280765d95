import { mkdtempSync, readdirSync, readFileSync, rmSync, statSync, utimesSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ConsoleLine } from '../../platform/page_port';
import { Emitter } from '../../platform/signal';
import { FileLogger, type LogDetails } from './logger';
import { captureRendererConsole } from './page_console_capture';
import { PRIVATE_FILE_MODE } from './testing/private_file_mode';

let folder: string;
const print = vi.fn();
const newOutput = () => ({ debug: print, info: print, warn: print, error: print, log: print });

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'log-'));
});

afterEach(() => {
  vi.useRealTimers();
  print.mockClear();
  rmSync(folder, { recursive: true, force: true });
});

const linesOf = (file = ''): LogDetails[] =>
  readFileSync(file, 'utf8')
    .split('\n')
    .slice(0, -1)
    .map((line) => JSON.parse(line));

test('the host console and log events each reach the file once, errors with their cause', () => {
  const output = newOutput();
  const logger = new FileLogger(output);
  logger.writeLine('info', 'app', 'before the file exists');
  const file = logger.open(join(folder, 'logs'));
  logger.captureConsole();
  logger.captureConsole();

  output.warn('careful', { code: 7, url: 'https://joe:pw@a.b/c?key=1' });
  output.log('not captured');
  const selfReferring: LogDetails = {};
  selfReferring.self = selfReferring;
  logger.writeLine('info', 'app', 'dropped', selfReferring);
  const failure = new Error('outer', { cause: new TypeError('inner') });
  logger.logEvent('error', 'app', 'failed', { nested: { failure }, source: 'a page', absent: undefined });
  logger.flushSync();

  const errorRecord = (name: string, message: string) => ({ name, message, stack: expect.any(String) });
  const ts = expect.stringMatching(/^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\.\d{3}Z$/);
  const args = [{ code: 7, url: 'https://a.b/c' }];
  expect(linesOf(file)).toEqual([
    { ts, level: 'warn', source: 'host', scope: 'console', message: 'careful', args },
    {
      ts,
      level: 'error',
      source: 'a page',
      scope: 'app',
      message: 'failed',
      nested: { failure: { ...errorRecord('Error', 'outer'), cause: errorRecord('TypeError', 'inner') } },
    },
  ]);
  const printed = print.mock.calls.map(([text]) => String(text));
  expect(printed).toEqual([
    "careful { code: 7, url: 'https://a.b/c' }",
    'not captured',
    expect.stringMatching(/^\[app\] failed \{/),
  ]);
});

test('where only errors are printed, the file has all the rest', () => {
  const output = newOutput();
  const logger = new FileLogger(output);
  const file = logger.open(folder);
  logger.captureConsole({ printsOnlyErrors: true });
  for (const level of ['log', 'info', 'warn', 'error'] as const) output[level](level);
  logger.logEvent('debug', 'app', 'event');
  logger.flushSync();
  expect(linesOf(file).map(({ message }) => message)).toEqual(['log', 'info', 'warn', 'error', 'event']);
  expect(print.mock.calls).toEqual([['error']]);
});

test('a full batch is written at once, a small one after its time, in order', async () => {
  vi.useFakeTimers();
  const logger = new FileLogger(newOutput());
  const file = logger.open(folder);
  for (let index = 0; index < 501; index += 1) logger.writeLine('info', 'app', String(index));
  logger.writeLine('info', 'app', 'x'.repeat(128 * 1024));
  logger.writeLine('info', 'app', 'last');
  vi.advanceTimersByTime(500);
  vi.useRealTimers();
  await logger.flush();
  const messages = linesOf(file).map((line) => line.message);
  expect(messages).toHaveLength(503);
  expect([messages[0], messages[499], messages[500], messages[502]]).toEqual(['0', '499', '500', 'last']);
});

test('logs are their owner’s, for two weeks, and a folder that can’t be had is no reason to stop', () => {
  const old = join(folder, 'app-2020-01-01.log');
  const recent = join(folder, 'app-2020-01-02.log');
  for (const file of [old, recent]) writeFileSync(file, '', { mode: 0o644 });
  utimesSync(old, 0, 0);
  const logger = new FileLogger(newOutput());
  const file = logger.open(folder) ?? '';
  expect(readdirSync(folder).map((name) => [name, statSync(join(folder, name)).mode & 0o777])).toEqual([
    [basename(recent), PRIVATE_FILE_MODE],
    [basename(file), PRIVATE_FILE_MODE],
  ]);
  expect(new FileLogger(newOutput()).open(join(file, 'logs'))).toBe(undefined);
});

test('repeated page lines merge, and an error keeps its place behind them', () => {
  vi.useFakeTimers();
  const page = { consoleLine: new Emitter<[ConsoleLine]>(), destroyed: new Emitter<[]>() };
  const write = vi.fn();
  captureRendererConsole(page, write);
  const line = { level: 'warn', message: 'slow', line: 3, sourceUrl: 'file:///a.js' } as const;

  for (let count = 0; count < 3; count += 1) page.consoleLine.emit(line);
  page.consoleLine.emit({ ...line, sourceUrl: '' });
  page.consoleLine.emit({ ...line, level: 'error' });
  page.consoleLine.emit({ ...line, line: 4 });
  page.destroyed.emit();
  vi.runAllTimers();

  expect(write.mock.calls).toEqual([
    ['warn', 'renderer', 'slow (×3)', { line: 3, source: 'file:///a.js' }],
    ['warn', 'renderer', 'slow', { line: 3, source: undefined }],
    ['error', 'renderer', 'slow', { line: 3, source: 'file:///a.js' }],
    ['warn', 'renderer', 'slow', { line: 4, source: 'file:///a.js' }],
  ]);
});
