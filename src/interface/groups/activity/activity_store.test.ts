import { expect, it, vi } from 'vitest';
import { createActivityStore } from './activity_store';

it('shows the end of a run that was started here, and then asks no more', async () => {
  vi.useFakeTimers();
  const answers = [[], [{ id: 'r1', status: 'running' }], [{ id: 'r1', status: 'succeeded' }]];
  const load = vi.fn(async () => answers.shift() ?? []);
  const activity = createActivityStore({ zh: '运行记录', en: 'the runs' }, load);
  const stop = activity.followUnfinished(({ status }) => status === 'running');
  // The list doesn't know the run at first.
  await activity.start(async () => ({ id: 'r1', status: 'running' }));
  expect(activity.state.get().entries).toEqual([{ id: 'r1', status: 'running' }]);

  await vi.advanceTimersByTimeAsync(60_000);
  expect(activity.state.get().entries).toEqual([{ id: 'r1', status: 'succeeded' }]);
  expect(load).toHaveBeenCalledTimes(3);
  stop();
  vi.useRealTimers();
});
