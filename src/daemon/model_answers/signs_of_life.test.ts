/*
 * Runs showLife under fake timers beside work that rejects, and checks which events come out.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { showLife } from './signs_of_life';

afterEach(() => {
  vi.useRealTimers();
});

test('shows every ten seconds that a silent model is at work, and nothing more once it has failed', async () => {
  vi.useFakeTimers();
  const emit = vi.fn();
  const work = new Promise((_resolve, reject) => setTimeout(reject, 25_000, new Error('gone')));
  const outcome = expect(showLife({ emit }, work)).rejects.toThrow('gone');
  await vi.advanceTimersByTimeAsync(60_000);
  await outcome;
  // Ticks fall at 10 and 20 seconds; the failure at 25 stops the one at 30.
  expect(emit.mock.calls).toEqual(Array(2).fill(['thinking_delta', { thinkingDelta: '' }]));
});
