/*
 * Plays a daemon that answers, hangs and wakes up, and checks what a listener is told and how
 * often the daemon is asked. Fake timers drive the rounds, and the mocked answer is changed
 * between them.
 */
import { atom } from 'nanostores';
import { afterEach, expect, it, vi } from 'vitest';
import type { DaemonStatusPayload } from '../../shared/api/daemon_status';
import { Failure, hostFailures } from '../../shared/api/failure';
import { createDaemonSilence } from './daemon_silence';

afterEach(() => {
  vi.useRealTimers();
});

it('notices that a connected daemon hangs and that it woke up, as long as somebody looks', async () => {
  vi.useFakeTimers();
  const status: DaemonStatusPayload = { state: 'connected', daemonUrl: '', error: null, daemonInfo: null };
  const daemonStatus = atom<DaemonStatusPayload | null>(status);
  const silence = new Failure('no answer', { code: hostFailures.notAnswering });
  const getDaemonInfo = vi.fn(async () => ({}));
  const { isDaemonSilent } = createDaemonSilence({ daemonStatus, getDaemonInfo });
  const seen: boolean[] = [];
  const stop = isDaemonSilent.subscribe((isSilent) => seen.push(isSilent));
  // Questions go out at 0 and 3000 ms here, then at 6000, 9000 and 12,000, one in each later step:
  // five in all.
  await vi.advanceTimersByTimeAsync(4000);
  getDaemonInfo.mockRejectedValue(silence);
  await vi.advanceTimersByTimeAsync(3000);
  getDaemonInfo.mockResolvedValue({});
  await vi.advanceTimersByTimeAsync(3000);
  getDaemonInfo.mockRejectedValue(silence);
  await vi.advanceTimersByTimeAsync(3000);
  daemonStatus.set({ ...status, state: 'reconnecting' });
  expect(seen).toEqual([false, true, false, true, false]);
  // Without a connection no round runs, so the count stays at five.
  await vi.advanceTimersByTimeAsync(10_000);
  expect(getDaemonInfo).toHaveBeenCalledTimes(5);
  // Who was asked before the link broke is no longer there.
  let fail = (_: Failure) => {};
  getDaemonInfo.mockReturnValue(
    new Promise((_, reject) => {
      fail = reject;
    }),
  );
  daemonStatus.set(status);
  daemonStatus.set({ ...status, state: 'reconnecting' });
  // The broken link has already started a newer question, so this late failure must not mark the
  // daemon as silent.
  fail(silence);
  await vi.advanceTimersByTimeAsync(0);
  expect(isDaemonSilent.get()).toBe(false);
  daemonStatus.set(status);
  stop();
  await vi.advanceTimersByTimeAsync(10_000);
  expect(getDaemonInfo).toHaveBeenCalledTimes(7);
  // Once nobody listens, the round ends with its timer; otherwise it would go on asking.
  expect(vi.getTimerCount()).toBe(0);
});
