import { randomInt } from 'node:crypto';
import {
  appendFileSync,
  chmodSync,
  closeSync,
  mkdirSync,
  openSync,
  readdirSync,
  rmSync,
  statSync,
} from 'node:fs';
import { appendFile } from 'node:fs/promises';
import { join } from 'node:path';
import { format } from 'node:util';
import { plainText } from '../../shared/plain_text';
import { withoutAddressDetails } from './proxy_credentials';

export type LogLevel = 'debug' | 'info' | 'warn' | 'error';
export type LogDetails = Record<string, unknown>;

export interface HttpExchange {
  requestId?: string;
  method?: string;
  url?: string;
  status?: number;
  durationMs?: number;
  error?: string;
  errorCode?: string;
}

type Print = (...values: unknown[]) => void;
export type ConsoleLike = Record<LogLevel | 'log', Print>;

/** Logs may hold users' own words, so they are for their owner, and not for ever. */
export const LOG_FILE_MODE = 0o600;
export const KEPT_LOG_MS = 14 * 24 * 3600 * 1000;

const LOG_FLUSH_INTERVAL_MS = 500;
const LOG_MAX_PENDING_LINES = 500;
const LOG_MAX_PENDING_BYTES = 128 * 1024;

const LOG_SOURCE = 'host';
const capturedLevels: readonly LogLevel[] = ['debug', 'info', 'warn', 'error'];

interface PendingBatch {
  filePath: string;
  lines: string[];
  byteCount: number;
}

const textOf = (batch: PendingBatch) => `${batch.lines.join('\n')}\n`;

/** Errors have no enumerable members, so plain JSON would show them as `{}`. */
function toLogged(_key: string, value: unknown): unknown {
  if (typeof value === 'string') return withoutAddressDetails(value);
  if (!(value instanceof Error)) return value;
  return { name: value.name, message: value.message, stack: value.stack, cause: value.cause };
}

/** The console's output often ends in a log, too. */
const toPrinted = (...values: unknown[]): string => withoutAddressDetails(format(...values));

/** Collects JSON lines in memory and appends them to one file in batches. */
export class FileLogger {
  private currentFile: string | undefined;
  private pending: PendingBatch | undefined;
  private flushTimer: NodeJS.Timeout | undefined;
  private flushChain: Promise<void> = Promise.resolve();
  private hasExitHook = false;
  private savedPrints: Record<LogLevel, Print> | undefined;

  constructor(private readonly output: ConsoleLike) {}

  /** Answers the file; nothing when the folder can't be had, and then the host runs without a log. */
  open(directory: string): string | undefined {
    try {
      mkdirSync(directory, { recursive: true });
    } catch (error) {
      this.output.error('There is no log file:', error);
      return undefined;
    }
    removeOldLogs(directory);
    const filePath = join(directory, `app-${localLogDateStamp()}.log`);
    if (this.pending && this.pending.filePath !== filePath) this.flushSync();
    this.currentFile = filePath;
    try {
      closeSync(openSync(filePath, 'a', LOG_FILE_MODE));
    } catch {
      // Later appends may still succeed; if not, their lines are lost without harm to the host.
    }
    if (!this.hasExitHook) {
      this.hasExitHook = true;
      process.on('exit', () => this.flushSync());
    }
    return filePath;
  }

  writeLine(level: LogLevel, scope: string, message: string, details?: LogDetails): void {
    const filePath = this.currentFile;
    if (!filePath) return;
    let line: string;
    try {
      const record = { ts: new Date().toISOString(), level, source: LOG_SOURCE, scope, message, ...details };
      line = JSON.stringify(record, toLogged);
    } catch {
      return;
    }
    if (this.pending && this.pending.filePath !== filePath) this.flushSync();
    this.pending ??= { filePath, lines: [], byteCount: 0 };
    this.pending.lines.push(line);
    this.pending.byteCount += Buffer.byteLength(line) + 1;
    if (
      this.pending.lines.length >= LOG_MAX_PENDING_LINES ||
      this.pending.byteCount >= LOG_MAX_PENDING_BYTES
    ) {
      void this.flush();
    } else {
      this.flushTimer ??= setTimeout(() => void this.flush(), LOG_FLUSH_INTERVAL_MS).unref();
    }
  }

  /** Writes the record and prints it past the capture, so that the file gets it once. */
  logEvent(level: LogLevel, scope: string, message: string, details?: LogDetails): void {
    this.writeLine(level, scope, message, details);
    const print = this.savedPrints?.[level] ?? this.output.log;
    print(toPrinted(`[${scope}] ${message}`, ...(details ? [details] : [])));
  }

  /** Completes when everything handed over so far has been appended. */
  flush(): Promise<void> {
    const batch = this.takePending();
    if (batch) {
      this.flushChain = this.flushChain.then(() => appendFile(batch.filePath, textOf(batch))).catch(() => {});
    }
    return this.flushChain;
  }

  flushSync(): void {
    const batch = this.takePending();
    if (!batch) return;
    try {
      appendFileSync(batch.filePath, textOf(batch));
    } catch {
      // The log never fails its caller.
    }
  }

  captureConsole({ printsOnlyErrors = false } = {}): void {
    if (this.savedPrints) return;
    const { debug, info, warn, error } = this.output;
    const skip = () => {};
    const saved = printsOnlyErrors
      ? { debug: skip, info: skip, warn: skip, error }
      : { debug, info, warn, error };
    // Else no file would have these lines.
    if (printsOnlyErrors) this.output.log = (...values) => this.output.info(...values);
    this.savedPrints = saved;
    for (const level of capturedLevels) {
      this.output[level] = (...values) => {
        const [first, ...rest] = values;
        this.writeLine(level, 'console', plainText(first), rest.length > 0 ? { args: rest } : undefined);
        saved[level](toPrinted(...values));
      };
    }
  }

  private takePending(): PendingBatch | undefined {
    clearTimeout(this.flushTimer);
    this.flushTimer = undefined;
    const batch = this.pending;
    this.pending = undefined;
    return batch;
  }
}

/** Never fails: what stays is for the next start. */
function removeOldLogs(directory: string): void {
  try {
    for (const name of readdirSync(directory)) {
      if (!/^app-\d{4}-\d\d-\d\d\.log$/.test(name)) continue;
      const path = join(directory, name);
      if (Date.now() - statSync(path).mtimeMs > KEPT_LOG_MS) rmSync(path);
      else chmodSync(path, LOG_FILE_MODE);
    }
  } catch {
    // A folder or a file of somebody else's.
  }
}

const hostLogger = new FileLogger(console);

export const initFileLogger = (directory: string): string | undefined => hostLogger.open(directory);
/** In the classic console of Windows a click selects text, and then whoever prints there waits for a key. */
export const installConsoleCapture = (): void =>
  hostLogger.captureConsole({ printsOnlyErrors: process.platform === 'win32' && process.stdout.isTTY });
export const flushLogger = (): Promise<void> => hostLogger.flush();
export const flushLoggerSync = (): void => hostLogger.flushSync();

export function writeLine(level: LogLevel, scope: string, message: string, details?: LogDetails): void {
  hostLogger.writeLine(level, scope, message, details);
}

export function logEvent(level: LogLevel, scope: string, message: string, details?: LogDetails): void {
  hostLogger.logEvent(level, scope, message, details);
}

export function logHttpExchange(scope: string, exchange: HttpExchange): void {
  const hasFailed = exchange.error !== undefined || (exchange.status ?? 0) >= 400;
  logEvent(hasFailed ? 'warn' : 'debug', scope, 'http exchange', { ...exchange });
}

/** The local date as year, month and day, which names the day's log file. */
function localLogDateStamp(now = new Date()): string {
  const month = String(now.getMonth() + 1).padStart(2, '0');
  const day = String(now.getDate()).padStart(2, '0');
  return `${String(now.getFullYear()).padStart(4, '0')}-${month}-${day}`;
}

/** An id for the `x-request-id` header: the caller's area, the time and six random characters. */
export function newRequestId(prefix = 'req'): string {
  const random = randomInt(36 ** 6)
    .toString(36)
    .padStart(6, '0');
  return `${prefix}-${Date.now().toString(36)}-${random}`;
}
