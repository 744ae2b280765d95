import { expect, it } from 'vitest';
import type { ChatMessage } from '../../messages/records/chat_message';
import { mergeNewestPage, nextPages } from './history_pages';

const stored = (second: number, fields: Partial<ChatMessage> = {}): ChatMessage => ({
  id: `m${second}`,
  role: second % 2 ? 'user' : 'assistant',
  parts: [{ id: 'p', type: 'text', state: 'done', text: 'again' }],
  createdAt: new Date(second * 1000).toISOString(),
  status: 'complete',
  turnId: `t${Math.ceil(second / 2)}`,
  ...fields,
});
const live = (second: number) => stored(second, { id: `live${second}`, requestId: `r${second}` });

it.each<[string, page: ChatMessage[], shown: ChatMessage[], ids: string, keepsEarlier: boolean]>([
  ['a first page', [stored(3), stored(4)], [], 'm3 m4', false],
  [
    'a page behind earlier ones',
    [stored(3), stored(4)],
    [stored(1), stored(2), stored(3)],
    'm1 m2 m3 m4',
    true,
  ],
  [
    'a page that begins amid what was followed live',
    [stored(3), stored(4), stored(5)],
    [live(1), live(2), live(3), live(4)],
    'live1 live2 live3 live4 m5',
    true,
  ],
  ['a page that no longer joins', [stored(7), stored(8)], [stored(1), live(3), live(4)], 'm7 m8', false],
])('merges %s', (_what, page, shown, ids, keepsEarlier) => {
  const merged = mergeNewestPage(page, shown);
  expect([merged.messages.map(({ id }) => id).join(' '), merged.keepsEarlier]).toEqual([ids, keepsEarlier]);
});

it('refuses a page that leads nowhere', () => {
  expect(nextPages({ hasMore: true, nextCursor: '7' }, '9')).toEqual({ beforeCursor: '7', hasMore: true });
  for (const nextCursor of [null, '9']) {
    expect(() => nextPages({ hasMore: true, nextCursor }, '9')).toThrow('会话历史分页游标无效');
  }
});
