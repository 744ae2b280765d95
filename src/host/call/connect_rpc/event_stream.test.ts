/*
 * Checks how `EventStream` reopens and closes, with fake timers and one log in which the order of
 * all callbacks can be compared.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { EventStream, type EventStreamOptions } from './event_stream';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function setUp() {
  const log: string[] = [];
  // Every probe takes the next entry: an error makes it fail, and an empty queue lets it succeed.
  const probes: (Error | undefined)[] = [];
  let handlers: Parameters<EventStreamOptions['open']>[0] | undefined;
  const stream = new EventStream({
    open: (given) => {
      log.push('open');
      handlers = given;
      return () => log.push('cancel');
    },
    probe: async () => {
      log.push('probe');
      const failure = probes.shift();
      if (failure) throw failure;
    },
    onEvent: () => log.push('event'),
    onReconnecting: ({ message }) => log.push(`reconnecting: ${message}`),
    onReconnected: () => log.push('reconnected'),
  });
  // Breaks the stream that was opened last, as its handlers replace the earlier ones.
  return { stream, log, probes, fail: (message: string) => handlers?.onError(new Error(message)) };
}

test('a lost stream counts as back only once the daemon has answered, with growing delays', async () => {
  const { stream, log, probes, fail } = setUp();
  probes.push(new Error('refused'), new Error('refused'));
  stream.open();
  fail('reset');
  // The delays double from 300 to 600 to 1200 ms, so this stops one millisecond before the third
  // probe.
  await vi.advanceTimersByTimeAsync(300 + 600 + 1199);
  const untilThen = [
    'open',
    'reconnecting: reset',
    'probe',
    'reconnecting: refused',
    'probe',
    'reconnecting: refused',
  ];
  expect(log).toEqual(untilThen);
  await vi.advanceTimersByTimeAsync(1);
  expect(log).toEqual([...untilThen, 'probe', 'reconnected', 'open']);
});

test('a closed stream neither reports nor opens again, even when its probe is still out', async () => {
  const { stream, log, fail } = setUp();
  stream.open();
  fail('reset');
  // Advancing without awaiting starts the probe but leaves its result unhandled, so `close` falls
  // in between.
  vi.advanceTimersByTime(300);
  stream.close();
  // Longer than the greatest retry delay of 5000 ms, so a retry still scheduled would show in the
  // log. 'cancel' is absent because the failed stream had already dropped its cancel function.
  await vi.advanceTimersByTimeAsync(10_000);
  expect(log).toEqual(['open', 'reconnecting: reset', 'probe']);
});
