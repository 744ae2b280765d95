/*
 * Runs the shutdown with callbacks that each write an entry into one shared log, so the order of
 * the steps can be compared as a plain list. Time is faked, which lets the deadlines pass without
 * real waiting.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { HostState } from '../bizservice/window/host_state';
import { createTestBinding } from '../openservice/testing/test_binding';
import { HostShutdown, type HostShutdownOptions } from './host_shutdown';

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, 'error').mockImplementation(() => {});
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

function setUp(options: Partial<HostShutdownOptions> = {}) {
  const state = new HostState();
  const log: string[] = [];
  const channels = [{ stop: async () => void log.push('channel') }];
  // Popping from one array gives the channel to the first window and undefined to the second, as
  // with windows that share a connection. Hence two window endings but a single 'channel' entry.
  const connection = { takeChannelForShutdown: () => channels.pop() };
  for (const id of [1, 2]) state.windowBindings.set(id, createTestBinding({ connection }));
  const shutdown = new HostShutdown({
    state,
    endUpdateWatch: () => log.push('watch'),
    disposeVoice: async () => void log.push('voice'),
    disposeBatcher: ({ isClosing }) => log.push(`batcher, closing ${isClosing}`),
    endStreams: (_binding, reason) => log.push(reason),
    // push returns the new length, so this records the step and answers true at once.
    stopOwnedDaemon: async () => log.push('daemon') > 0,
    flushLog: async () => void log.push('log'),
    flushLogSync: () => log.push('log at once'),
    exit: (code) => log.push(`exit ${code}`),
    ...options,
  });
  shutdown.addCleanUp(() => void log.push('clean-up'));
  return { shutdown, log, channels };
}

it('ends everything in order, once, however often it is asked', async () => {
  const { shutdown, log } = setUp();
  // The first call sets isAppShuttingDown before its first await, so the second returns without
  // logging.
  await Promise.all([shutdown.handleAppShutdown(), shutdown.handleAppShutdown()]);
  const windowEnd = ['batcher, closing true', 'Application quitting'];
  expect(log).toEqual([
    'watch',
    'voice',
    ...windowEnd,
    ...windowEnd,
    'channel',
    'daemon',
    'log',
    'log at once',
    'clean-up',
    'log at once',
    'exit 0',
  ]);
});

it('waits for nothing longer than a moment, and tells of a daemon that would not end', async () => {
  const never = () => new Promise<never>(() => {});
  const { shutdown, log, channels } = setUp({ disposeVoice: never, stopOwnedDaemon: async () => false });
  channels.push({ stop: never }, { stop: () => Promise.reject(new Error('gone')) });
  shutdown.addCleanUp(never);
  void shutdown.handleAppShutdown();
  // Voice, channels and the hanging clean-up each use up 1500 ms, one after another. The channels
  // are waited for together and count once, so exit comes at 4500 ms and not at 4499.
  await vi.advanceTimersByTimeAsync(3 * 1500 - 1);
  expect(log).not.toContain('exit 1');
  await vi.advanceTimersByTimeAsync(1);
  expect(log.at(-1)).toBe('exit 1');
});
