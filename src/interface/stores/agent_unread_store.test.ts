import { expect, it } from 'vitest';
import { createAgentUnreadStore } from './agent_unread_store';
import { pageEvents } from './page_events';
import { createSeenIdStore } from './seen_id_store';
import { createMemoryPageStorage } from './testing/memory_storage';

const KEY = 'tessarin:agent-unread-seen-id:v1';

it('takes the mark of what the user has read in another window, and no other', () => {
  const storage = createMemoryPageStorage();
  const unread = createAgentUnreadStore(createSeenIdStore(KEY, storage));
  unread.setLaneUnread('ada', 'user', true);
  unread.setLaneUnread('max', 'user', true);
  createSeenIdStore(KEY, storage).markSeen('ada:user:s', 'answer');
  pageEvents.dispatchEvent(Object.assign(new Event('storage'), { key: KEY }));
  expect([...unread.unread.get()]).toEqual(['max:user']);
});

it('takes a conversation that is looked at again for a recent one, which outlives the clean-up', () => {
  const ids = Array.from({ length: 45 }, (_, index) => `t${index}`);
  const storage = createMemoryPageStorage({
    [KEY]: JSON.stringify(Object.fromEntries(ids.map((id) => [id, 'm']))),
  });
  createSeenIdStore(KEY, storage).markSeen('t0', 'm');
  expect(Object.keys(JSON.parse(storage.all()[KEY] ?? '')).at(-1)).toBe('t0');
});
