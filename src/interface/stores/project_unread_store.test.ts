import { expect, it } from 'vitest';
import { createProjectUnreadStore } from './project_unread_store';
import { createSeenIdStore } from './seen_id_store';
import { createMemoryPageStorage } from './testing/memory_storage';

const KEY = 'tessarin:project-unread-seen:v1';

it('keeps the last message seen in each conversation and drops those of one group only', () => {
  const storage = createMemoryPageStorage({
    [KEY]: '{"t1:principal":"m1","t10:principal":"m2","t1:b":"","t1:c":5}',
  });
  const unread = createProjectUnreadStore(createSeenIdStore(KEY, storage));
  const otherWindow = createSeenIdStore(KEY, storage);
  expect([unread.seenId('t1', 'principal'), unread.hasSeen('t1', 'b'), unread.hasSeen('t1', 'c')]).toEqual([
    'm1',
    false,
    false,
  ]);

  otherWindow.markSeen('t10:b', 'm4');
  unread.markSeen('t1', 'b', 'm3');
  unread.markSeen('t1', 'b', '');
  expect(JSON.parse(storage.all()[KEY] ?? '')).toEqual({
    't1:principal': 'm1',
    't10:principal': 'm2',
    't10:b': 'm4',
    't1:b': 'm3',
  });
  unread.forgetTeam('t1');
  expect(JSON.parse(storage.all()[KEY] ?? '')).toEqual({ 't10:principal': 'm2', 't10:b': 'm4' });
  expect(unread.hasSeen('t1', 'b')).toBe(false);
});

it('marks a group until the user looks at it, and again with the next new answer', () => {
  const unread = createProjectUnreadStore(createSeenIdStore(KEY, createMemoryPageStorage()));
  const marks = () => [
    unread.teamUnread('t1'),
    unread.memberUnread('t1', 'principal'),
    unread.anyUnread.get(),
  ];

  unread.setMemberUnread('t1', 'principal', true);
  expect(marks()).toEqual([true, true, true]);
  unread.markTeamSeen('t1');
  expect(marks()).toEqual([false, true, true]);
  unread.setMemberUnread('t1', 'principal', true);
  expect(marks()).toEqual([false, true, true]);
  unread.setMemberUnread('t1', 'b', true);
  expect(marks()).toEqual([true, true, true]);
  unread.forgetTeam('t1');
  expect(marks()).toEqual([false, false, false]);
});

it('takes a conversation that is looked at again for a recent one, which outlives the clean-up', () => {
  const ids = Array.from({ length: 45 }, (_, index) => `t${index}`);
  const storage = createMemoryPageStorage({
    [KEY]: JSON.stringify(Object.fromEntries(ids.map((id) => [id, 'm']))),
  });
  createSeenIdStore(KEY, storage).markSeen('t0', 'm');
  expect(Object.keys(JSON.parse(storage.all()[KEY] ?? '')).at(-1)).toBe('t0');
});
