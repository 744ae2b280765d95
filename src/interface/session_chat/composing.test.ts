/*
 * Checks that a send which has to wait for its session is dropped once the user has moved to
 * another conversation. Both drafts live in one in-memory store, and the target lookup stays open
 * until the test settles it.
 */
import { expect, it, vi } from 'vitest';
import type { UploadTarget } from '../composer/attachments/draft_uploads';
import { textParts } from '../composer/draft/draft_parts';
import { createComposerDraftStore } from '../stores/composer_draft_store';
import { createMemoryPageStorage } from '../stores/testing/memory_storage';
import { createChatDraft } from './chat_draft';
import { createComposing } from './composing';

it('sends nothing of the conversation that the user has turned to while the session for a file was looked for', async () => {
  const store = createComposerDraftStore(createMemoryPageStorage());
  const draft = createChatDraft(
    store,
    (sessionId) => sessionId ?? '',
    async () => false,
  );
  // Does nothing until the lookup runs and puts its own resolver here; if it were called before
  // that, sendDraft would wait forever.
  let find = (_target: UploadTarget): void => {};
  const composing = createComposing(
    draft,
    () =>
      new Promise((resolve) => {
        find = resolve;
      }),
  );
  draft.show('other');
  draft.setParts(textParts('Half a thou'));
  draft.show('s');
  const file = {
    type: 'file',
    attachmentId: 'f',
    name: 'f',
    mimeType: 'text/plain',
    sessionId: 's',
  } as const;
  draft.setParts([...textParts('Read this'), file]);
  const send = vi.fn(async () => {});
  const sending = composing.sendDraft(send);
  // Gives the send a turn to reach the lookup before the place changes.
  await Promise.resolve();
  draft.show('other');
  find({ projectId: 'p', sessionId: 's' });
  await sending;
  // Nothing was sent, and the half-written text of the other conversation is intact.
  expect([send.mock.calls, draft.submission().text]).toEqual([[], 'Half a thou']);
  draft.show('s');
  expect(draft.submission().text).toContain('Read this');
});
