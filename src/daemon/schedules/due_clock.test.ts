import { afterEach, expect, it, vi } from 'vitest';
import { DueClock } from './due_clock';

afterEach(() => {
  vi.useRealTimers();
});

it('looks anew when jobs are due once the clock was years ahead, but not for every second that it is set back', () => {
  const now = Date.UTC(2026, 0, 1);
  vi.useFakeTimers({ now });
  const owner = { runDue: vi.fn(), reschedule: vi.fn() };
  const clock = new DueClock([owner]);
  vi.setSystemTime(Date.UTC(2031, 0, 1));
  vi.advanceTimersByTime(1000);
  vi.setSystemTime(now);
  vi.advanceTimersByTime(1000);
  vi.setSystemTime(now - 2000);
  vi.advanceTimersByTime(1000);
  clock.close();
  expect([owner.reschedule.mock.calls.length, owner.runDue.mock.calls.length]).toEqual([1, 3]);
  expect(owner.reschedule.mock.invocationCallOrder[0]).toBeLessThan(
    owner.runDue.mock.invocationCallOrder[1] ?? 0,
  );
});
