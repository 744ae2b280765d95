import { isClosedConnection, messageOf } from '../../shared/api/failure';
import { getDaemonStatus, isDaemonConnected, isDaemonStatusKnown } from './daemon_status';

export const DEFAULT_RETRY_DELAYS: readonly number[] = [2000, 5000];

/** The running reads of one operation by key; callers of the same key share one read. */
export type Flights<Value> = Map<string, Promise<Value>>;

/** The latest results of one operation by key; `expiresAt` is infinite while the read runs. */
export type SharedResults<Value> = Map<string, { promise: Promise<Value>; expiresAt: number }>;

const tables: { clear(): void }[] = [];

function createTable<Entry>(): Map<string, Entry> {
  const table = new Map<string, Entry>();
  tables.push(table);
  return table;
}

export function createFlights<Value>(): Flights<Value> {
  return createTable();
}

export function createSharedResults<Value>(): SharedResults<Value> {
  return createTable();
}

/** For a test that begins with another bridge: what the one before has answered must not reach it. */
export function forgetSharedReads(): void {
  for (const table of tables) table.clear();
}

/** Waits for a change. A read that began before may not know of it, so the next caller doesn't join one. */
export async function changeOf<Answer>(
  reads: { clear(): void },
  change: Answer | Promise<Answer>,
): Promise<Answer> {
  try {
    return await change;
  } finally {
    reads.clear();
  }
}

export interface SharedReadOptions {
  /** For each attempt. */
  timeoutMs?: number;
  retryDelays?: readonly number[];
  jitterRatio?: number;
}

/** Further messages of failures that took too long, or whose link broke. */
const PASSING_FAILURE = /timed out|WebSocket closed with status code: 1006|WebSocket was closed/;

/** Whether a failure may pass by itself. */
export function isRetryableTransientError(error: unknown): boolean {
  if (!error) return false;
  const message = messageOf(error);
  if (message.includes('NOT_FOUND')) return false;
  return isClosedConnection(error) || PASSING_FAILURE.test(message);
}

export function computeDelayWithJitter(baseDelayMs: number, ratio = 0.15): number {
  return baseDelayMs <= 0 ? 0 : baseDelayMs + Math.floor(baseDelayMs * ratio * Math.random());
}

/** One attempt. A read that loses against the clock runs on; its late answer is dropped. */
async function readOnce<Value>(key: string, read: () => Promise<Value>, timeoutMs: number): Promise<Value> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const timeout = new Promise<never>((_resolve, reject) => {
    timer = setTimeout(() => {
      reject(new Error(`[IPC_READ_TIMEOUT] Request '${key}' timed out after ${timeoutMs}ms`));
    }, timeoutMs);
  });
  try {
    return await Promise.race([read(), timeout]);
  } finally {
    clearTimeout(timer);
  }
}

async function canRetry(error: unknown): Promise<boolean> {
  if (!isRetryableTransientError(error)) return false;
  if (!isDaemonStatusKnown()) await getDaemonStatus().catch(() => null);
  return isDaemonConnected();
}

/** Waits as long as the daemon stays connected; answers whether it did. */
async function waitWhileConnected(delayMs: number): Promise<boolean> {
  const end = performance.now() + delayMs;
  const step = Math.min(200, Math.max(10, delayMs));
  while (isDaemonConnected()) {
    const remaining = end - performance.now();
    if (remaining <= 0) return true;
    await new Promise((resolve) => setTimeout(resolve, Math.min(step, remaining)));
  }
  return false;
}

/**
 * A read that callers of the same key share, with a time limit for each attempt. Failures that may pass are
 * tried again, but only while the daemon is connected.
 */
export function withSingleFlightTimeout<Value>(
  flights: Flights<Value>,
  key: string,
  read: () => Promise<Value>,
  { timeoutMs = 6000, retryDelays = DEFAULT_RETRY_DELAYS, jitterRatio = 0.15 }: SharedReadOptions = {},
): Promise<Value> {
  const running = flights.get(key);
  if (running) return running;

  const land = () => {
    if (flights.get(key) === flight) flights.delete(key);
  };
  const fly = async (): Promise<Value> => {
    for (let attempt = 0; ; attempt += 1) {
      try {
        return await readOnce(key, read, timeoutMs);
      } catch (error) {
        land(); // A caller that comes now must not wait for the retries of this read.
        const delay = retryDelays[attempt];
        if (!(await canRetry(error)) || delay === undefined) throw error;
        if (!(await waitWhileConnected(computeDelayWithJitter(delay, jitterRatio)))) throw error;
      }
    }
  };
  const flight: Promise<Value> = fly().finally(land);
  flights.set(key, flight);
  return flight;
}

/** Beyond that a shared read hangs, and would keep all later callers from their answer. */
const LONGEST_READ_MS = 30_000;

/** A read whose result also serves the callers of the next moment. Failures are never kept. */
export function withSingleFlightCache<Value>(
  results: SharedResults<Value>,
  key: string,
  read: () => Promise<Value>,
  lifetimeMs = 1000,
): Promise<Value> {
  const known = results.get(key);
  if (known && known.expiresAt > performance.now()) return known.promise;

  const entry = { promise: readOnce(key, read, LONGEST_READ_MS), expiresAt: Number.POSITIVE_INFINITY };
  results.set(key, entry);
  entry.promise.then(
    () => {
      entry.expiresAt = performance.now() + lifetimeMs;
    },
    () => {
      if (results.get(key) === entry) results.delete(key);
    },
  );
  return entry.promise;
}

/** A text that is equal for equal values, whatever the order of their keys. */
export function stableStringify(value: unknown): string {
  if (value === null) return 'null';
  if (typeof value === 'string') return JSON.stringify(value);
  if (Array.isArray(value)) return `[${value.map(stableStringify).join(',')}]`;
  if (typeof value !== 'object') return String(value);
  const fields = Object.entries(value).sort(([left], [right]) => (left < right ? -1 : 1));
  return `{${fields.map(([name, field]) => `${JSON.stringify(name)}:${stableStringify(field)}`).join(',')}}`;
}

export function requestCacheKey(method: string, argument: unknown): string {
  return `${method}:${stableStringify(argument)}`;
}
