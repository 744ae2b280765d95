import { appendFileSync, chmodSync, existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import type { AppPort } from '../../../platform/app_port';
import { messageOf } from '../../../shared/api/failure';
import { type ConsoleLike, KEPT_LOG_MS, LOG_FILE_MODE } from '../../common/logger';
import { withoutAddressDetails } from '../../common/proxy_credentials';

const EXCEPTION_LOG_NAME = 'tessarin-exceptions.log';

const recoverableCodes = new Set(['EPIPE', 'ERR_STREAM_DESTROYED', 'EBADF', 'EIO']);
const recoverableTexts = [
  'write EPIPE',
  'ERR_STREAM_DESTROYED',
  'Object has been destroyed',
  'Render frame was disposed',
];
/** Frames of Node's own stream writing. */
const recoverableFrames = /node:internal\/stream_base_commons|WriteWrap\.onWriteComplete/;

type GuardedApp = Pick<AppPort, 'isReady' | 'getPath'>;

/** Keeps the host alive when its output breaks, and records every exception that nobody caught. */
export function installPlatformGuards(app: GuardedApp): void {
  installStreamEpipeGuards();
  wrapConsoleSafely(app, console);
  installGlobalExceptionHandlers(app);
}

/** Without a listener, a closed terminal or pipe would end the process. */
function installStreamEpipeGuards(): void {
  process.stdout?.on('error', () => {});
  process.stderr?.on('error', () => {});
}

/** Makes printing unable to throw. */
export function wrapConsoleSafely(app: GuardedApp, output: ConsoleLike): void {
  const { error, warn, log } = output;
  output.error = (...values) => {
    try {
      error(...values);
    } catch (failure) {
      const code = codeOf(failure);
      if (code !== 'EPIPE' && code !== 'ERR_STREAM_DESTROYED') {
        safeAppendExceptionLog(app, 'console.error failed', failure);
      }
    }
  };
  output.warn = silenced(warn);
  output.log = silenced(log);
}

function silenced(print: (...values: unknown[]) => void) {
  return (...values: unknown[]) => {
    try {
      print(...values);
    } catch {
      // A line that can't be printed is no reason to fail.
    }
  };
}

function installGlobalExceptionHandlers(app: GuardedApp): void {
  const handlers = createExceptionHandlers(app, (code) => process.exit(code));
  process.on('uncaughtException', handlers.uncaughtException);
  process.on('unhandledRejection', handlers.unhandledRejection);
}

/** With these installed Node prints nothing by itself: they say what happened, unless only a pipe or page went. */
export function createExceptionHandlers(app: GuardedApp, exit: (code: number) => void) {
  return {
    uncaughtException(error: unknown, origin: string): void {
      safeAppendExceptionLog(app, `uncaughtException:${origin}`, error);
      if (isRecoverable(error)) return;
      if (app.isReady) {
        console.error('[UNCAUGHT_EXCEPTION]', error);
        return;
      }
      safeAppendExceptionLog(app, 'fatal-startup-crash', error);
      console.error('[STARTUP_FAILURE]', error);
      exit(1);
    },
    unhandledRejection(reason: unknown): void {
      safeAppendExceptionLog(app, 'unhandledRejection', reason);
      if (!isRecoverable(reason)) console.error('[UNHANDLED_REJECTION]', reason);
    },
  };
}

/** Whether the value says no more than that a pipe or a page went away. */
function isRecoverable(value: unknown): boolean {
  if (value === undefined || value === null) return false;
  if (recoverableCodes.has(codeOf(value) ?? '')) return true;
  const stack = value instanceof Error ? (value.stack ?? '') : String(value);
  const message = messageOf(value);
  return recoverableFrames.test(stack) || recoverableTexts.some((text) => message.includes(text));
}

function codeOf(value: unknown): string | undefined {
  if (typeof value !== 'object' || value === null || !('code' in value)) return undefined;
  return typeof value.code === 'string' ? value.code : undefined;
}

function safeAppendExceptionLog(app: GuardedApp, label: string, error: unknown): void {
  try {
    const text =
      error instanceof Error ? `${error.name}: ${error.message}\n${error.stack ?? ''}` : String(error);
    const file = join(exceptionLogFolder(app), EXCEPTION_LOG_NAME);
    mkdirSync(dirname(file), { recursive: true });
    dropOldRecords(file);
    const record = `[${new Date().toISOString()}] [${label}] ${withoutAddressDetails(text)}\n\n`;
    appendFileSync(file, record, { mode: LOG_FILE_MODE });
  } catch {
    // This log is the last resort; nothing is left to report its own failure to.
  }
}

/** Once for each start is enough: in a storm of exceptions the log must not be read again for every one. */
const tidyFiles = new Set<string>();

function dropOldRecords(file: string): void {
  if (tidyFiles.has(file)) return;
  tidyFiles.add(file);
  if (!existsSync(file)) return;
  chmodSync(file, LOG_FILE_MODE);
  const text = readFileSync(file, 'utf8');
  const isKept = (time: string | undefined) => Date.now() - Date.parse(time ?? '') < KEPT_LOG_MS;
  const firstKept = [...text.matchAll(/^\[([\d-]+T[\d:.]+Z)\] /gm)].find(([, time]) => isKept(time));
  const start = firstKept?.index ?? text.length;
  if (start > 0) writeFileSync(file, text.slice(start));
}

function exceptionLogFolder(app: GuardedApp): string {
  try {
    if (app.isReady) return app.getPath('userData');
  } catch {
    // The desktop can't tell; the temporary folder always serves.
  }
  return tmpdir();
}
