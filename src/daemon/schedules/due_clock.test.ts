/*
 * Drives DueClock with fake timers to see when it asks an owner to reschedule and to run jobs,
 * after the clock was set back or leapt ahead. The owners are mocks, so calls and their order are
 * all that counts.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { HOUR_MS } from '../../shared/durations';
import { DueClock } from './due_clock';

afterEach(() => {
  vi.useRealTimers();
});

it('looks anew when jobs are due once the clock was years ahead, but not for every second that it is set back', () => {
  vi.useFakeTimers({ now: Date.UTC(2031, 0, 1) });
  const owner = { runDue: vi.fn(), reschedule: vi.fn() };
  const clock = new DueClock([owner]);
  const now = Date.UTC(2026, 0, 1);
  vi.setSystemTime(now);
  vi.advanceTimersByTime(1000);
  // The next tick reads a time 2 seconds before the last one, well under the minute that counts as
  // a correction.
  vi.setSystemTime(now - 2000);
  vi.advanceTimersByTime(1000);
  clock.close();
  expect([owner.reschedule.mock.calls.length, owner.runDue.mock.calls.length]).toEqual([1, 2]);
  expect(owner.reschedule.mock.invocationCallOrder[0]).toBeLessThan(
    owner.runDue.mock.invocationCallOrder[0] ?? 0,
  );
});

it('waits half a minute after the computer has slept, until the network is there', () => {
  vi.useFakeTimers();
  const owner = { runDue: vi.fn(), reschedule: vi.fn() };
  const clock = new DueClock([owner]);
  vi.setSystemTime(Date.now() + 8 * HOUR_MS);
  // The first tick sets 30 to wait, 29 more leave 1, and the 31st reaches 0 and runs.
  const runs = [1, 29, 1].map((seconds) => {
    vi.advanceTimersByTime(seconds * 1000);
    return owner.runDue.mock.calls.length;
  });
  clock.close();
  expect(runs).toEqual([0, 0, 1]);
});
