import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { TeamAnswer } from '../../shared/api/team_records';
import { pageEvents } from './page_events';
import { createProjectUnreadStore } from './project_unread_store';
import { createSeenIdStore } from './seen_id_store';
import { createMemoryPageStorage } from './testing/memory_storage';

const KEY = 'tessarin:project-unread-seen:v1';

beforeEach(() => void vi.useFakeTimers({ now: 10_000 }));
afterEach(() => void vi.useRealTimers());

function openWindows() {
  // An earlier version has kept the id of what was read.
  const storage = createMemoryPageStorage({ [KEY]: '{"t1:lead":"turn_1"}' });
  const open = () => createProjectUnreadStore(createSeenIdStore(KEY, storage));
  const windows = [open(), open()] as const;
  const answer = (ownerId: string, sessionId: string, answeredAtUnixMs: number): TeamAnswer => ({
    ownerId,
    sessionId,
    answeredAtUnixMs,
  });
  return {
    windows,
    open,
    answer,
    tell(...latestAnswers: TeamAnswer[]): void {
      for (const { setTeams } of windows) setTeams([{ id: 't1', latestAnswers }, { id: 't2' }]);
      pageEvents.dispatchEvent(Object.assign(new Event('storage'), { key: KEY }));
    },
    marks: () => windows.map(({ unreadSessions }) => Object.keys(unreadSessions.get())),
  };
}

it('marks each conversation until it was read, in all windows and later ones', () => {
  const { windows, open, answer, tell, marks } = openWindows();
  const answers = [answer('lead', 'talk', 5000), answer('job', 'run', 6000)];
  tell(...answers);
  expect([marks(), [...windows[0].unreadTeams.get()]]).toEqual([
    [
      ['talk', 'run'],
      ['talk', 'run'],
    ],
    ['t1'],
  ]);
  const leave = windows[0].show('run');
  // Answers that come while the user looks are read, too, also where the window hears of them later.
  vi.setSystemTime(20_000);
  tell(answer('lead', 'talk', 5000), answer('job', 'run', 19_000));
  expect(marks()).toEqual([['talk'], ['talk']]);
  leave();
  tell(answer('lead', 'talk', 5000), answer('job', 'run', 19_900));
  const later = open();
  later.setTeams([{ id: 't1', latestAnswers: [answer('job', 'run', 19_900), answer('lead', 'talk', 5000)] }]);
  expect([...marks(), Object.keys(later.unreadSessions.get())]).toEqual([['talk'], ['talk'], ['talk']]);
  vi.setSystemTime(30_000);
  tell(answer('job', 'run', 25_000));
  expect(marks()).toEqual([['run'], ['run']]);
});

it('leaves a window the time to say that the user has just read an answer', () => {
  const { windows, answer, tell, marks } = openWindows();
  windows[0].unreadSessions.listen(() => {});
  tell(answer('lead', 'talk', 9900));
  expect(marks()).toEqual([[], []]);
  vi.advanceTimersByTime(1000);
  expect(marks()).toEqual([['talk'], ['talk']]);
});

it('marks new answers, also where the user last looked while the clock was ahead', () => {
  const { windows, answer, tell, marks } = openWindows();
  vi.setSystemTime(90_000);
  tell(answer('lead', 'talk', 80_000));
  windows[0].show('talk')();
  vi.setSystemTime(20_000);
  tell(answer('lead', 'talk', 80_000));
  const before = marks();
  tell(answer('lead', 'talk', 15_000));
  expect([before, marks()]).toEqual([
    [[], []],
    [['talk'], ['talk']],
  ]);
});

it('marks whoever waits for an answer as soon as the user looks away', () => {
  const [window] = openWindows().windows;
  const marked = () => [...window.unreadTeams.get()];
  window.setWaiting({ talk: 't2' });
  const before = marked();
  const leave = window.show('talk');
  const meanwhile = marked();
  leave();
  expect([before, meanwhile, marked()]).toEqual([['t2'], [], ['t2']]);
});

it('forgets what was read in one group only', () => {
  const storage = createMemoryPageStorage({ [KEY]: '{"t1:lead":"1","t10:lead":"2"}' });
  createProjectUnreadStore(createSeenIdStore(KEY, storage)).forgetTeam('t1');
  expect(storage.all()).toEqual({ [KEY]: '{"t10:lead":"2"}' });
});
