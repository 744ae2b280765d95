/*
 * Checks how long shared reads wait, when they are tried again and when their results are dropped,
 * both on the helpers themselves and through operations built on them. The tests of timing script
 * the answers of a bridge, start reads without awaiting them, move a fake clock forward and then
 * compare outcomes and calls. The clock has to move before such an outcome is awaited, or the
 * await would not end. Scripting a bridge also empties the shared tables, so an earlier test's
 * results are not served again.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { DaemonConnectionState } from '../../shared/api/daemon_status';
import { listAgents, saveAgent } from './agent_operations';
import { setCurrentDaemonStatus } from './daemon_status';
import { listProjects } from './project_operations';
import { deleteCustomProvider, getProviderDetails } from './provider_operations';
import { listSessions } from './session_operations';
import {
  createFlights,
  createSharedResults,
  requestCacheKey,
  withSingleFlightCache,
  withSingleFlightTimeout,
} from './shared_reads';
import { scriptBridge } from './testing/scripted_bridge';

const daemonStatus = (state: DaemonConnectionState) => ({
  state,
  daemonUrl: '',
  error: null,
  daemonInfo: null,
});
const never = () => new Promise<never>(() => {});

/** How a read ended and when, in milliseconds from its start. */
async function outcomeOf(
  read: Promise<unknown>,
): Promise<{ after: number; value?: unknown; error?: string }> {
  // Both handlers are attached at once, so a rejection that comes while the fake clock runs is
  // already handled. `Date` is faked too, which makes the times exact.
  const start = Date.now();
  return read.then(
    (value) => ({ after: Date.now() - start, value }),
    (error: Error) => ({ after: Date.now() - start, error: error.message }),
  );
}

beforeEach(() => {
  vi.useFakeTimers();
  // With a random value of 0 there is no jitter: a delay of 2000 stays 2000, where the ratio of
  // 0.15 could add up to 299.
  vi.spyOn(Math, 'random').mockReturnValue(0);
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

describe('a read that callers share', () => {
  it('tries three times while the daemon is connected', async () => {
    setCurrentDaemonStatus(daemonStatus('connected'));
    const callTimes: number[] = [];
    const start = Date.now();
    scriptBridge({
      listProjects: () => {
        callTimes.push(Date.now() - start);
        return never();
      },
    });
    const outcomes = Promise.all([outcomeOf(listProjects()), outcomeOf(listProjects())]);
    await vi.runAllTimersAsync();
    // Each attempt may take 6000 ms, and the waits between them are 2000 and 5000. The calls thus
    // start at 0, 6000 + 2000 = 8000 and 14000 + 5000 = 19000, and the last gives up at 25000. Two
    // callers cause three calls, not six, because they share one read.
    const timedOut = {
      after: 25_000,
      error: "[IPC_READ_TIMEOUT] Request 'listProjects' timed out after 6000ms",
    };
    expect(await outcomes).toEqual([timedOut, timedOut]);
    expect(callTimes).toEqual([0, 8000, 19_000]);
  });

  it('stops waiting soon after the daemon is gone', async () => {
    setCurrentDaemonStatus(daemonStatus('connected'));
    const bridge = scriptBridge({ listSessions: () => Promise.reject(new Error('WebSocket was closed')) });
    const outcome = outcomeOf(listSessions({ projectId: 'p' }));
    // The wait looks at the connection in steps of 200 ms, so a change at 210 is noticed at 400.
    // There the connection is checked before the remaining time, and the first error is thrown
    // instead of a second attempt.
    await vi.advanceTimersByTimeAsync(210);
    setCurrentDaemonStatus(daemonStatus('disconnected'));
    await vi.runAllTimersAsync();
    expect(await outcome).toEqual({ after: 400, error: 'WebSocket was closed' });
    expect(bridge.calls).toHaveLength(1);
  });

  // The last column is the number of bridge calls. `PROJECT_NOT_FOUND: timed out` also fits the
  // pattern of passing failures, but NOT_FOUND is looked for first and rules out a retry.
  // `OPERATION_CANCELED` may pass, yet without a connected daemon it ends after one call.
  it.each([
    ['a refusal of the host', 'connected', 'Invalid or missing projectId', 1],
    ['a missing project, however slow', 'connected', 'PROJECT_NOT_FOUND: timed out', 1],
    ['a passing failure without a daemon', 'reconnecting', 'OPERATION_CANCELED', 1],
    ['a passing failure with a daemon', 'connected', 'OPERATION_CANCELED', 2],
  ] as const)('passes %s on word for word', async (_name, state, message, attempts) => {
    setCurrentDaemonStatus(daemonStatus(state));
    const bridge = scriptBridge({ listSessions: () => Promise.reject(new Error(message)) });
    const outcome = outcomeOf(listSessions({ projectId: ' p ' }));
    await vi.runAllTimersAsync();
    expect((await outcome).error).toBe(message);
    // The spaces around the id must reach the bridge unchanged, on the retry as well.
    expect(bridge.calls).toEqual(Array(attempts).fill(['listSessions', { projectId: ' p ' }]));
  });

  it('asks for the status once when nobody has seen one', async () => {
    setCurrentDaemonStatus(null);
    // The first failure may pass, but with an unknown status the read must ask for it before it
    // decides. The answer `connected` permits the second attempt, which gets the empty list.
    const answers = [Promise.reject(new Error('timed out')), Promise.resolve([])];
    const bridge = scriptBridge({
      listSessions: () => answers.shift() ?? never(),
      getDaemonStatus: async () => daemonStatus('connected'),
    });
    const outcome = outcomeOf(listSessions({ projectId: 'p' }));
    await vi.runAllTimersAsync();
    expect(await outcome).toEqual({ after: 400, value: [] });
    expect(bridge.calls.map(([member]) => member)).toEqual([
      'listSessions',
      'getDaemonStatus',
      'listSessions',
    ]);
  });

  it('leaves the place of a newer read alone when it ends', async () => {
    setCurrentDaemonStatus(daemonStatus('connected'));
    const flights = createFlights<string>();
    const read = (answers: (() => Promise<string>)[]) =>
      withSingleFlightTimeout(flights, 'key', () => answers.shift()?.() ?? never(), { retryDelays: [100] });
    const first = read([() => Promise.reject(new Error('timed out')), async () => 'first']);
    await vi.advanceTimersByTimeAsync(50);
    // The first read left its place as soon as its attempt failed. A caller at 50 therefore finds
    // nothing to join and starts a read of its own, which ends at 550.
    const second = read([() => new Promise((resolve) => setTimeout(resolve, 500, 'second'))]);
    await vi.advanceTimersByTimeAsync(100);
    // By now, at 150, the first read has retried at 100 and ended. It removes an entry only if
    // that is its own, so the third caller still joins the second read; otherwise it would get
    // `third`.
    const third = read([async () => 'third']);
    await vi.runAllTimersAsync();
    expect(await Promise.all([first, second, third])).toEqual(['first', 'second', 'second']);
  });
});

it('keeps a result for a moment after it came, and a failure not at all', async () => {
  const results = createSharedResults<number>();
  let count = 0;
  const read = () =>
    withSingleFlightCache(results, 'key', async () => {
      count += 1;
      await new Promise((resolve) => setTimeout(resolve, 700));
      if (count === 1) throw new Error('failed');
      return count;
    });
  const after = async (delayMs: number) => {
    await vi.advanceTimersByTimeAsync(delayMs);
    const answer = read().catch(() => 'failure');
    await vi.advanceTimersByTimeAsync(700);
    return answer;
  };
  // The first read fails at 700 and is dropped, so the second call reads again and gets 2 at 1400.
  // That result is good until 2400, and the call at 1650 is served from it.
  const answers = [await after(0), await after(0), await after(250)];
  vi.setSystemTime(0); // A clock that was ahead is set right.
  // Expiry is measured with `performance.now()`, which a new system time doesn't move. The last
  // call comes at 3350, after 2400, and reads anew; measured by `Date`, the old result would seem
  // fresh for much longer.
  expect([...answers, await after(1000)]).toEqual(['failure', 2, 2, 3]);
});

it('gives up a shared read that hangs, and reads anew for the next caller', async () => {
  const results = createSharedResults<number>();
  const reads = [never, async () => 7];
  const read = () => withSingleFlightCache(results, 'key', async () => reads.shift()?.() ?? 0);
  const first = outcomeOf(read());
  // This is the limit for one cached read. Its timeout removes the entry, so the next caller takes
  // the second answer from the list.
  await vi.advanceTimersByTimeAsync(30_000);
  expect(await first).toEqual({ after: 30_000, error: expect.stringContaining('timed out') });
  expect(await read()).toBe(7);
});

it('reads anew after a change', async () => {
  const bridge = scriptBridge({
    getProviderDetails: never,
    deleteCustomProvider: async () => ({ success: true, requiresRestart: false }),
    listAgents: async () => [],
    saveAgent: async ({ agent }) => agent,
  });
  // Not awaited, since it doesn't settle here. If the deletion left it in its table, the next call
  // would join it and the bridge would see one request fewer.
  getProviderDetails();
  await deleteCustomProvider({ name: 'p' });
  getProviderDetails();
  await listAgents();
  await saveAgent({ id: 'a' });
  await listAgents();
  expect(bridge.calls.map(([member]) => member)).toEqual([
    'getProviderDetails',
    'deleteCustomProvider',
    'getProviderDetails',
    'listAgents',
    'saveAgent',
    'listAgents',
  ]);
});

it('gives equal requests equal keys', () => {
  const key = requestCacheKey('listTasks', { status: ['a', null], spaceId: undefined, limit: 5 });
  // Members are sorted by name, while the order of an array is kept. A member that is `undefined`
  // stays in the key, unlike in plain JSON, so leaving it out gives another key.
  expect(key).toBe('listTasks:{"limit":5,"spaceId":undefined,"status":["a",null]}');
  expect(requestCacheKey('listTasks', { limit: 5, spaceId: undefined, status: ['a', null] })).toBe(key);
});
