/*
 * Checks which project is chosen for which address and how often a failing list is asked for, with
 * fake timers in place of the waits.
 */
import { atom } from 'nanostores';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { RouteParams } from '../navigation/route_hash';
import { createProjectChoice } from './project_choice';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => vi.useRealTimers());

it('takes the space’s first project unless the address names one that exists', async () => {
  const currentParams = atom<RouteParams>({});
  const projects = createProjectChoice({
    currentParams,
    listProjects: async () => [{ id: 'p1' }, { id: 'p2' }],
    filterForCurrentSpace: (all) => all.slice(1),
  });
  projects.start();
  const chosen = [];
  // The filter leaves only p2 to the space. p1 is still kept when it is named, as load() looks for
  // it in the whole list; 'gone' is in neither and gives way to p2.
  for (const projectId of [undefined, 'p1', 'gone']) {
    currentParams.set({ projectId });
    await projects.load();
    chosen.push(projects.activeProjectId.get());
  }
  expect(chosen).toEqual(['p2', 'p1', 'p2']);
});

it('tries a failed list again three times', async () => {
  const listProjects = vi.fn(() => Promise.reject(new Error('busy')));
  const projects = createProjectChoice({
    currentParams: atom({}),
    listProjects,
    filterForCurrentSpace: (all) => all,
  });
  projects.load();
  const calls = [];
  // Added up, the attempts fall at 0, 500, 1500 and 3500 ms. The minute after them brings no
  // fifth.
  for (const delay of [0, 500, 1000, 2000, 60_000]) {
    await vi.advanceTimersByTimeAsync(delay);
    calls.push(listProjects.mock.calls.length);
  }
  expect(calls).toEqual([1, 2, 3, 4, 4]);
});
