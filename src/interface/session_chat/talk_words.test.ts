/*
 * Checks the search for a conversation's first user message against a scripted two-page history,
 * where the earlier words lie behind the cursor of the newest page.
 */
import { expect, it, vi } from 'vitest';
import type { SessionHistoryPage } from '../../shared/api/sessions/types';
import { createTalkWords } from './talk_words';

const say = (role: string, content: string) => ({ role, status: 'completed', content });

it('finds what the user said first however far back that is, and asks again after a failure', async () => {
  const pages: Record<string, SessionHistoryPage> = {
    newest: { messages: [say('user', 'And now?')], hasMore: true, nextCursor: 'older' },
    older: { messages: [say('user', ' Plan\nmy week '), say('assistant', 'Gladly')], hasMore: false },
  };
  const readPage = vi.fn(async ({ beforeCursor = 'newest' }) => pages[beforeCursor] ?? {});
  readPage.mockRejectedValueOnce(new Error('no daemon'));
  const talks = createTalkWords(readPage);
  await talks.read('agent', ['talk']);
  expect(talks.words.get()).toEqual({});
  await talks.read('agent', ['talk']);
  await talks.read('agent', ['talk']);
  expect(talks.words.get()).toEqual({ talk: 'Plan my week' });
  // One call is the rejected one and two are the pages of the second read; the third read makes
  // none, since the words are already known.
  expect(readPage).toHaveBeenCalledTimes(3);
});
