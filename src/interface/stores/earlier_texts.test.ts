/*
 * Moves the stored texts of earlier versions twice over one memory storage, then looks at them
 * through the draft store and the store of sent messages that are in use now. The three records
 * cover each old form: one record for all drafts, a message on its way, and a draft under its own
 * key.
 */
import { expect, it } from 'vitest';
import { createComposerDraftStore } from './composer_draft_store';
import { moveEarlierTexts } from './earlier_texts';
import { createSentMessageStore } from './sent_message_store';
import { createMemoryPageStorage } from './testing/memory_storage';
import { createTestWindows } from './testing/test_windows';

it('finds what earlier versions have left, once', async () => {
  const key = 'tessarin:composer_drafts:v1';
  const sent = { text: 'sent', updatedAt: 6, conversation: 'chat:1', state: 'sent', sessionId: 's' };
  const storage = createMemoryPageStorage({
    [key]: '{"chat:1":{"text":"unsent","updatedAt":5}}',
    [`${key}:${crypto.randomUUID()}@closed`]: JSON.stringify(sent),
    [`${key}:chat:1@closed`]: '{"text":"and since then","updatedAt":7}',
  });
  // The second pass must find nothing to move: the first one leaves `{}` in the shared record and
  // takes the message out of the drafts.
  for (const _page of [1, 2]) moveEarlierTexts(storage);
  const windows = createTestWindows().open('a');
  const drafts = createComposerDraftStore(storage, new EventTarget(), undefined, windows);
  expect(drafts.get('chat:1')?.text).toBe('unsent\nand since then');
  const messages = createSentMessageStore(storage, windows);
  const unheard = messages.listUnheard('chat:1');
  expect(unheard).toEqual([{ key: expect.any(String), text: 'sent', sessionId: 's', sentAtUnixMs: 6 }]);
  for (const message of unheard) await messages.take(message.key);
  drafts.clear('chat:1');
  expect(storage.all()).toEqual({ [key]: '{}' });
});
