/*
 * Checks with fake timers when the activity store reads again: while a run is unfinished, and once
 * one is due. The number of loads is the proof in both tests.
 */
import { expect, it, vi } from 'vitest';
import { createActivityStore } from './activity_store';

it('shows the end of a run that was started here, and then asks no more', async () => {
  vi.useFakeTimers();
  // One answer for each load: the reload after the start, then the looks at 2 and 4 seconds.
  const answers = [[], [{ id: 'r1', status: 'running' }], [{ id: 'r1', status: 'succeeded' }]];
  const load = vi.fn(async () => answers.shift() ?? []);
  const activity = createActivityStore({ zh: '运行记录', en: 'the runs' }, load);
  const stop = activity.followUnfinished(({ status }) => status === 'running');
  // The list doesn't know the run at first.
  await activity.start(async () => ({ id: 'r1', status: 'running' }));
  // The load has answered with an empty list, yet the started run stays.
  expect(activity.state.get().entries).toEqual([{ id: 'r1', status: 'running' }]);

  // Time for 30 looks, of which only two read.
  await vi.advanceTimersByTimeAsync(60_000);
  expect(activity.state.get().entries).toEqual([{ id: 'r1', status: 'succeeded' }]);
  expect(load).toHaveBeenCalledTimes(3);
  stop();
  vi.useRealTimers();
});

it('looks for a run as soon as it is due', async () => {
  vi.useFakeTimers();
  const load = vi.fn(async () => [{ id: 'r1' }]);
  const activity = createActivityStore({ zh: '运行记录', en: 'the runs' }, load);
  await activity.reload();
  // At 60 seconds the time equals dueAt, which isn't yet past it, so the look at 62 seconds is the
  // first to read.
  const dueAt = Date.now() + 60_000;
  const stop = activity.followUnfinished(
    () => false,
    () => Date.now() > dueAt,
  );
  await vi.advanceTimersByTimeAsync(59_000);
  expect(load).toHaveBeenCalledTimes(1);
  await vi.advanceTimersByTimeAsync(4_000);
  expect(load).toHaveBeenCalledTimes(2);
  stop();
  vi.useRealTimers();
});
